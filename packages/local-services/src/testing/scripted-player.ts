/*
 * Takes part in a netplay room over WebSockets, with a ScriptedGame in place of an emulator.
 * connect opens the control line, whose roomJoined leads to the input line; then the fingerprint
 * is sent, the host's state travels inline or through the file relay, and startSession sets the
 * game going. Messages from both lines meet in #hear, which updates the room's state machine
 * before it acts on them. Two timers drive frames and heartbeats from construction on, until close
 * or fallSilent ends them.
 */
import { createHash } from "node:crypto";
import { once } from "node:events";
import { FileRelayHttpClient, resolveFileRelayChunkRange } from "@retrovane/file-relay-sdk";
import {
  decodeServerMessage,
  encodeClientMessage,
  maxNetplaySnapshotChunkBytes,
  type NetplayCompatibilityFingerprint,
  NetplayInputBatchCodec,
  NetplayInputChannelCodec,
  NetplayInputFrameBatcher,
  type NetplayRoomMessage,
  type NetplayServerMessage,
  type NetplaySignedSocketRequest,
  type NetplaySnapshotFileRelayGrant,
  NetplayWebSocketEndpoint,
  RoomStateMachine,
  RuntimeTelemetryTracker,
} from "@retrovane/netplay-sdk";
import { type RawData, WebSocket } from "ws";
import { ScriptedGame } from "./scripted-game.ts";
import type { SignedInstallation } from "./signed-installation.ts";

/**
 * A larger state goes through the file relay. One of exactly 8,388,608 bytes is still sent in
 * chunks.
 */
const largestInlineBytes = 8 * 1024 * 1024;

interface PlayerOptions {
  address: string;
  fingerprint?: Partial<NetplayCompatibilityFingerprint>;
  frameMs?: number;
  installation: SignedInstallation;
  inviteCode: string;
  role: "host" | "guest";
  /**
   * 1,000 if left out. It must be at least 4, as the state number fills the first four bytes.
   */
  stateBytes?: number;
}

/** Does in a room what an application does, with a game that costs nothing. */
export class ScriptedPlayer {
  readonly machine = new RoomStateMachine();
  readonly game: ScriptedGame;
  /** The types of all messages but those of every frame, and what an error said. */
  readonly heard: string[] = [];
  #control: WebSocket | undefined;
  #input: WebSocket | undefined;
  /**
   * Keeps the host from sending the state again with each message that still shows syncingState. A
   * recovery clears it.
   */
  #isStateSent = false;
  #isPlaying = false;
  /**
   * Inputs heard before startSession. They may travel on the other line and get ahead of it.
   */
  #earlyInputs: Extract<NetplayServerMessage, { type: "inputFrame" }>[] = [];
  #pieces: number[][] = [];
  readonly #batcher = new NetplayInputFrameBatcher({
    flush: (batch) => this.#input?.send(NetplayInputBatchCodec.encode(batch)),
  });
  readonly #endpoint: NetplayWebSocketEndpoint;
  readonly #timers: NodeJS.Timeout[];

  constructor(private readonly options: PlayerOptions) {
    // Has to match the order of the room's places, where the host is 0 and the guest 1.
    const playerIndex = options.role === "host" ? 0 : 1;
    this.#endpoint = new NetplayWebSocketEndpoint(options.installation);
    this.game = new ScriptedGame(playerIndex, {
      onHash: (frame, state) =>
        this.say({ report: { frame, sha256: hash(this.#writeState(state)) }, type: "stateHash" }),
      onInput: (frame, payload) =>
        this.#batcher.enqueue({ playerIndex, ...this.#epochs }, { frame, payload, playerIndex }),
      onPaused: (pausedAtFrame, sequence) =>
        this.say({ pausedAtFrame, sequence, type: "sessionPauseReached" }),
    });
    this.#timers = [
      setInterval(() => this.game.step(), options.frameMs ?? 1),
      setInterval(() => this.beat(), 1_000),
    ];
  }

  /**
   * Read anew for each message, because a recovery raises the session epoch and the room drops
   * game messages that carry the old one.
   */
  get #epochs() {
    const { roomEpoch, sessionEpoch } = this.machine.state;
    return { roomEpoch, sessionEpoch };
  }

  /** The first time with the role, later with the ticket, if it is to be used. */
  async connect({ withTicket = true } = {}): Promise<void> {
    this.#pauseForRecovery();
    const { inviteCode, role } = this.options;
    const request = await this.#endpoint.joinRequest({
      inviteCode,
      reconnectTicket: withTicket ? this.machine.reconnectTokens.current() : null,
      role,
      supportsStateFileRelay: true,
    });
    const control = this.#open(request, (data) => {
      // A replaced socket may still deliver messages; they are ignored. control is assigned by the
      // time this callback runs.
      if (control === this.#control) this.#hear(decodeServerMessage(String(data)));
    });
    this.#control = control;
    // Resolves when the first message has been through #hear, though the input line may still be
    // opening. An error before that rejects, even though #open has a listener of its own.
    await once(control, "message");
  }

  say(message: NetplayRoomMessage): void {
    // The timers may speak while no line is open, and ws throws when something is sent on a socket
    // that is still connecting. Such messages are dropped.
    if (this.#control?.readyState !== WebSocket.OPEN) return;
    this.#control.send(encodeClientMessage({ ...message, ...this.#epochs }));
  }

  beat(): void {
    const { latestEventSeq } = this.machine.state;
    const runtimeState = "connected";
    this.say({ latestEventSeq, localFrame: null, network: null, runtimeState, type: "heartbeat" });
  }

  /** As a line breaks. */
  cut(): void {
    // terminate skips the close handshake, so the room doesn't see code 1000 and keeps the place
    // for a return.
    this.#control?.terminate();
    this.#input?.terminate();
  }

  /** As a line that swallows everything. */
  fallSilent(): void {
    // The sockets stay open, but no more frames or heartbeats come from the timers. There is no
    // way back, as only the constructor starts them.
    for (const timer of this.#timers) clearInterval(timer);
  }

  close(reason: string): void {
    this.fallSilent();
    this.#batcher.clear();
    this.#input?.close(1000, reason);
    this.#control?.close(1000, reason);
  }

  #open(request: NetplaySignedSocketRequest, onMessage: (data: RawData) => void): WebSocket {
    const url = `${this.options.address.replace("http", "ws")}${request.pathAndQuery}`;
    const socket = new WebSocket(url, { headers: request.headers });
    // Node throws an error event that nobody listens to, so a failed connection would otherwise
    // end the whole process.
    socket.on("error", () => {});
    socket.on("message", onMessage);
    return socket;
  }

  async #openInput(inputSocketToken: string, playerIndex: number): Promise<void> {
    const { inviteCode } = this.options;
    const query = { inputSocketToken, inviteCode, playerIndex, ...this.#epochs };
    const input = this.#open(await this.#endpoint.inputJoinRequest(query), (data) => {
      const received = NetplayInputChannelCodec.decode(data as Buffer);
      if (received.type === "serverFrame") {
        this.#hear(received);
        return;
      }
      const { frames, roomEpoch, sessionEpoch } = received.batch;
      for (const frame of frames) {
        // A batch is taken apart into the single inputFrame messages that the server can also
        // send, so #hear needs just one way to handle inputs.
        this.#hear({ input: frame, roomEpoch, sessionEpoch, type: "inputFrame" });
      }
    });
    this.#input = input;
    await once(input, "open");
    // The request for compatibility may have come over the control line before this one was open,
    // when #sendFingerprint had to pass. This makes up for it.
    this.#sendFingerprint();
  }

  #hear(message: NetplayServerMessage): void {
    if (message.type !== "serverFrame" && message.type !== "inputFrame") {
      this.heard.push(message.type === "error" ? message.message : message.type);
    }
    if (!this.machine.isRuntimeMessageCurrent(message)) return;
    // Applied before the answers below are sent, since they take their epochs from the machine.
    this.machine.apply(message);
    switch (message.type) {
      case "roomJoined":
        void this.#openInput(message.inputSocketToken, message.yourPlayerIndex);
        break;
      case "recoveryStarted":
      case "recoveryResyncRequired":
      case "stateHashMismatch":
        this.#pauseForRecovery();
        break;
      case "snapshotChunk":
        this.#pieces[message.chunk.index] = message.chunk.bytes;
        break;
      case "snapshotComplete":
        this.#load(Buffer.from(this.#pieces.flat()), message.manifest.sha256);
        break;
      case "snapshotFileRelayUploadGranted":
        void this.#upload(message.grant);
        break;
      case "snapshotFileRelayDownloadReady":
        void this.#download(message.grant);
        break;
      case "startSession":
        this.#isPlaying = true;
        this.game.start(message.startFrame, message.room.session.controller.inputDelayFrames);
        // start empties the game's inputs, so the early ones can only follow it.
        for (const { input } of this.#earlyInputs) this.game.takeInput(input);
        break;
      case "inputFrame":
        if (this.#isPlaying) this.game.takeInput(message.input);
        else this.#earlyInputs.push(message);
        break;
      case "sessionPauseScheduled":
        this.game.schedulePause(message.pause.pauseAtFrame, message.pause.sequence);
        break;
      case "sessionResumeScheduled":
        this.game.resume();
    }
    // The room's status decides here, not the type of message, because different announcements can
    // be the first to show that a fingerprint or a state is due.
    if (!("room" in message)) return;
    this.#sendFingerprint();
    if (message.room.status === "syncingState")
      this.#sendState(message.room.frameClock.nextReleaseFrame);
  }

  /**
   * Clears what belongs to one session, so that no old piece or input gets into the next. The
   * game's keptStates are left alone, because a repair goes back to one of them.
   */
  #pauseForRecovery(): void {
    this.game.stop();
    this.#batcher.clear();
    this.#isPlaying = false;
    this.#isStateSent = false;
    this.#earlyInputs = [];
    this.#pieces = [];
  }

  #sendFingerprint(): void {
    const isWanted = this.machine.state.room?.status === "checkingCompatibility";
    if (!isWanted || this.#input?.readyState !== WebSocket.OPEN) return;
    const fingerprint = { ...commonFingerprint, ...this.options.fingerprint };
    this.say({ fingerprint, type: "setCompatibilityFingerprint" });
  }

  #sendState(nextFrame: number): void {
    if (this.options.role !== "host" || this.#isStateSent) return;
    this.#isStateSent = true;
    // After a mismatch at frame 120 the host goes back to the state it kept for 120 and sends
    // that. Without a mismatch the frame is the next to be released, and if no state was kept for
    // it, the present one is sent.
    const repairFrame = this.machine.resync.current()?.mismatch?.repairFrame ?? nextFrame;
    this.game.state = this.game.keptStates.get(repairFrame) ?? this.game.state;
    const state = this.#writeState(this.game.state);
    const snapshotId = `snapshot-${repairFrame}`;
    const manifest = { repairFrame, sha256: hash(state), snapshotId, totalBytes: state.length };
    // The host doesn't say ready on this path yet; #upload does so once the file is across.
    if (state.length > largestInlineBytes) {
      this.say({ manifest, type: "snapshotFileRelayRequested" });
      return;
    }
    for (let start = 0, index = 0; start < state.length; index++) {
      // May lie past the end of the state. subarray stops there, so the last piece can be shorter.
      const end = start + maxNetplaySnapshotChunkBytes;
      const bytes = [...state.subarray(start, end)];
      this.say({ chunk: { bytes, index, repairFrame, snapshotId }, type: "snapshotChunk" });
      start = end;
    }
    this.say({ manifest, type: "snapshotComplete" });
    this.say({ network, type: "ready" });
  }

  #load(state: Buffer, sha256: string): void {
    if (hash(state) !== sha256) throw new Error("The state arrived damaged.");
    this.game.state = state.readUInt32BE(0);
    this.say({ network, type: "ready" });
  }

  async #upload({ manifest, ...grant }: NetplaySnapshotFileRelayGrant): Promise<void> {
    // The game stands still during a transfer, so writing the state again gives the bytes whose
    // hash is in the manifest.
    const state = this.#writeState(this.game.state);
    const client = new FileRelayHttpClient({ baseUrl: grant.relayUrl, fetchImpl: fetch });
    for (let chunkIndex = 0; chunkIndex < grant.chunkCount; chunkIndex++) {
      // The grant arrives without its size, which the chunk ranges need; the manifest has it as
      // totalBytes.
      const plan = { ...grant, sizeBytes: manifest.totalBytes };
      const { byteEndExclusive, byteStart } = resolveFileRelayChunkRange(plan, chunkIndex);
      const bytes = new Uint8Array(state.subarray(byteStart, byteEndExclusive));
      await client.uploadChunk({ ...grant, bytes, chunkIndex });
    }
    const { transferId } = grant;
    // Has to wait for the last chunk, because the room ignores a completion while the transfer
    // isn't ready.
    this.say({ manifest, transferId, type: "snapshotFileRelayUploadComplete" });
    this.say({ network, type: "ready" });
  }

  async #download({ manifest, ...grant }: NetplaySnapshotFileRelayGrant): Promise<void> {
    const client = new FileRelayHttpClient({ baseUrl: grant.relayUrl, fetchImpl: fetch });
    const pieces: Uint8Array[] = [];
    for (let chunkIndex = 0; chunkIndex < grant.chunkCount; chunkIndex++) {
      pieces.push(await client.downloadChunk({ ...grant, chunkIndex }));
    }
    // Chunks are fetched one after another, so the pieces are already in order. From here on the
    // state is checked and loaded as if it had come inline.
    this.#load(Buffer.concat(pieces), manifest.sha256);
  }

  /**
   * State 1 at the default size becomes the bytes 0, 0, 0, 1 and then 996 zeros. The number must
   * fit 32 unsigned bits, which step sees to.
   */
  #writeState(state: number): Buffer<ArrayBuffer> {
    const bytes = Buffer.alloc(this.options.stateBytes ?? 1_000);
    bytes.writeUInt32BE(state);
    return bytes;
  }
}

/**
 * Taken once from a new tracker when the module loads, and reused for each ready message.
 */
const { network } = new RuntimeTelemetryTracker().snapshot();

/**
 * Both players use these values unless a test overrides some through options.fingerprint, for
 * example to make the two differ.
 */
const commonFingerprint: NetplayCompatibilityFingerprint = {
  cheatsHash: "",
  contentHash: "",
  coreBuild: "",
  coreId: "snes9x",
  desktopVersion: "1.0.0",
  protocolVersion: 4,
  saveDataMode: "netplay",
  settingsHash: "",
  stateFormat: "",
  systemDataHash: null,
  systemId: "snes",
};

function hash(bytes: Uint8Array): string {
  return createHash("sha256").update(bytes).digest("hex");
}
