import type { WebSocket } from "ws";
import type { ReceivedRequest } from "./received-request.ts";

/** For answers that are no JSON, or need headers of their own. */
export class Reply {
  constructor(
    readonly body: Buffer,
    readonly headers: Record<string, string> = {},
    readonly status = 200,
  ) {}
}

/** What it returns is sent as JSON, unless it is a `Reply`. */
export type Route = (request: ReceivedRequest) => unknown;

/** Decides on the handshake first, then gets the open socket. */
export type SocketRoute = (request: ReceivedRequest) => (socket: WebSocket) => void;

/** One online service: a class in a folder of its own, built in `services.ts`. */
export interface LocalService {
  /** By method and path, such as "GET /v1/games/:id". */
  readonly routes?: Record<string, Route>;
  /** By path, such as "/v1/presence". */
  readonly sockets?: Record<string, SocketRoute>;
}
