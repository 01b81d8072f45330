/*
 * Watches the lobby and the room and moves the local player between them. A change in either store
 * leads to one method that compares the two states and picks a single next step: end, leave, take
 * over or enter. Entering runs over many awaits, during which a flag holds back new entries, and
 * the launch is checked again after long waits because the relay may have dropped it. Whatever
 * fails on the way returns the launch, so that the lobby isn't left waiting for a room.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import {
  type DesktopNetplayLobbyPhase,
  isActiveDesktopNetplayPhase,
  isSameLobbyLaunch,
  type NetplayLobbyPendingLaunch,
} from "@retrovane/shared/netplay";
import type { Netplay } from "../netplay/netplay.ts";
import type { RunnerStatusController } from "../player/frames/runner-status.ts";
import type { EmulatorSession } from "../session/emulator-session.ts";
import type { DesktopToast, ShowToast } from "../toasts/toast-queue.ts";
import type { Lobby } from "./lobby.ts";
import { resolveLobbyGamePolicy } from "./lobby-game-policy.ts";
import {
  createLobbyActionFailedToast,
  createLobbyJoiningToast,
  createLobbyLaunchFailedToast,
  createLobbyLaunchingToast,
  createLobbyPlayerLeftToast,
  lobbyGameOverToast,
  lobbyGuestAbsentToast,
} from "./lobby-toasts.ts";
import { waitForLobbyLaunchSession } from "./wait-for-launch-session.ts";

type Launch = NetplayLobbyPendingLaunch;

interface LobbyLaunchBridgeDependencies {
  getActiveSession(): RunnerActiveSession | undefined;
  isPageHidden(): boolean;
  lobby: Lobby;
  netplay: Netplay;
  runnerStatus: Pick<RunnerStatusController, "refreshRunnerStatusSnapshot" | "store">;
  session: EmulatorSession;
  showToast: ShowToast;
}

/**
 * The pause between two requests to return the same launch.
 */
const returnIntervalMs = 1000;

/**
 * Takes the players from the lobby into the room where its game is played, and back. The relay keeps
 * the launch: "preparing" until the host has published a room, then "ready" until somebody returns it.
 */
export class LobbyLaunchBridge {
  readonly #dependencies: LobbyLaunchBridgeDependencies;
  /** Each launch is entered once, and returned once. */
  #enteredLaunch: Launch | undefined;
  /**
   * Set as soon as returning begins, not when the relay has confirmed it.
   */
  #returnedLaunch: Launch | undefined;
  /**
   * True from the decision to enter until success or clean-up; meanwhile the room and lobby stores
   * change several times.
   */
  #isEnteringRoom = false;
  /** The lobby that this page hosts, once nothing is left of what was begun before it was there. */
  #hostedLobbyId: string | undefined;
  /** The host's own room: the lobby knows it only later. */
  #publishedRoom: { code: string; launch: Launch } | undefined;
  /** The room that is played, or was the last time. */
  #roomCode: string | undefined;
  /**
   * The room state at the last look, needed to tell a room that has just ended from one that never
   * was.
   */
  #wasRoomActive = false;

  constructor(dependencies: LobbyLaunchBridgeDependencies) {
    this.#dependencies = dependencies;
  }

  /**
   * To be called once, as the subscriptions are never given up and a second call would double
   * them. Subscribing tells nothing about the present state, so the stores should start after
   * this.
   */
  start(): void {
    const { lobby, netplay } = this.#dependencies;
    lobby.store.subscribe(({ snapshot }, before) => {
      if (snapshot !== before.snapshot) this.#follow();
    });
    netplay.store.subscribe(({ busy, snapshot }, before) => {
      if (snapshot !== before.snapshot || busy !== before.busy) this.#follow();
    });
  }

  /**
   * Decides from the current state, not from what changed, so calling it more often than needed
   * does no harm. The end of a room comes before the busy check, because that moment is seen in
   * one call only and would be lost if skipped.
   */
  #follow(): void {
    const { lobby, netplay } = this.#dependencies;
    const { busy, isKnown, snapshot: room } = netplay.store.getState();
    // Until the room's state is known, an active room could be taken for none and a launch be
    // entered twice.
    if (!isKnown) return;
    const isRoomActive = isActiveDesktopNetplayPhase(room.phase);
    const wasRoomActive = this.#wasRoomActive;
    // Stored before anything below acts, since a store change made there can call this method
    // again at once.
    this.#wasRoomActive = isRoomActive;
    // Not cleared when the room ends: the code is what tells afterwards whether the launch
    // belonged to that room.
    if (isRoomActive) this.#roomCode = room.room?.inviteCode ?? room.inviteCode ?? undefined;
    const launch = this.#launch;
    const isRoomOfLaunch = launch !== undefined && this.#isRoomOf(launch);

    if (isRoomActive && !wasRoomActive) lobby.closeModal();
    if (wasRoomActive && !isRoomActive) {
      // A launch for another room is left alone, as when ROOM-01 ends late while ROOM-02 is
      // already waiting.
      if (isRoomOfLaunch) {
        this.#returnLaunch(launch);
        netplay.leaveRoom("returned-to-lobby");
      }
      if (this.#isInLobby && this.#lobbyPhase !== "closed") lobby.openModal();
    } else if (busy || this.#isEnteringRoom) {
      return; // what is decided now follows once that is over
    } else if (isRoomActive) {
      // Without a known code the room can't be judged, so it is left in peace.
      if (this.#isInLobby && this.#roomCode && !isRoomOfLaunch) this.#leaveForeignRoom();
    } else if (this.#isHostNewHere) {
      this.#takeOver();
    } else if (launch) {
      this.#enterRoom(launch);
    }
  }

  /** Nobody knows any longer from where the game of the lobby would start. */
  #takeOver(): void {
    const { lobby } = this.#dependencies;
    // Takes two rounds. The old launch is returned first; when it is gone from the snapshot, this
    // runs again and reaches the other branch.
    if (this.#launch) {
      this.#returnLaunch(this.#launch);
    } else {
      // Noted before the proposal, because the snapshot that answers it would otherwise lead here
      // again.
      this.#hostedLobbyId = lobby.store.getState().snapshot.lobby?.lobbyId;
      lobby.proposeFreshStart();
    }
  }

  /** Who is in a lobby plays in no room but the lobby's own. */
  async #leaveForeignRoom(): Promise<void> {
    const { lobby, netplay, showToast } = this.#dependencies;
    // Explained before leaving, as the reason is read from the room's phase, which leaving
    // changes.
    showToast(this.#explainRoomEnd());
    await netplay.leaveRoom("lobby-control-plane");
    lobby.openModal();
  }

  /** The lobby may tell it before the room does. */
  #explainRoomEnd(): DesktopToast {
    const { phase } = this.#dependencies.netplay.store.getState().snapshot;
    // A room of one's own making means the other player is the one who is gone, unless nobody had
    // come yet.
    if (this.#publishedRoom?.code === this.#roomCode) {
      return phase === "waitingForGuest" ? lobbyGuestAbsentToast : createLobbyPlayerLeftToast(2);
    }
    const isRoomOfLobby = this.#enteredLaunch?.roomInviteCode === this.#roomCode;
    return isRoomOfLobby ? createLobbyPlayerLeftToast(1) : lobbyGameOverToast;
  }

  async #enterRoom(launch: Launch): Promise<void> {
    const { lobby, showToast } = this.#dependencies;
    const { snapshot } = lobby.store.getState();
    const { selectedLocalLibraryGameId: libraryGameId } = snapshot;
    const { isHost, selectedGame } = resolveLobbyGamePolicy(snapshot);
    // The host acts on "preparing" and creates the room; the guest waits for "ready", when there
    // is a code to join with.
    const isOwnTurn = launch.status === (isHost ? "preparing" : "ready");
    // A guest may also play from a temporary file, whereas a host needs the game in the library.
    const hasGame = libraryGameId ?? (isHost ? null : snapshot.selectedTemporaryRomFilePath);
    if (!isOwnTurn || !selectedGame || !hasGame || isSameLobbyLaunch(launch, this.#enteredLaunch)) {
      return;
    }
    // Both are set before the first await, so a snapshot that arrives meanwhile can't enter the
    // same launch a second time.
    this.#enteredLaunch = launch;
    this.#isEnteringRoom = true;
    const { title } = selectedGame.game;
    showToast(isHost ? createLobbyLaunchingToast(title) : createLobbyJoiningToast(title));
    lobby.closeModal();
    let isInRoom = false;
    try {
      await this.#closeOwnGame();
      isInRoom =
        isHost && libraryGameId
          ? await this.#host(launch, libraryGameId)
          : await this.#join(launch);
    } catch (error) {
      showToast(createLobbyLaunchFailedToast(isHost ? "launch" : "join", error));
    }
    // The host closes the game that was started for the room; a guest started none here. The lobby
    // opens again in both cases.
    if (!isInRoom) {
      this.#returnLaunch(launch);
      if (isHost) await this.#closeGame(libraryGameId);
      lobby.openModal();
    }
    // Has to be reset before the call below, which would otherwise turn back at once. That call
    // catches up on snapshots that were passed over during the entry.
    this.#isEnteringRoom = false;
    this.#follow();
  }

  /** Gives whether the room is there. Whoever failed has told why. */
  async #host(launch: Launch, libraryGameId: string): Promise<boolean> {
    const { getActiveSession, lobby, netplay, runnerStatus, session } = this.#dependencies;
    // Closing the own game took time, and the launch may have been returned or replaced since.
    if (!isSameLobbyLaunch(launch, this.#launch)) return false;
    await session.startRoomLaunch(libraryGameId);
    const { launchErrorMessage } = session.store.getState();
    if (launchErrorMessage) throw new Error(launchErrorMessage);
    // The start gave no error but another game or none is running, for example because the player
    // closed it; there is nothing to share then.
    if (getActiveSession()?.gameId !== libraryGameId) return false;
    const activeSession = await waitForLobbyLaunchSession({
      getLatestFrame: () => runnerStatus.store.getState().latestFrame,
      isPageHidden: this.#dependencies.isPageHidden,
      libraryGameId,
      refreshRunnerStatusSnapshot: runnerStatus.refreshRunnerStatusSnapshot,
    });
    // Checked again after the wait, so that no room is created for a launch that has gone.
    if (!isSameLobbyLaunch(launch, this.#launch)) return false;
    const { selectedStartingPoint } = lobby.store.getState().snapshot;
    const room = await netplay.createRoomFromSession(activeSession, selectedStartingPoint, "lobby");
    if (!room) return false;
    if (!room.inviteCode) throw new Error("The multiplayer room did not return an invite code.");
    // Recorded before publishing. The launch is still "preparing" and carries no code, so this is
    // the sole proof that the room belongs to it.
    this.#publishedRoom = { code: room.inviteCode, launch };
    if (await lobby.publishGameRoom(launch.proposalId, room.inviteCode)) return true;
    // Nobody can learn the code of an unpublished room, so it isn't kept open.
    await netplay.leaveRoom("lobby-room-publish-failed");
    return false;
  }

  /** Gives whether the player is in the room. Whoever failed has told why. */
  async #join(launch: Launch): Promise<boolean> {
    const { lobby, netplay } = this.#dependencies;
    if (!isSameLobbyLaunch(launch, this.#launch)) return false;
    if (!launch.roomInviteCode) {
      throw new Error("The lobby did not publish a multiplayer room code.");
    }
    const { snapshot } = lobby.store.getState();
    const room = await netplay.joinRoomFromLobby({
      inviteCode: launch.roomInviteCode,
      libraryGameId: snapshot.selectedLocalLibraryGameId,
      temporaryRomFilePath: snapshot.selectedTemporaryRomFilePath,
    });
    return room !== undefined;
  }

  /** What the player played alone meanwhile ends as always, with its autosave. */
  async #closeOwnGame(): Promise<void> {
    const { getActiveSession, session } = this.#dependencies;
    // A launch still under way is stopped first, or its game could appear after the check below.
    await session.stopPendingLaunch();
    await this.#closeGame(getActiveSession()?.gameId);
    // A failed close is swallowed in the helper, so whether it worked shows here. The error ends
    // the entry and is told as a toast.
    if (getActiveSession()) throw new Error("The game that was running has to be closed first.");
  }

  async #closeGame(gameId: string | null | undefined): Promise<void> {
    const { getActiveSession, session } = this.#dependencies;
    const activeSession = getActiveSession();
    // Closes nothing if another game runs by now, or if the id is null or undefined.
    if (!activeSession || activeSession.gameId !== gameId) return;
    await session.closeSession(activeSession.sessionId).catch(() => {});
  }

  /** Asks until the relay has done it, since a request may be lost with its connection. */
  async #returnLaunch(launch: Launch): Promise<void> {
    // A loop for this launch is running or has run its course; a second one would double the
    // requests.
    if (isSameLobbyLaunch(launch, this.#returnedLaunch)) return;
    this.#returnedLaunch = launch;
    const { lobby, showToast } = this.#dependencies;
    let isFailureTold = false;
    // The answer of a request isn't taken as proof: the loop ends when the lobby no longer shows
    // this launch, or when the lobby is closed. Callers don't wait for it.
    while (isSameLobbyLaunch(launch, this.#launch) && this.#lobbyPhase !== "closed") {
      // While the connection is down, a round passes without a request, and the asking resumes
      // when it is back.
      if (lobby.store.getState().snapshot.connected) {
        await lobby.returnToLobby(launch.proposalId).catch((error) => {
          if (!isFailureTold) showToast(createLobbyActionFailedToast("returnToLobby", error));
          isFailureTold = true;
        });
      }
      await new Promise((resolve) => setTimeout(resolve, returnIntervalMs));
    }
  }

  /**
   * Read from the store at each use, so code after an await sees the launch as it is then.
   */
  get #launch(): Launch | undefined {
    return this.#dependencies.lobby.store.getState().snapshot.lobby?.pendingLaunch ?? undefined;
  }

  get #lobbyPhase(): DesktopNetplayLobbyPhase {
    return this.#dependencies.lobby.store.getState().snapshot.phase;
  }

  get #isInLobby(): boolean {
    return this.#dependencies.lobby.store.getState().snapshot.lobby !== null;
  }

  /**
   * True for a host until the take-over has noted this lobby's id, so also after a reload, when
   * the note is gone, and on entering a different lobby.
   */
  get #isHostNewHere(): boolean {
    const { snapshot } = this.#dependencies.lobby.store.getState();
    return (
      snapshot.connected &&
      resolveLobbyGamePolicy(snapshot).isHost &&
      snapshot.lobby?.lobbyId !== this.#hostedLobbyId
    );
  }

  /**
   * A "ready" launch names its room itself. While it is "preparing", the room recorded by this
   * host must match both in code and in launch, so a room made for an earlier launch doesn't
   * count.
   */
  #isRoomOf(launch: Launch): boolean {
    if (launch.status === "ready") return launch.roomInviteCode === this.#roomCode;
    const published = this.#publishedRoom;
    return published?.code === this.#roomCode && isSameLobbyLaunch(launch, published?.launch);
  }
}
