/*
 * Runs the player's stay in one lobby at a time, from taking a place over HTTP to the end of the
 * socket. Relay messages pass through the state machine into the store, which tells the
 * subscribers, and then on to the helpers for metadata, ROM transfers, readiness and chat.
 * Requests go the other way, stamped with the lobby's epoch. Slow work keeps the session object
 * with which it began and checks its end before it goes on. Ending a session also resets the
 * helpers before the next lobby starts.
 */
import {
  createLobbyRequest,
  joinLobbyRequest,
  type LobbyLeavingReason,
  LobbyStateMachine,
  longestChatBody,
  type NetplayLobbyClientMessage,
  type NetplayLobbyPlace,
  type NetplayLobbyServerMessage,
} from "@retrovane/netplay-sdk";
import {
  type DesktopNetplayCreateLobbyRequest,
  type DesktopNetplayLobbyStateSnapshot,
  type LobbyActivityKind,
  type NetplayLobbyPreview,
  type NetplayTransferProgress,
  normalizeOptionalDesktopGamerTag,
} from "@retrovane/shared/netplay";
import type { DesktopAppSettingsSnapshot } from "@retrovane/shared/settings";
import type { DesktopNetplayHttpClient } from "../netplay/relay-http-client.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";
import { normalizeLobbyChatBody, PendingChatLines } from "./chat.ts";
import type { DesktopNetplayLobbyGameCandidateBuilder } from "./game-candidate-builder.ts";
import type { LentRomFolders, NetplayRooms } from "./lent-rom-folders.ts";
import { DesktopNetplayLobbyConnectionController } from "./lobby-connection-controller.ts";
import {
  DesktopNetplayLobbyStateStore,
  resolveStableTransferProgress,
  sameTransferProgressStream,
} from "./lobby-state-store.ts";
import type { DesktopNetplayLocalRomFinder } from "./local-rom-finder.ts";
import { type GameChoice, LostRequests } from "./lost-requests.ts";
import { requireLobbyAnswer } from "./read-lobby-messages.ts";
import {
  DesktopNetplayLobbyReadinessReporter,
  type ReadinessReport,
} from "./readiness-reporter.ts";
import { DesktopNetplayLobbyRomRelayController } from "./rom-relay-controller.ts";
import type { DesktopNetplayLobbyRomTransferService } from "./rom-transfer-service.ts";
import { LobbySelectedGameMetadata, type MetadataSources } from "./selected-game-metadata.ts";

const finishedTransferShownMs = 2_500;

type Snapshot = DesktopNetplayLobbyStateSnapshot;

/** Another one for each lobby. */
interface LobbySession {
  /** Why it counts no longer. */
  end?: Error;
  /**
   * Known once lobbyJoined has come. Until then there is no lent folder to release when the
   * session ends.
   */
  lobbyId?: string;
}

/** Each kind of message on its own: otherwise only what all have in common would be left. */
type WithoutEpoch<Message> = Message extends { lobbyEpoch: number }
  ? Omit<Message, "lobbyEpoch">
  : never;

interface LobbyParts extends MetadataSources {
  candidateBuilder: DesktopNetplayLobbyGameCandidateBuilder;
  httpClient: DesktopNetplayHttpClient;
  lentRomFolders: LentRomFolders;
  localRomFinder: DesktopNetplayLocalRomFinder;
  /** Fails while multiplayer is turned off. */
  requireNetplaySettings: () => Promise<DesktopAppSettingsSnapshot["netplay"]>;
  romTransferService: DesktopNetplayLobbyRomTransferService;
  rooms: NetplayRooms;
  signer: DesktopRequestSigner;
}

/**
 * The lobby in which the player is. Its games are played in rooms, which the page creates and joins
 * when the lobby launches one.
 */
export class DesktopNetplayLobbyCoordinator {
  private readonly machine = new LobbyStateMachine();
  private readonly store = new DesktopNetplayLobbyStateStore();
  private readonly chat = new PendingChatLines();
  private readonly connection: DesktopNetplayLobbyConnectionController;
  private readonly lostRequests: LostRequests;
  private readonly metadata: LobbySelectedGameMetadata;
  private readonly readiness: DesktopNetplayLobbyReadinessReporter;
  private readonly romRelay: DesktopNetplayLobbyRomRelayController;
  /**
   * Replaced as a whole when a session ends, so whoever still holds the old object finds its end
   * there, while the new one has none.
   */
  private session: LobbySession = {};
  private finishedTransferTimer?: NodeJS.Timeout;

  constructor(private readonly parts: LobbyParts) {
    // Read at each call, so that the helpers see the state after the latest message and not the
    // one at construction.
    const getLobbyState = () => this.machine.state;
    const handleError = (error: Error) => this.handleError(error);
    this.connection = new DesktopNetplayLobbyConnectionController(parts.signer, {
      getReconnectTicket: () => this.machine.state.reconnectTicket,
      onConnected: () => this.store.applyLobbyState(this.machine.state, "connected"),
      // The connection asks for the reconnect ticket right after this call, so markDisconnected
      // has to leave the ticket in place or no retry would follow.
      onDisconnected: () =>
        this.store.applyLobbyState(this.machine.markDisconnected(), "reconnecting"),
      onError: handleError,
      onMessage: (message) => this.handleMessage(message),
    });
    this.lostRequests = new LostRequests(
      {
        // Repeated requests take the same methods as new ones and are noted again there, so a
        // second loss is covered as well.
        publishGameRoom: (room) => this.publishGameRoom(room),
        selectGame: (choice) => this.selectGame(choice),
        setSelectedStartingPoint: (selectedStartingPoint) =>
          this.store.update((snapshot) => ({ ...snapshot, selectedStartingPoint })),
      },
      parts.rooms,
    );
    this.metadata = new LobbySelectedGameMetadata(parts, (selectedGameMetadata) =>
      this.store.update((snapshot) => ({ ...snapshot, selectedGameMetadata })),
    );
    this.readiness = new DesktopNetplayLobbyReadinessReporter(parts.localRomFinder, {
      getLobbyState,
      handleError,
      sendReadiness: (report) => this.send({ ...report, type: "setGameReadiness" }),
      // A ROM from the library is kept by its id, any other by its path, never both. Without a ROM
      // both become null.
      setSelectedLocalRom: (rom) =>
        rom?.libraryGameId
          ? this.setSelectedLocalRom(rom.libraryGameId, null)
          : this.setSelectedLocalRom(null, rom?.filePath ?? null),
    });
    this.romRelay = new DesktopNetplayLobbyRomRelayController(parts.romTransferService, {
      applyTransferProgress: (progress) => this.applyTransferProgress(progress),
      askAgain: () => this.readiness.askAgain(),
      getLobbyState,
      handleLendingFailure: (error) => this.readiness.reportAgain(error),
      handleLendingStart: () => this.readiness.noteLendingStart(),
      // The finder has to know the ROM before readiness is reported again, or the report would
      // still count it as missing.
      handleLentRom: (sha256, filePath) => {
        parts.localRomFinder.addLentRom(sha256, filePath);
        this.readiness.reportAgain();
      },
      requestRomTransfer: (proposalId, receiverPlayerIndex) =>
        this.send({ proposalId, receiverPlayerIndex, type: "requestRomTransfer" }),
      setErrorMessage: (errorMessage) =>
        this.store.update((snapshot) => ({ ...snapshot, errorMessage })),
    });
  }

  getSnapshot(): Snapshot {
    return this.store.getSnapshot();
  }

  subscribe(listener: (snapshot: Snapshot) => void): () => void {
    return this.store.subscribe(listener);
  }

  createLobby(request: DesktopNetplayCreateLobbyRequest): Promise<Snapshot> {
    const { visibility, voice } = request;
    return this.enterLobby("creating", request.displayName, async (displayName, relayBaseUrl) => {
      // Built inside enterLobby, so that a failure here ends in the phase "error" just like a
      // refusal by the relay.
      const initialGame = await this.parts.candidateBuilder.resolveInitialGame(request);
      const place = await this.parts.httpClient.createLobby(
        relayBaseUrl,
        createLobbyRequest({ displayName, initialGame, visibility, voice }),
      );
      return { isVoiceRequested: voice?.enabled === true, place };
    });
  }

  joinLobby(request: { displayName?: string; inviteCode: string }): Promise<Snapshot> {
    return this.enterLobby("joining", request.displayName, async (displayName, relayBaseUrl) => {
      const place = await this.parts.httpClient.joinLobby(
        relayBaseUrl,
        request.inviteCode,
        joinLobbyRequest({ displayName }),
      );
      // The answer is checked here already because voice is read from it. The loose comparison
      // treats a missing voice like null.
      return { isVoiceRequested: requireLobbyAnswer(place).lobby.voice != null, place };
    });
  }

  /** Changes nothing. */
  async previewLobby({ inviteCode }: { inviteCode: string }): Promise<NetplayLobbyPreview> {
    const { relayBaseUrl } = await this.parts.requireNetplaySettings();
    const answer = await this.parts.httpClient.getLobbyStatus(relayBaseUrl, inviteCode);
    const { lobby } = requireLobbyAnswer(answer);
    return { inviteCode: lobby.inviteCode, lobby };
  }

  leaveLobby({ reason = "user-left" }: { reason?: string }): Snapshot {
    // The message has to go out before endSession closes the connection and before the reset takes
    // the epoch away. While the line is broken send throws, and leaving goes on regardless.
    try {
      this.send({ reason, type: "leave" });
    } catch {
      // The relay will notice.
    }
    this.endSession("lobby-left", new Error("Lobby closed."));
    this.machine.reset();
    return this.store.reset("closed");
  }

  selectGame(choice: GameChoice): Snapshot {
    const snapshot = this.sendNowOrLater({ game: choice.game, type: "selectGame" });
    // Noted only after sendNowOrLater has accepted it. Without a lobby that throws, and no choice
    // is left behind to be repeated in another one.
    this.lostRequests.noteChoice(choice);
    return snapshot;
  }

  /** The lobby plays it once it has proposed it in turn, which a broken line may prevent. */
  async selectLibraryGame({
    libraryGameId,
    startingPoint,
    startStateLabel,
  }: Pick<GameChoice, "startingPoint"> & {
    libraryGameId: string;
    startStateLabel?: string | null;
  }): Promise<Snapshot> {
    // Taken before the await: by the time the game is built the player may be in another lobby,
    // which must not get this choice.
    const { session } = this;
    const game = await this.parts.candidateBuilder.buildForLibraryGame(
      libraryGameId,
      startStateLabel,
    );
    if (session.end) throw session.end;
    return this.selectGame({ game, startingPoint });
  }

  setGameReadiness({ detail, proposalId, status }: ReadinessReport): Snapshot {
    const snapshot = this.send({ detail, proposalId, status, type: "setGameReadiness" });
    // A choice that couldn't be sent has thrown above and is not remembered.
    this.readiness.noteChoice({ detail, proposalId, status });
    return snapshot;
  }

  launchGame({ proposalId }: { proposalId: string }): Snapshot {
    return this.send({ proposalId, type: "launchGame" });
  }

  publishGameRoom(room: { proposalId: string; roomInviteCode: string }): Snapshot {
    const { proposalId, roomInviteCode } = room;
    const snapshot = this.sendNowOrLater({ proposalId, roomInviteCode, type: "publishGameRoom" });
    // The room is noted together with the launch that is pending now, which is undefined if there
    // is none.
    this.lostRequests.noteRoom(roomInviteCode, snapshot.lobby?.pendingLaunch);
    return snapshot;
  }

  returnToLobby({ proposalId }: { proposalId: string }): Snapshot {
    const snapshot = this.send({ proposalId, type: "returnToLobby" });
    // A guest may have failed to join because the game is gone.
    if (this.machine.state.assignedPlayerIndex !== 0) this.readiness.reportAgain();
    return snapshot;
  }

  refreshVoiceToken(): Snapshot {
    return this.send({ type: "refreshVoiceToken" });
  }

  reportActivity({ kind }: { kind: LobbyActivityKind }): Snapshot {
    // Activity during a break in the line is dropped and not made up for later; send might throw
    // here.
    if (!this.machine.state.connected) return this.getSnapshot();
    return this.send({ kind, type: "reportActivity" });
  }

  /** Done once the others can read it. */
  async sendChat(request: { body: string }): Promise<Snapshot> {
    const body = normalizeLobbyChatBody(request.body);
    if (body === "") return this.getSnapshot();
    // Measured after normalizing, so white space that was dropped doesn't count.
    if (body.length > longestChatBody) throw new Error("This message is too long.");
    // The index tells the player's own echo from the same words sent by somebody else.
    const { assignedPlayerIndex } = this.machine.state;
    if (assignedPlayerIndex === null) throw new Error("Lobby player slot is not assigned.");
    // The wait begins before the line is sent, so that its echo can't be missed. If sending fails,
    // chat.fail rejects this same promise, and the caller gets the error from the await below.
    const confirmed = this.chat.wait(body, assignedPlayerIndex);
    try {
      this.send({ body, type: "chat" });
    } catch (error) {
      this.chat.fail(error as Error);
    }
    await confirmed;
    return this.getSnapshot();
  }

  /** The library has changed. */
  lookForMissingGame(): void {
    this.readiness.lookAgain().catch(() => {});
  }

  private async enterLobby(
    phase: "creating" | "joining",
    givenName: string | undefined,
    takePlace: (
      displayName: string | null,
      relayBaseUrl: string,
    ) => Promise<{ isVoiceRequested: boolean; place: NetplayLobbyPlace }>,
  ): Promise<Snapshot> {
    // Comes before the old session is ended: while multiplayer is turned off this throws, and the
    // present lobby stays as it is.
    const { gamerTag, relayBaseUrl } = await this.parts.requireNetplaySettings();
    // From here on the old lobby is given up, even if the new one can't be entered.
    const session = this.endSession("new-lobby-session", new Error("Lobby session changed."));
    this.machine.reset();
    this.store.reset(phase);
    try {
      const displayName = resolveDesktopNetplayDisplayName(gamerTag, givenName);
      const { isVoiceRequested, place } = await takePlace(displayName, relayBaseUrl);
      const { lobby, playerIndex, resumeToken } = requireLobbyAnswer(place);
      // A leave or another join may have come while the relay was answering. Connecting now would
      // replace the socket of the newer session.
      if (session.end) throw session.end;
      this.machine.markVoiceRequested(isVoiceRequested);
      // The place from the HTTP answer already serves as a ticket, so the first connection is made
      // in the same way as each reconnect.
      await this.connection.connect({
        displayName,
        inviteCode: lobby.inviteCode,
        reconnectTicket: { lobbyEpoch: lobby.lobbyEpoch, playerIndex, resumeToken },
        relayBaseUrl,
      });
      return this.getSnapshot();
    } catch (error) {
      // Whoever ended the session has cleaned up already, and a reset here would wipe out the
      // lobby that came after it. The caller gets the reason for the end, such as "Lobby session
      // changed.", and not the error that followed from it.
      if (session.end) throw session.end;
      this.endSession("lobby-start-failed", error as Error);
      this.machine.reset();
      this.store.reset("error", (error as Error).message);
      throw error;
    }
  }

  private handleMessage(message: NetplayLobbyServerMessage): void {
    // The machine comes first, since the helpers called below read its state through
    // getLobbyState.
    const state = this.machine.apply(message);
    // An answer to the check of the line changes nothing worth telling, so the subscribers are
    // spared a snapshot.
    if (message.type === "pong") return;
    if (message.type === "lobbyClosed") {
      // Ending the session closes the connection, so no reconnect follows. Unlike in leaveLobby
      // the machine isn't reset, and its last state is shown with the phase "closed".
      this.endSession("lobby-closed", new Error("Lobby closed."));
      this.store.applyLobbyState(this.machine.markDisconnected(), "closed");
      return;
    }
    if (message.type === "lobbyJoined") {
      this.session.lobbyId = message.lobby.lobbyId;
      // The player may have come back before the folder was removed. Without this the ROMs lent in
      // this lobby would be deleted as soon as no room is active.
      this.parts.lentRomFolders.keep(message.lobby.lobbyId);
    }
    // An error changes the phase but not whether the line is connected. The next message of
    // another kind sets the phase back to "connected".
    const phase = message.type === "error" ? "error" : "connected";
    const snapshot = this.store.applyLobbyState(state, phase);
    this.lostRequests.follow(message, state.lobby);
    this.metadata.follow(snapshot);
    this.romRelay.handleServerMessage(message);
    this.readiness.queueReport();
    this.romRelay.requestTransfersForMissingPlayers();
    // Confirmed after the store has taken in the line, so that the snapshot which sendChat returns
    // contains it.
    if (message.type === "chatMessage") this.chat.confirm(message.message);
    if (message.type === "error") this.chat.fail(new Error(message.message));
  }

  /** Nothing that still runs for the lobby counts any longer. Returns the next session. */
  private endSession(closeReason: LobbyLeavingReason | "lobby-closed", end: Error): LobbySession {
    const { lobbyId } = this.session;
    // The end is set on the old object before the field gets a new one. Set afterwards, it would
    // end the next session and leave the old one running.
    this.session.end = end;
    this.session = {};
    this.connection.close(closeReason);
    this.chat.fail(end);
    clearTimeout(this.finishedTransferTimer);
    this.lostRequests.reset();
    this.metadata.reset();
    this.readiness.reset();
    this.romRelay.clear();
    this.parts.localRomFinder.forgetLentRoms();
    // Comes after the finder has forgotten the lent ROMs, because release starts to delete their
    // folder at once if no room is active.
    if (lobbyId !== undefined) this.parts.lentRomFolders.release(lobbyId);
    return this.session;
  }

  private send(message: WithoutEpoch<NetplayLobbyClientMessage>): Snapshot {
    // The epoch is added here, so a message carries the one in force when it is sent. An epoch of
    // 0 or less counts as having no lobby.
    const { lobbyEpoch } = this.machine.state;
    if (lobbyEpoch <= 0) throw new Error("Lobby is not connected.");
    this.connection.send({ ...message, lobbyEpoch });
    return this.getSnapshot();
  }

  /** For what is told again after a reconnect. */
  private sendNowOrLater(message: WithoutEpoch<NetplayLobbyClientMessage>): Snapshot {
    try {
      return this.send(message);
    } catch (error) {
      // A ticket means that the line is only broken, so the failure is swallowed and the request
      // left to lostRequests, where the caller notes it. Without a ticket there is no lobby to
      // come back to, and the caller has to know.
      if (!this.machine.state.reconnectTicket) throw error;
      return this.getSnapshot();
    }
  }

  /**
   * While the line is connected only the message is shown, as the lobby goes on. Otherwise the
   * phase changes too, for example from "reconnecting" to "error" after a failed attempt.
   */
  private handleError({ message: errorMessage }: Error): void {
    this.store.update((snapshot) => ({
      ...snapshot,
      errorMessage,
      phase: snapshot.connected ? snapshot.phase : "error",
    }));
  }

  private setSelectedLocalRom(
    selectedLocalLibraryGameId: string | null,
    selectedTemporaryRomFilePath: string | null,
  ): void {
    // The same choice again must not cause another update for the subscribers.
    const previous = this.getSnapshot();
    if (
      selectedLocalLibraryGameId === previous.selectedLocalLibraryGameId &&
      selectedTemporaryRomFilePath === previous.selectedTemporaryRomFilePath
    ) {
      return;
    }
    this.store.update((snapshot) => ({
      ...snapshot,
      selectedLocalLibraryGameId,
      selectedTemporaryRomFilePath,
    }));
  }

  private applyTransferProgress(progress: NetplayTransferProgress): void {
    // Newer progress cancels the pending removal, or the timer of a finished transfer could fire
    // during the next one.
    clearTimeout(this.finishedTransferTimer);
    this.store.update((snapshot) => ({
      ...snapshot,
      transferProgress: resolveStableTransferProgress(snapshot.transferProgress, progress),
    }));
    if (progress.phase !== "complete") return;
    // A finished transfer stays visible for 2.5 seconds and is removed only if the snapshot still
    // shows the same one. The timer doesn't keep the process running.
    this.finishedTransferTimer = setTimeout(() => {
      this.store.update((snapshot) =>
        sameTransferProgressStream(snapshot.transferProgress, progress)
          ? { ...snapshot, transferProgress: null }
          : snapshot,
      );
    }, finishedTransferShownMs).unref();
  }
}

/** The player's gamer tag, else the given name, else none. */
export function resolveDesktopNetplayDisplayName(
  gamerTag: string | null,
  givenName: string | undefined,
): string | null {
  // A blank name counts as none because of the || operator: without a gamer tag, " Ann " gives
  // "Ann" and "  " gives null.
  return normalizeOptionalDesktopGamerTag(gamerTag)?.gamerTag ?? (givenName?.trim() || null);
}
