/*
 * Answers the room part of the netplay requests by passing each to the coordinator, with its
 * payload if it has one.
 */
import type { DesktopNetplayCoordinator } from "../netplay/coordinator.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

/**
 * The lobby handlers leave out exactly these names and the room handlers must answer them, so
 * moving a name in or out moves the duty to the other set.
 */
export type RoomRequest =
  | "createDesktopNetplayRoom"
  | "getDesktopNetplayStateSnapshot"
  | "joinDesktopNetplayRoom"
  | "leaveDesktopNetplayRoom"
  | "requestDesktopNetplaySessionPause"
  | "requestDesktopNetplaySessionResume";

export function createNetplayRoomHandlers({
  desktopNetplayCoordinator: rooms,
}: {
  desktopNetplayCoordinator: DesktopNetplayCoordinator;
}): Pick<PageRequestHandlers<"netplay">, RoomRequest> {
  return {
    getDesktopNetplayStateSnapshot: () => rooms.getSnapshot(),
    createDesktopNetplayRoom: (payload) => rooms.createRoom(payload),
    joinDesktopNetplayRoom: (payload) => rooms.joinRoom(payload),
    leaveDesktopNetplayRoom: (payload) => rooms.leaveRoom(payload),
    requestDesktopNetplaySessionPause: (payload) => rooms.requestSessionPause(payload),
    requestDesktopNetplaySessionResume: (payload) => rooms.requestSessionResume(payload),
  };
}
