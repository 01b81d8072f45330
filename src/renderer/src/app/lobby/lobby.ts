/*
 * Keeps the state of a netplay lobby in a zustand store and turns what the user does into requests
 * to the desktop services. Answers and pushed changes both arrive as whole snapshots, and #show
 * puts them into the store. Requests that must not overlap go through #runExclusive, which refuses
 * a second one, while chat, room publishing and the fresh start use #attempt alone and may overlap
 * with them. A choice of game or starting point waits its turn in #choose instead of being
 * refused. Pushed changes arrive once start has subscribed.
 */
import {
  type DesktopNetplayLobbyStateSnapshot,
  type DesktopNetplayStartingPoint,
  defaultDesktopNetplayLobbyStateSnapshot,
  isValidDesktopNetplayInviteEmail,
  type NetplayLobbyPreview,
  type NetplayVoiceMode,
} from "@retrovane/shared/netplay";
import { createStore, type StoreApi } from "zustand/vanilla";
import { freshStartLabel } from "../netplay/starting-points.ts";
import type { DesktopServices } from "../services/desktop-services.ts";
import { attempt } from "../toasts/attempt.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";
import { formatNetplayInviteCodeInput, isNetplayInviteCodeComplete } from "./invite-code.ts";
import { resolveLobbyGamePolicy } from "./lobby-game-policy.ts";
import {
  createLobbyActionFailedToast,
  createLobbyGameRequiredToast,
  createLobbyLaunchBlockedToast,
  createLobbyReadinessBlockedToast,
  type DesktopMultiplayerLobbyAction,
  incompleteInviteCodeToast,
  invalidEmailToast,
  inviteCodeRequiredToast,
  lobbyInviteCopiedToast,
} from "./lobby-toasts.ts";

type Snapshot = DesktopNetplayLobbyStateSnapshot;

export interface LobbyState {
  /** A request runs; another one would count for nothing. */
  busy: boolean;
  /** As it is written: "ABCD-EF". */
  inviteCodeInput: string;
  modalOpen: boolean;
  /** The lobby that the typed code belongs to, once it was looked up. */
  preview: NetplayLobbyPreview | undefined;
  /**
   * Read when #create builds its request; changing it sends nothing to a lobby that already
   * exists.
   */
  publicLobbyEnabledForNextLobby: boolean;
  /**
   * Replaced as a whole by #show, never patched, so the fields in it belong together.
   */
  snapshot: Snapshot;
  voiceEnabledForNextLobby: boolean;
}

interface LobbyDependencies
  extends Pick<
    DesktopServices,
    | "createDesktopNetplayLobby"
    | "emailDesktopNetplayInvite"
    | "getDesktopNetplayLobbyStateSnapshot"
    | "joinDesktopNetplayLobby"
    | "launchDesktopNetplayLobbyGame"
    | "leaveDesktopNetplayLobby"
    | "onDesktopNetplayLobbyStateChanged"
    | "previewDesktopNetplayLobby"
    | "publishDesktopNetplayLobbyGameRoom"
    | "returnDesktopNetplayLobbyToLobby"
    | "selectDesktopNetplayLobbyGame"
    | "selectDesktopNetplayLobbyLibraryGame"
    | "sendDesktopNetplayLobbyChat"
    | "setDesktopNetplayLobbyGameReadiness"
  > {
  getVoiceMode(): NetplayVoiceMode;
  showToast: ShowToast;
  writeToClipboard(text: string): Promise<void>;
}

/** The lobby as its screens show it: the back end has it, this asks for changes. */
export class Lobby {
  readonly store: StoreApi<LobbyState> = createStore(() => ({
    busy: false,
    inviteCodeInput: "",
    modalOpen: false,
    preview: undefined,
    publicLobbyEnabledForNextLobby: false,
    snapshot: defaultDesktopNetplayLobbyStateSnapshot,
    voiceEnabledForNextLobby: false,
  }));
  readonly #dependencies: LobbyDependencies;
  /**
   * Once set it stays set, so that settings which load or change later can't undo the user's own
   * choice.
   */
  #hasChosenVoice = false;
  /**
   * The exclusive request under way, or undefined. It is the actual lock; busy in the store
   * follows it for the screens, and #choose awaits it.
   */
  #running: Promise<boolean> | undefined;
  /**
   * The request function of the latest choice, compared by identity in #choose to find out whether
   * a newer one has come.
   */
  #newestChoice: unknown;

  constructor(dependencies: LobbyDependencies) {
    this.#dependencies = dependencies;
  }

  start(): void {
    // Subscribing comes before asking for the current snapshot, so that a change during the asking
    // is not missed.
    this.#dependencies.onDesktopNetplayLobbyStateChanged(this.#show);
    this.#refresh();
  }

  openModal = (): void => this.store.setState({ modalOpen: true });
  closeModal = (): void => this.store.setState({ modalOpen: false });

  /**
   * A preview stays while the formatted text still equals its code. With a preview for "ABCD-EF",
   * a field that now holds "ABCD-E" drops it, so that the screen doesn't show one lobby beside the
   * code of another.
   */
  setInviteCodeInput = (text: string): void => {
    const inviteCodeInput = formatNetplayInviteCodeInput(text);
    const { preview } = this.store.getState();
    this.store.setState({
      inviteCodeInput,
      preview: preview?.inviteCode === inviteCodeInput ? preview : undefined,
    });
  };

  setPublicLobbyEnabledForNextLobby = (publicLobbyEnabledForNextLobby: boolean): void =>
    this.store.setState({ publicLobbyEnabledForNextLobby });

  setVoiceEnabledForNextLobby = (voiceEnabledForNextLobby: boolean): void => {
    this.#hasChosenVoice = true;
    this.store.setState({ voiceEnabledForNextLobby });
  };

  /** What the settings say, for who hasn't chosen. */
  offerVoice(voiceEnabledForNextLobby: boolean): void {
    if (!this.#hasChosenVoice) this.store.setState({ voiceEnabledForNextLobby });
  }

  createLobby = async (): Promise<void> => {
    await this.#create();
  };

  createLobbyForGame = async (initialLibraryGameId: string): Promise<void> => {
    // The modal opens first, and does so even if another request runs and #create is refused.
    this.openModal();
    await this.#create({ initialLibraryGameId });
  };

  joinLobby = (): Promise<void> => this.#join(this.store.getState().inviteCodeInput);

  joinPublicLobby = (inviteCode: string): Promise<void> => {
    const inviteCodeInput = formatNetplayInviteCodeInput(inviteCode);
    // The field shows the chosen lobby's code at once; the join itself uses the local value and
    // doesn't depend on later typing.
    this.store.setState({ inviteCodeInput, preview: undefined });
    return this.#join(inviteCodeInput);
  };

  previewLobby = async (): Promise<void> => {
    const inviteCode = this.store.getState().inviteCodeInput;
    if (!this.#requireInviteCode(inviteCode)) return;
    await this.#runExclusive("preview", async () => {
      // The old preview goes inside the exclusive part, so a refused call leaves it standing,
      // while a failed lookup leaves none.
      this.store.setState({ preview: undefined });
      const preview = await this.#dependencies.previewDesktopNetplayLobby({ inviteCode });
      // It may have been typed over meanwhile.
      if (this.store.getState().inviteCodeInput === inviteCode) this.store.setState({ preview });
    });
  };

  leaveLobby = async (): Promise<void> => {
    await this.#run("leave", () =>
      this.#dependencies.leaveDesktopNetplayLobby({ reason: "user-left" }),
    );
  };

  /** Gives whether the others can read it. Other requests may run meanwhile. */
  sendChat = (body: string): Promise<boolean> =>
    this.#attempt("sendChat", async () =>
      this.#show(await this.#dependencies.sendDesktopNetplayLobbyChat({ body })),
    );

  selectLibraryGame = async (libraryGameId: string): Promise<void> => {
    await this.#choose("selectGame", () =>
      this.#dependencies.selectDesktopNetplayLobbyLibraryGame({ libraryGameId }),
    );
  };

  /** The game is proposed anew with the label, so that everybody sees where it begins. */
  setSelectedStartingPoint = async (
    startingPoint: DesktopNetplayStartingPoint,
    startStateLabel: string,
  ): Promise<void> => {
    // The starting point belongs to a game from the user's own library; without one there is
    // nothing to propose anew.
    const { selectedLocalLibraryGameId: libraryGameId } = this.store.getState().snapshot;
    if (libraryGameId === null) return;
    await this.#choose("setStartPoint", () =>
      this.#dependencies.selectDesktopNetplayLobbyLibraryGame({
        libraryGameId,
        startingPoint,
        startStateLabel,
      }),
    );
  };

  /** For a lobby whose starting point only an application that is gone has known. */
  proposeFreshStart = async (): Promise<void> => {
    const game = this.store.getState().snapshot.lobby?.selectedGame?.game;
    // A missing label counts as a fresh start, so a game without a label or with freshStartLabel
    // is not proposed again. This keeps a repeated call from sending the same proposal twice once
    // the new snapshot is shown.
    if (!game || (game.startStateLabel ?? freshStartLabel) === freshStartLabel) return;
    await this.#attempt("setStartPoint", async () =>
      this.#show(
        await this.#dependencies.selectDesktopNetplayLobbyGame({
          game: { ...game, startStateLabel: freshStartLabel },
        }),
      ),
    );
  };

  /**
   * Checks the current snapshot against the lobby policy before any request. Without a selected
   * game either status leads to a toast; with one, "ready" can still be blocked, but "notReady"
   * goes out whatever canMarkReady says, so that a player can withdraw.
   */
  setSelectedGameReadiness = async (
    status: "notReady" | "ready",
    detail: string | null = null,
  ): Promise<void> => {
    const { showToast } = this.#dependencies;
    const policy = resolveLobbyGamePolicy(this.store.getState().snapshot);
    if (!policy.selectedGame) {
      showToast(createLobbyGameRequiredToast("ready"));
    } else if (status === "ready" && !policy.canMarkReady) {
      const reason = policy.ownReadinessDetail ?? policy.statusMessage;
      showToast(createLobbyReadinessBlockedToast(reason));
    } else {
      // The proposal's id goes along, so that the answer names the proposal the policy was worked
      // out for, even if the selection changes meanwhile.
      const { proposalId } = policy.selectedGame;
      await this.#run("setReadiness", () =>
        this.#dependencies.setDesktopNetplayLobbyGameReadiness({ detail, proposalId, status }),
      );
    }
  };

  /**
   * Follows the same path as setSelectedGameReadiness: a missing game or a policy that forbids the
   * launch ends in a toast, and just the remaining case sends a request.
   */
  launchSelectedGame = async (): Promise<void> => {
    const { showToast } = this.#dependencies;
    const policy = resolveLobbyGamePolicy(this.store.getState().snapshot);
    if (!policy.selectedGame) {
      showToast(createLobbyGameRequiredToast("launch"));
    } else if (!policy.canLaunchGame) {
      const reason = policy.launchBlockedReason ?? policy.statusMessage;
      showToast(createLobbyLaunchBlockedToast(reason));
    } else {
      const { proposalId } = policy.selectedGame;
      await this.#run("launch", () =>
        this.#dependencies.launchDesktopNetplayLobbyGame({ proposalId }),
      );
    }
  };

  /** Gives whether the request went out. Other requests may run meanwhile. */
  publishGameRoom = (proposalId: string, roomInviteCode: string): Promise<boolean> =>
    this.#attempt("publishRoom", async () =>
      this.#show(
        await this.#dependencies.publishDesktopNetplayLobbyGameRoom({ proposalId, roomInviteCode }),
      ),
    );

  /** Ends the launch. Other requests may run meanwhile; whoever asks tells of a failure. */
  returnToLobby = async (proposalId: string): Promise<void> =>
    this.#show(await this.#dependencies.returnDesktopNetplayLobbyToLobby({ proposalId }));

  copyInviteCode = (): void => {
    const { showToast, writeToClipboard } = this.#dependencies;
    const { inviteCode } = this.store.getState().snapshot;
    if (!inviteCode) return;
    // The second handler takes a rejection, so a failed write shows no success toast and leaves no
    // unhandled rejection.
    writeToClipboard(inviteCode).then(
      () => showToast(lobbyInviteCopiedToast),
      () => {},
    );
  };

  /** Gives whether it was sent. */
  emailInvite = async (address: string): Promise<boolean> => {
    const { emailDesktopNetplayInvite, showToast } = this.#dependencies;
    const { inviteCode, lobby } = this.store.getState().snapshot;
    // Trimmed before the check, so that spaces around a pasted address don't make it invalid, and
    // the trimmed form is what gets sent.
    const recipientEmail = address.trim();
    if (!isValidDesktopNetplayInviteEmail(recipientEmail)) {
      showToast(invalidEmailToast);
      return false;
    }
    if (!inviteCode || !lobby) {
      showToast(inviteCodeRequiredToast);
      return false;
    }
    const game = lobby.selectedGame?.game;
    // Uses the general attempt helper, not the lobby's own, so an invitation neither sets busy nor
    // waits for a running lobby request.
    return attempt(showToast, "Email invite failed", async () => {
      await emailDesktopNetplayInvite({
        gameTitle: game?.title ?? "Retrovane Multiplayer",
        inviteCode,
        recipientEmail,
        systemName: game?.systemId ?? "Lobby",
      });
      return { message: "Multiplayer invite email sent.", title: "Invite sent" };
    });
  };

  /**
   * Takes visibility and voice from the store at the moment of the call. Voice that is switched
   * off is sent as null, not as a disabled mode, and the voice mode is asked for when the request
   * is really made.
   */
  async #create(game: { initialLibraryGameId?: string } = {}): Promise<void> {
    const state = this.store.getState();
    await this.#run("create", () =>
      this.#dependencies.createDesktopNetplayLobby({
        ...game,
        displayName: "Host",
        visibility: state.publicLobbyEnabledForNextLobby ? "public" : "private",
        voice: state.voiceEnabledForNextLobby
          ? { enabled: true, mode: this.#dependencies.getVoiceMode() }
          : null,
      }),
    );
  }

  async #join(inviteCode: string): Promise<void> {
    if (!this.#requireInviteCode(inviteCode)) return;
    await this.#run("join", () =>
      this.#dependencies.joinDesktopNetplayLobby({ displayName: "Player", inviteCode }),
    );
  }

  /**
   * Also shows the toast when the code is incomplete, so callers just have to stop on false.
   */
  #requireInviteCode(inviteCode: string): boolean {
    const isComplete = isNetplayInviteCodeComplete(inviteCode);
    if (!isComplete) this.#dependencies.showToast(incompleteInviteCodeToast);
    return isComplete;
  }

  /** A large game takes a while to be recognised: then the newest choice waits, and no other. */
  async #choose(
    action: DesktopMultiplayerLobbyAction,
    request: () => Promise<Snapshot>,
  ): Promise<void> {
    this.#newestChoice = request;
    // A loop, because another request may have started by the time this one wakes up. If A runs
    // while B and then C are chosen, #newestChoice is C: after A, B finds itself replaced and
    // sends nothing, and C runs. There is no await between the last check and #run, so the lock
    // can't be taken in between.
    while (this.#running) await this.#running;
    if (this.#newestChoice === request) await this.#run(action, request);
  }

  /**
   * Gives true once the request has succeeded and its snapshot is in the store.
   */
  #run(action: DesktopMultiplayerLobbyAction, request: () => Promise<Snapshot>): Promise<boolean> {
    return this.#runExclusive(action, async () => this.#show(await request()));
  }

  /** One request at a time; another one meanwhile counts for nothing. */
  async #runExclusive(
    action: DesktopMultiplayerLobbyAction,
    request: () => Promise<void>,
  ): Promise<boolean> {
    // The check and the assignment below happen without an await between them, so two calls can't
    // both pass.
    if (this.#running) return false;
    this.#running = this.#attempt(action, request);
    this.store.setState({ busy: true });
    const isDone = await this.#running;
    // The lock opens before busy turns false, so a store listener that reacts to busy can start
    // the next request at once.
    this.#running = undefined;
    this.store.setState({ busy: false });
    return isDone;
  }

  /**
   * Turns a rejected request into a toast and false, so callers don't need their own catch. The
   * refresh is awaited, which keeps an exclusive request busy until the snapshot has been asked
   * for again.
   */
  async #attempt(
    action: DesktopMultiplayerLobbyAction,
    request: () => Promise<void>,
  ): Promise<boolean> {
    try {
      await request();
      return true;
    } catch (error) {
      this.#dependencies.showToast(createLobbyActionFailedToast(action, error));
      // A failed preview changes nothing in the lobby, and a refresh would pass through #show,
      // which resets the typed code when there is no lobby.
      if (action !== "preview") await this.#refresh();
      return false;
    }
  }

  /**
   * A failure here is swallowed: the last snapshot stays on show and no further toast appears.
   */
  #refresh(): Promise<void> {
    return this.#dependencies.getDesktopNetplayLobbyStateSnapshot().then(this.#show, () => {});
  }

  /** The code's field shows the lobby's own code, and empties with its end. */
  readonly #show = (snapshot: Snapshot): void => {
    const { inviteCode, lobby, phase } = snapshot;
    // A missing lobby alone isn't the end: in other phases, such as while a join is under way, the
    // typed code must stay.
    const isOver = !lobby && (phase === "idle" || phase === "closed" || phase === "error");
    this.store.setState({
      snapshot,
      ...((inviteCode || isOver) && {
        inviteCodeInput: formatNetplayInviteCodeInput(inviteCode ?? ""),
        preview: undefined,
      }),
    });
  };
}
