/*
 * Plays the relay's side of a room in memory, for a back end that opens its sockets through open.
 * What the back end sends is sorted by receive: text into received, and the frame numbers of
 * binary batches into receivedInputs. In the other direction, a test edits the room with change,
 * then uses send or sendInput, which deliver to the newest control or input socket. Both stamp
 * their messages with the epochs of the current record, so change has to come before the message
 * that should show it.
 */
import {
  type NetplayClientMessage,
  NetplayInputBatchCodec,
  type NetplayServerMessage,
  NetplayWebSocketEndpoint,
} from "@retrovane/netplay-sdk";
import type {
  NetplayRoom,
  NetplayRoomPlayer,
  NetplayRoomStatus,
  NetplaySessionDescriptor,
} from "@retrovane/shared/netplay";
import type { ServiceSocket, SocketListener } from "../../backend/service-socket.ts";
import type { openRelaySocket } from "../open-relay-socket.ts";

export const testSession: NetplaySessionDescriptor = {
  controller: { inputDelayFrames: 3 },
  core: { coreId: "snes9x", coreName: "snes9x", coreOptionsSha256: "", coreVersion: "" },
  game: { contentKey: "key", romSha256: "a".repeat(64), systemId: "snes", title: "Harbor Lights" },
  hostAppVersion: "1.0.0",
  voice: null,
};

/** A socket that the back end has opened to the relay. */
class RelaySocket {
  readonly path: string;
  isOpen = true;
  closeReason: string | null = null;
  private listener: SocketListener | null = null;
  /**
   * Callbacks of sends that haven't been reported as finished, oldest first.
   */
  private unsent: (() => void)[] = [];
  /** Holds back what the back end sends, as a slow line does. */
  isSlow = false;

  constructor(
    path: string,
    private readonly receive: (data: string | Uint8Array) => void,
  ) {
    this.path = path;
  }

  /**
   * Constants: nothing ever appears to queue up, and 1 is OPEN in the WebSocket standard. Tests
   * look at isOpen for closing and loss.
   */
  readonly bufferedBytes = 0;
  readonly readyState = 1;

  listen(listener: SocketListener): void {
    this.listener = listener;
  }

  /**
   * The relay hears the data at once even on a slow line; what is held back is the sender's news
   * that it has left.
   */
  send(data: string | Uint8Array, whenSent: (error?: Error) => void = () => {}): void {
    this.receive(data);
    if (this.isSlow) this.unsent.push(whenSent);
    else whenSent();
  }

  /** What was held back has left. */
  flush(): void {
    // splice empties the list before the callbacks run, so a send made by one of them while the
    // line is slow waits for the next flush.
    for (const whenSent of this.unsent.splice(0)) whenSent();
  }

  /**
   * Closed by the back end itself: the listener is dropped, so it hears neither onClose nor later
   * messages.
   */
  close(reason: string): void {
    this.isOpen = false;
    this.closeReason = reason;
    this.listener = null;
  }

  /**
   * The second argument tells the listener whether the data is binary, because text arrives as a
   * Buffer too.
   */
  deliver(data: string | Uint8Array): void {
    this.listener?.onMessage(Buffer.from(data as string), typeof data !== "string");
  }

  /**
   * Unlike close, this tells the listener, as when the connection breaks from outside.
   */
  lose(reason: string): void {
    this.isOpen = false;
    this.listener?.onClose(reason);
  }
}

const unsignedEndpoint = new NetplayWebSocketEndpoint({ headersFor: async () => ({}) });

/** Says what the test says, and keeps what it hears. */
export class ScriptedRelay {
  readonly received: NetplayClientMessage[] = [];
  readonly receivedInputs: number[] = [];
  readonly sockets: RelaySocket[] = [];
  /** Why no socket can be opened; null when one can. */
  refusal: string | null = null;
  record: NetplayRoom = createRoomRecord();

  /**
   * The question mark matters: without it, the prefix would also match the input socket's path.
   */
  get controlSocket(): RelaySocket {
    return this.find("/v1/ws?");
  }

  get inputSocket(): RelaySocket {
    return this.find("/v1/ws/input?");
  }

  /**
   * An arrow field, so it can be handed over as a plain function and still reach this relay. The
   * request is built before the refusal is checked, so a refused attempt still calls
   * createRequest.
   */
  open: typeof openRelaySocket = async ({ createRequest }) => {
    const { pathAndQuery } = await createRequest(unsignedEndpoint);
    if (this.refusal !== null) throw new Error(this.refusal);
    const socket = new RelaySocket(pathAndQuery, (data) => this.receive(data));
    this.sockets.push(socket);
    return socket as unknown as ServiceSocket;
  };

  /** With the room as it is then, unless the message brings its own. */
  send(message: { type: NetplayServerMessage["type"]; [member: string]: unknown }): void {
    // The message is spread last, so its own members win: one with roomEpoch 5 goes out with 5,
    // whatever the record says.
    const { eventSeq, roomEpoch, sessionEpoch } = this.record;
    this.controlSocket.deliver(
      JSON.stringify({ eventSeq, room: this.record, roomEpoch, sessionEpoch, ...message }),
    );
  }

  /**
   * The payload is one byte derived from the frame, so it wraps around: frame 300 carries 44. By
   * default the input comes from the guest.
   */
  sendInput(frame: number, playerIndex = 1): void {
    const { roomEpoch, sessionEpoch } = this.record;
    const frames = [{ frame, payload: [frame % 256], playerIndex }];
    this.inputSocket.deliver(
      NetplayInputBatchCodec.encode({ frames, playerIndex, roomEpoch, sessionEpoch }),
    );
  }

  /**
   * eventSeq and status are written after the given change and can't be overridden by it. The
   * record is replaced, not altered, and nothing is sent.
   */
  change(status: NetplayRoomStatus, change: Partial<NetplayRoom> = {}): void {
    this.record = { ...this.record, ...change, eventSeq: this.record.eventSeq + 1, status };
  }

  /** Gives out the place that was asked for last. */
  join(yourPlayerIndex: number): void {
    this.send({
      inputSocketToken: "input-token",
      resumeToken: "resume-token",
      type: "roomJoined",
      voice: null,
      yourPlayerIndex,
    });
  }

  listReceived(...types: NetplayClientMessage["type"][]): NetplayClientMessage[] {
    return this.received.filter(({ type }) => types.includes(type));
  }

  /**
   * Searches from the end, so after a reconnect the newest socket is used. It throws if there is
   * none, which shows a test that it spoke too early.
   */
  private find(start: string): RelaySocket {
    const socket = this.sockets.findLast(({ path }) => path.startsWith(start));
    if (!socket) throw new Error(`Nobody has opened ${start}`);
    return socket;
  }

  private receive(data: string | Uint8Array): void {
    if (typeof data === "string") this.received.push(JSON.parse(data));
    else {
      const { frames } = NetplayInputBatchCodec.decode(data);
      this.receivedInputs.push(...frames.map(({ frame }) => frame));
    }
  }
}

/**
 * A fresh record for each relay, with both places already occupied although the status is
 * waitingForGuest; a test moves on with change.
 */
function createRoomRecord(): NetplayRoom {
  return {
    eventSeq: 1,
    frameClock: { canonicalFrame: 0, nextReleaseFrame: 100, releasedFrame: 0 },
    inviteCode: "AB12-CD",
    maxPlayers: 2,
    pause: null,
    players: [createPlayer(0), createPlayer(1)],
    roomEpoch: 1,
    roomId: "room",
    session: testSession,
    sessionEpoch: 1,
    status: "waitingForGuest",
  };
}

/**
 * Numbers shown to people start at 1: index 0 is the host with displayNumber 1, index 1 the guest
 * with 2.
 */
function createPlayer(playerIndex: number): NetplayRoomPlayer {
  return {
    displayNumber: playerIndex + 1,
    inputConnected: true,
    lastSeenAgeMs: 0,
    occupied: true,
    playerIndex,
    role: playerIndex === 0 ? "host" : "guest",
    runtimeState: "connected",
    status: "connected",
    supportsStateFileRelay: true,
  };
}
