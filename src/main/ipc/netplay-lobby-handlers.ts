/*
 * Answers the netplay requests that aren't about rooms. Most go to the lobby coordinator, invites
 * go to the email service, and the public lobbies have a directory of their own. Only together
 * with the room handlers do these make up the full netplay family.
 */
import type { DesktopNetplayInviteEmailService } from "../account/invite-email-service.ts";
import type { DesktopNetplayLobbyCoordinator } from "../netplay-lobby/lobby-coordinator.ts";
import type { PublicLobbyDirectory } from "../netplay-lobby/public-lobby-directory.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";
import type { RoomRequest } from "./netplay-room-handlers.ts";

export function createNetplayLobbyHandlers({
  desktopNetplayInviteEmailService: inviteEmails,
  desktopNetplayLobbyCoordinator: lobby,
  desktopPublicLobbyDirectory: directory,
}: {
  desktopNetplayInviteEmailService: DesktopNetplayInviteEmailService;
  desktopNetplayLobbyCoordinator: DesktopNetplayLobbyCoordinator;
  /**
   * Separate from the coordinator, so the public lobbies are listed without asking it.
   */
  desktopPublicLobbyDirectory: PublicLobbyDirectory;
}): Omit<PageRequestHandlers<"netplay">, RoomRequest> {
  // The return type leaves out just the names in RoomRequest, so a netplay request that is in
  // neither set of handlers doesn't compile.
  return {
    emailDesktopNetplayInvite: (request) => inviteEmails.emailInvite(request),
    getDesktopNetplayLobbyStateSnapshot: () => lobby.getSnapshot(),
    createDesktopNetplayLobby: (request) => lobby.createLobby(request),
    joinDesktopNetplayLobby: (request) => lobby.joinLobby(request),
    previewDesktopNetplayLobby: (request) => lobby.previewLobby(request),
    leaveDesktopNetplayLobby: (request) => lobby.leaveLobby(request),
    selectDesktopNetplayLobbyGame: (request) => lobby.selectGame(request),
    selectDesktopNetplayLobbyLibraryGame: (request) => lobby.selectLibraryGame(request),
    setDesktopNetplayLobbyGameReadiness: (request) => lobby.setGameReadiness(request),
    launchDesktopNetplayLobbyGame: (request) => lobby.launchGame(request),
    publishDesktopNetplayLobbyGameRoom: (request) => lobby.publishGameRoom(request),
    returnDesktopNetplayLobbyToLobby: (request) => lobby.returnToLobby(request),
    sendDesktopNetplayLobbyChat: (request) => lobby.sendChat(request),
    // Passes on nothing from the page, so the coordinator has to know by itself which lobby the
    // token is for.
    refreshDesktopNetplayLobbyVoiceToken: () => lobby.refreshVoiceToken(),
    reportDesktopNetplayLobbyActivity: (request) => lobby.reportActivity(request),
    listPublicDesktopNetplayLobbies: () => directory.list(),
    // Starts and stops aren't counted here: if two pages start the directory and one stops it, the
    // directory gets just these three calls.
    startDesktopNetplayPublicLobbyDirectory: () => directory.start(),
    stopDesktopNetplayPublicLobbyDirectory: () => directory.stop(),
  };
}
