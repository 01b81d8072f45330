import {
  encodeClientMessage,
  type NetplayClientMessage,
  type NetplayEpochs,
  type NetplayHeartbeatAckMessage,
  type NetplayInputBatch,
  NetplayInputBatchCodec,
  NetplayInputChannelCodec,
  type NetplayInputFrame,
  NetplayInputFrameBatcher,
  type NetplayReconnectTicket,
  type NetplayRoomJoinedMessage,
  type NetplayServerMessage,
  type NetplayWebSocketEndpoint,
  type RoomReplacingReason,
} from "@retrovane/netplay-sdk";
import type { ServiceSocket, SignedSocketRequest } from "../../backend/service-socket.ts";
import type { DesktopRequestSigner } from "../../security/request-signer.ts";
import { openRelaySocket } from "../open-relay-socket.ts";
import type { DesktopNetplaySocketCloseReason } from "../room/end-session-policy.ts";
import { createSteps } from "../steps.ts";
import { readServerMessage } from "./server-messages.ts";

const joinTimeLimitMs = 8_000;
/** What may wait while a message before it is handled; a stranger could send without end. */
const maxWaitingBytes = 64 * 1024 * 1024;

export interface NetplayRoomJoin {
  inviteCode: string;
  /** Takes the player's own place again. */
  reconnectTicket: NetplayReconnectTicket | null;
  relayBaseUrl: string;
  role: "host" | "guest";
}

/** Whom a connection serves. */
export interface NetplayConnectionOwner {
  /** Called as soon as it arrives. It comes as a message too, when its turn has come. */
  markHeartbeatAck(message: NetplayHeartbeatAckMessage): void;
  /** Never rejects. */
  handleMessage(
    message: NetplayServerMessage,
    connection: DesktopNetplayWebSocketConnection,
  ): Promise<void>;
  handleInputSocketReady(connection: DesktopNetplayWebSocketConnection): Promise<void>;
  /** Only after `connect` has completed. The connection is closed by then. */
  handleConnectionLost(loss: NetplayConnectionLoss): void;
}

/** A socket that closed has a reason, what went wrong has an error. */
export type NetplayConnectionLoss =
  | { closeReason: string }
  | {
      error: Error;
      /** The line is well, but what came through it can't be used. */
      isUnreadable?: boolean;
    };

/**
 * One try to be in a room: the control socket with its JSON messages, and the input socket with the
 * players' inputs. They are lost and closed together.
 */
export class DesktopNetplayWebSocketConnection {
  private readonly closing = new AbortController();
  /** Aborted once the connection is closed or lost. */
  readonly signal = this.closing.signal;
  /** For all that a message of this connection sets going. */
  readonly step = createSteps(this.signal);

  private readonly inputBatcher = new NetplayInputFrameBatcher({
    flush: (batch) => this.sendInputBatch(batch),
  });
  private finishJoining!: () => void;
  private readonly joining = new Promise<void>((resolve) => {
    this.finishJoining = resolve;
  });
  private isJoined = false;
  private controlSocket: ServiceSocket | null = null;
  private inputSocket: ServiceSocket | null = null;
  private controlMessages = Promise.resolve();
  private waitingBytes = 0;

  constructor(
    private readonly join: NetplayRoomJoin,
    private readonly signer: DesktopRequestSigner,
    private readonly owner: NetplayConnectionOwner,
  ) {}

  /** Completes when the relay has given out the place and the input socket is open. */
  async connect(): Promise<void> {
    this.controlSocket = await this.open(
      (endpoint) => endpoint.joinRequest({ ...this.join, supportsStateFileRelay: true }),
      (bytes) => this.receiveControlMessage(bytes),
    );
    const timer = setTimeout(
      () => this.stop(new Error("Netplay room did not finish connecting.")),
      joinTimeLimitMs,
    );
    await this.step(() => this.joining).finally(() => clearTimeout(timer));
    this.isJoined = true;
  }

  /** Completes when the message has left for the network. */
  async send(message: NetplayClientMessage): Promise<void> {
    const { controlSocket } = this;
    try {
      if (!controlSocket?.isOpen) throw new Error("Netplay socket is not connected.");
      await new Promise<void>((resolve, reject) => {
        controlSocket.send(encodeClientMessage(message), (error) =>
          error ? reject(error) : resolve(),
        );
      });
    } catch (error) {
      this.lose({ error: error as Error });
      throw error;
    }
  }

  /** Goes out with the next one, or after a few milliseconds. */
  sendInputFrame(input: NetplayInputFrame, epochs: NetplayEpochs): void {
    this.inputBatcher.enqueue({ ...epochs, playerIndex: input.playerIndex }, input);
  }

  close(reason: DesktopNetplaySocketCloseReason | RoomReplacingReason): void {
    this.stop(new Error(reason));
    this.controlSocket?.close(reason);
    this.inputSocket?.close(reason);
  }

  get isInputSocketReady(): boolean {
    return this.inputSocket?.isOpen === true;
  }

  getDiagnosticsSnapshot() {
    return {
      controlBufferedBytes: this.controlSocket?.bufferedBytes ?? null,
      controlReadyState: this.controlSocket?.readyState ?? null,
      inputBufferedBytes: this.inputSocket?.bufferedBytes ?? null,
      inputReadyState: this.inputSocket?.readyState ?? null,
    };
  }

  // The control socket: one message after the other

  private receiveControlMessage(bytes: Buffer): void {
    const message = readServerMessage(bytes.toString());
    if (message.type === "heartbeatAck") this.owner.markHeartbeatAck(message);
    this.waitingBytes += bytes.length;
    if (this.waitingBytes > maxWaitingBytes) {
      throw new Error("The netplay relay sends more than can be handled.");
    }
    this.controlMessages = this.controlMessages
      .then(() => this.handleControlMessage(message))
      .catch((error) => this.lose({ error }))
      .finally(() => {
        this.waitingBytes -= bytes.length;
      });
  }

  private async handleControlMessage(message: NetplayServerMessage): Promise<void> {
    if (this.signal.aborted) return;
    await this.owner.handleMessage(message, this);
    if (message.type !== "roomJoined" || this.signal.aborted) return;
    await this.openInputSocket(message);
    await this.owner.handleInputSocketReady(this);
    this.finishJoining();
  }

  // The input socket: each message at once

  private async openInputSocket(place: NetplayRoomJoinedMessage): Promise<void> {
    this.inputSocket?.close("input-reconnect");
    this.inputBatcher.clear();
    this.inputSocket = await this.open(
      (endpoint) =>
        endpoint.inputJoinRequest({
          inputSocketToken: place.inputSocketToken,
          inviteCode: this.join.inviteCode,
          playerIndex: place.yourPlayerIndex,
          roomEpoch: place.roomEpoch,
          sessionEpoch: place.sessionEpoch,
        }),
      (bytes, isBinary) => {
        for (const message of decodeInputMessage(bytes, isBinary)) {
          void this.owner.handleMessage(message, this);
        }
      },
    );
  }

  private sendInputBatch(batch: NetplayInputBatch): void {
    try {
      if (!this.inputSocket?.isOpen) throw new Error("Netplay input socket is not connected.");
      this.inputSocket.send(NetplayInputBatchCodec.encode(batch), (error) => {
        if (error) this.lose({ error });
      });
    } catch (error) {
      this.lose({ error: error as Error });
    }
  }

  // Both

  private async open(
    createRequest: (endpoint: NetplayWebSocketEndpoint) => Promise<SignedSocketRequest>,
    receive: (bytes: Buffer, isBinary: boolean) => void,
  ): Promise<ServiceSocket> {
    const socket = await openRelaySocket({
      createRequest,
      isWanted: () => !this.signal.aborted,
      relayBaseUrl: this.join.relayBaseUrl,
      signer: this.signer,
    });
    if (this.signal.aborted) {
      socket.close("stale-connect" satisfies RoomReplacingReason);
      throw this.signal.reason;
    }
    socket.listen({
      onClose: (closeReason) => this.lose({ closeReason }),
      onError: (error) => this.lose({ error }),
      onMessage: (bytes, isBinary) => {
        if (this.signal.aborted) return;
        try {
          receive(bytes, isBinary);
        } catch (error) {
          this.lose({ error: error as Error, isUnreadable: true });
        }
      },
    });
    return socket;
  }

  /** One that hasn't been joined yet is left to whoever waits for `connect`. */
  lose(loss: NetplayConnectionLoss): void {
    if (this.signal.aborted) return;
    if (this.isJoined) {
      this.close("reconnecting");
      this.owner.handleConnectionLost(loss);
    } else {
      this.stop("error" in loss ? loss.error : new Error(loss.closeReason));
    }
  }

  private stop(error: Error): void {
    this.closing.abort(error);
    this.inputBatcher.clear();
  }
}

function decodeInputMessage(bytes: Buffer, isBinary: boolean): NetplayServerMessage[] {
  if (!isBinary) return [readServerMessage(bytes.toString())];
  const message = NetplayInputChannelCodec.decode(bytes);
  if (message.type === "serverFrame") return [message];
  const { frames, roomEpoch, sessionEpoch } = message.batch;
  return frames.map((input) => ({ input, roomEpoch, sessionEpoch, type: "inputFrame" }));
}
