import { WebSocket } from "ws";
import type { DesktopRequestSigner, SignedHeaders } from "../security/request-signer.ts";
import { endedSessionStatuses, serviceFailureMessages } from "./service-request.ts";

const openTimeLimitMs = 5_000;
const longestMessageBytes = 4 * 1024 * 1024;

/** The headers sign exactly this path. */
export interface SignedSocketRequest {
  headers: SignedHeaders;
  pathAndQuery: string;
}

/** The service answered with this status in place of a socket. */
export class SocketRefusal extends Error {
  constructor(readonly status: number) {
    super(`The online service refused the connection (HTTP ${status}).`);
  }
}

export interface SocketListener {
  onMessage(data: Buffer, isBinary: boolean): void;
  /** With the reason that the other side gave, else "closed". */
  onClose(reason: string): void;
  /** "onClose" follows. */
  onError(error: Error): void;
}

/** An open socket. It holds its messages until somebody listens, and is silent once closed here. */
export class ServiceSocket {
  private listener?: SocketListener;

  constructor(private readonly socket: WebSocket) {
    socket.pause();
    socket.on("message", (data, isBinary) => this.listener?.onMessage(data as Buffer, isBinary));
    socket.on("close", (_code, reason) => this.listener?.onClose(reason.toString() || "closed"));
    socket.on("error", (error) => this.listener?.onError(error));
  }

  get bufferedBytes(): number {
    return this.socket.bufferedAmount;
  }

  get isOpen(): boolean {
    return this.socket.readyState === WebSocket.OPEN;
  }

  /** As the standard counts them: 1 is open. */
  get readyState(): number {
    return this.socket.readyState;
  }

  listen(listener: SocketListener): void {
    this.listener = listener;
    this.socket.resume();
  }

  /**
   * Closes a connection that is no more, as after sleep or on another network: one that hasn't
   * answered a ping when the next is due.
   */
  requirePongs(intervalMs: number): void {
    let isAnswered = true;
    this.socket.on("pong", () => {
      isAnswered = true;
    });
    const timer = setInterval(() => {
      if (!isAnswered) this.socket.terminate();
      else if (this.isOpen) this.socket.ping();
      isAnswered = false;
    }, intervalMs).unref();
    this.socket.once("close", () => clearInterval(timer));
  }

  /** `whenSent` hears when the data has left for the network, or why it hasn't. */
  send(data: string | Uint8Array, whenSent: (error?: Error) => void = () => {}): void {
    this.socket.send(data, whenSent);
  }

  close(reason: string, code = 1000): void {
    this.listener = undefined;
    this.socket.resume(); // or it would never see the other side's farewell
    this.socket.close(code, reason);
  }
}

/** One try. A refusal that may mean an ended session makes the signer get another. */
export async function openServiceSocket(
  baseUrl: string,
  { headers, pathAndQuery }: SignedSocketRequest,
  signer: DesktopRequestSigner,
): Promise<ServiceSocket> {
  const url = new URL(pathAndQuery, baseUrl);
  url.protocol = url.protocol === "https:" ? "wss:" : "ws:";
  const socket = new WebSocket(url, {
    headers,
    maxPayload: longestMessageBytes,
    perMessageDeflate: false,
  });
  return new Promise((resolve, reject) => {
    const fail = (error: Error) => {
      clearTimeout(timer);
      reject(error);
      socket.terminate();
    };
    const timer = setTimeout(() => fail(new Error(serviceFailureMessages.silent)), openTimeLimitMs);
    socket.once("open", () => {
      clearTimeout(timer);
      resolve(new ServiceSocket(socket));
    });
    socket.once("unexpected-response", (_request, { headers: { date }, statusCode = 0 }) => {
      if (endedSessionStatuses.includes(statusCode)) {
        signer.clearCachedSession?.(statusCode, headers, date);
      }
      fail(new SocketRefusal(statusCode));
    });
    socket.on("error", (cause) => fail(new Error(serviceFailureMessages.unreachable, { cause })));
  });
}
