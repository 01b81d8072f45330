/*
 * Sends requests about the netplay room to the back end and keeps the latest snapshot in a store.
 * Snapshots arrive in two ways, as the answer to a request and as a pushed change, and both end in
 * the same setter. A private runner lets one request through at a time and refuses others without
 * a message; pausing, resuming and the leaves that come with closing wait for it first. `start`
 * has to be called for pushed changes to arrive.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import {
  type DesktopNetplayStartingPoint,
  type DesktopNetplayStateSnapshot,
  defaultDesktopNetplayStateSnapshot,
  type NetplayLaunchSource,
} from "@retrovane/shared/netplay";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopServices } from "../services/desktop-services.ts";
import { attempt } from "../toasts/attempt.ts";
import { keptLaunchFailure, type ShowToast } from "../toasts/toast-queue.ts";
import { defaultDesktopNetplayStartingPoint } from "./starting-points.ts";

export interface NetplayState {
  busy: boolean;
  /** The back end has said which room it plays, if any. */
  isKnown: boolean;
  /** A room is being created or joined: how that fails is told by the request itself. */
  isOpening: boolean;
  snapshot: DesktopNetplayStateSnapshot;
}

interface NetplayDependencies
  extends Pick<
    DesktopServices,
    | "createDesktopNetplayRoom"
    | "getDesktopNetplayStateSnapshot"
    | "joinDesktopNetplayRoom"
    | "leaveDesktopNetplayRoom"
    | "onDesktopNetplayStateChanged"
    | "requestDesktopNetplaySessionPause"
    | "requestDesktopNetplaySessionResume"
  > {
  showToast: ShowToast;
}

export interface LobbyRoomRequest {
  inviteCode: string;
  libraryGameId: string | null;
  temporaryRomFilePath: string | null;
}

/** What the player wants is done, however long another request takes. */
const ownLeaveReasons = ["gameClosed", "appClosing"];

/** The room in which games are played together: the back end has it, this asks for changes. */
export class Netplay {
  readonly store: StoreApi<NetplayState> = createStore(() => ({
    busy: false,
    isKnown: false,
    isOpening: false,
    snapshot: defaultDesktopNetplayStateSnapshot,
  }));
  readonly #dependencies: NetplayDependencies;
  /**
   * The request under way, if any. It is the lock that `#run` tests and that others wait on, while
   * `busy` in the store only shows it.
   */
  #running: Promise<unknown> | undefined;
  /**
   * Set while a leave for closing waits or runs, so that a room opened in that time isn't handed
   * to its caller.
   */
  #isLeaveWanted = false;

  constructor(dependencies: NetplayDependencies) {
    this.#dependencies = dependencies;
  }

  start(): void {
    const { getDesktopNetplayStateSnapshot, onDesktopNetplayStateChanged } = this.#dependencies;
    // Subscribed before the snapshot is fetched, so no change is missed in between. If fetching
    // fails, `isKnown` stays false until a change is pushed or a request is answered.
    onDesktopNetplayStateChanged(this.#show);
    getDesktopNetplayStateSnapshot().then(this.#show, () => {});
  }

  /** Gives the room, unless it failed, was left at once, or another request runs. */
  createRoomFromSession = (
    { sessionId }: Pick<RunnerActiveSession, "sessionId">,
    startingPoint: DesktopNetplayStartingPoint = defaultDesktopNetplayStartingPoint,
    launchSource: NetplayLaunchSource = "direct",
  ): Promise<DesktopNetplayStateSnapshot | undefined> =>
    this.#open("Multiplayer launch failed", () =>
      this.#dependencies.createDesktopNetplayRoom({
        launchSource,
        mode: null,
        sessionId,
        startingPoint,
      }),
    );

  joinRoomFromLobby = ({
    inviteCode,
    libraryGameId,
    temporaryRomFilePath,
  }: LobbyRoomRequest): Promise<DesktopNetplayStateSnapshot | undefined> =>
    this.#open("Multiplayer join failed", () =>
      this.#dependencies.joinDesktopNetplayRoom({
        inviteCode,
        launchSource: "lobby",
        libraryGameId: libraryGameId ?? "temporary-netplay-rom",
        temporaryRomFilePath,
      }),
    );

  leaveRoom = async (reason = "user-left"): Promise<void> => {
    const leave = () =>
      this.#run("Leaving multiplayer failed", () =>
        this.#dependencies.leaveDesktopNetplayRoom({ reason }),
      );
    // Any other reason, "user-left" among them, goes straight to the runner and is dropped if a
    // request is under way.
    if (!ownLeaveReasons.includes(reason)) {
      await leave();
      return;
    }
    // Set before waiting. If the game closes while its room is being created, the creation ends
    // first, its caller gets undefined because of this flag, and then the room is left.
    this.#isLeaveWanted = true;
    await this.#waitForRunning();
    await leave();
    this.#isLeaveWanted = false;
  };

  /**
   * Waits first, because the runner would refuse the pause at once while another request is under
   * way.
   */
  requestSessionPauseForMenu = async (): Promise<void> => {
    await this.#waitForRunning();
    await this.#run("Multiplayer pause failed", () =>
      this.#dependencies.requestDesktopNetplaySessionPause({ reason: "menu" }),
    );
  };

  /** Never dropped: the menu is closed already, and the game would stand still without one. */
  requestSessionResumeForMenu = async (): Promise<void> => {
    await this.#waitForRunning();
    await this.#run("Multiplayer resume failed", () =>
      this.#dependencies.requestDesktopNetplaySessionResume({ reason: "menu" }),
    );
  };

  async #waitForRunning(): Promise<void> {
    // The field is read again after each wait, so a request that has begun meanwhile is waited for
    // too.
    while (this.#running) await this.#running;
  }

  async #open(
    failureTitle: string,
    request: () => Promise<DesktopNetplayStateSnapshot>,
  ): Promise<DesktopNetplayStateSnapshot | undefined> {
    // The runner makes the same test, but without this one a refused call would set `isOpening` to
    // false while the first request is still opening its room.
    if (this.#running) return undefined;
    this.store.setState({ isOpening: true });
    const { showToast } = this.#dependencies;
    // The kept settings are spread last and so win over those of the toast itself.
    const snapshot = await this.#run(failureTitle, request, (toast) =>
      showToast({ ...toast, ...keptLaunchFailure }),
    );
    this.store.setState({ isOpening: false });
    return this.#isLeaveWanted ? undefined : snapshot;
  }

  /** One request at a time; another one meanwhile counts for nothing. */
  async #run(
    failureTitle: string,
    request: () => Promise<DesktopNetplayStateSnapshot>,
    showToast = this.#dependencies.showToast,
  ): Promise<DesktopNetplayStateSnapshot | undefined> {
    // Undefined stands for refused as well as for failed; a caller can't tell them apart.
    if (this.#running) return undefined;
    let answer: DesktopNetplayStateSnapshot | undefined;
    const running = attempt(showToast, failureTitle, async () => {
      // Carried out of the closure in a variable, because `attempt` doesn't return the snapshot.
      // If the request throws, it stays undefined and the store keeps its old snapshot.
      answer = await request();
      this.#show(answer);
    });
    // Nothing is awaited between the test above and this line, so two calls can't both pass the
    // test.
    this.#running = running;
    this.store.setState({ busy: true });
    await running;
    this.#running = undefined;
    this.store.setState({ busy: false });
    return answer;
  }

  /**
   * An arrow function in a field, because it is passed on by itself as a callback and still needs
   * its `this`.
   */
  readonly #show = (snapshot: DesktopNetplayStateSnapshot): void =>
    this.store.setState({ isKnown: true, snapshot });
}
