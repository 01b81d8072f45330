/*
 * Turns calls about rooms and lobbies into signed HTTP requests and parsed replies. The public
 * methods choose a path from `netplayPaths` and pass through `#send`, which serializes, signs,
 * executes and parses in that order. Signing and transport are handed in, so this code knows
 * neither keys nor the relay's address. No state is kept between calls, and nothing is retried.
 */
import type {
  NetplayLobby,
  NetplayPublicLobbySummary,
  NetplayRoom,
  NetplaySessionDescriptor,
} from "@retrovane/shared/netplay";
import {
  type NetplayCreateLobbyRequest,
  type NetplayJoinLobbyRequest,
  validateLobbyGameCandidate,
} from "./lobby-requests.ts";
import { netplayPaths } from "./paths.ts";
import { validateNetplaySessionDescriptor } from "./session-descriptor.ts";

export interface NetplayAuthHeadersProvider {
  /** Signs exactly what is sent; `body` is null where there is none. */
  headersFor(
    method: string,
    pathAndQuery: string,
    body: string | null,
  ): Promise<Record<string, string>>;
}

export interface NetplayRestRequest {
  body?: string;
  headers: Record<string, string>;
  method: "GET" | "POST";
  /** Relative to the relay's address. */
  pathAndQuery: string;
}

export interface NetplayRestTransport {
  /** Fails for no status. */
  execute(request: NetplayRestRequest): Promise<{ body: string; statusCode: number }>;
}

/**
 * Keeps the raw body beside the status, since the message names the status alone and the body may
 * not be JSON.
 */
export class NetplayRestError extends Error {
  constructor(
    readonly statusCode: number,
    readonly responseBody: string,
  ) {
    super(`Netplay REST request failed with HTTP ${statusCode}`);
    this.name = "NetplayRestError";
  }
}

export interface NetplayCreateRoomRequest {
  desktopProtocolVersion: number;
  session: NetplaySessionDescriptor;
}

export interface NetplayLobbyPlace {
  lobby: NetplayLobby;
  playerIndex: number;
  resumeToken: string;
}

export class NetplayRestClient {
  constructor(
    private readonly transport: NetplayRestTransport,
    private readonly authHeaders: NetplayAuthHeadersProvider,
  ) {}

  /**
   * Being async turns a throw from the validation into a rejection, so callers handle bad input
   * and failed requests in one place.
   */
  async createRoom(request: NetplayCreateRoomRequest): Promise<{ room: NetplayRoom }> {
    validateNetplaySessionDescriptor(request.session);
    return this.#send("POST", netplayPaths.createRoom, request);
  }

  async createLobby(request: NetplayCreateLobbyRequest): Promise<NetplayLobbyPlace> {
    if (request.initialGame) validateLobbyGameCandidate(request.initialGame);
    return this.#send("POST", netplayPaths.createLobby, request);
  }

  joinLobby(inviteCode: string, request: NetplayJoinLobbyRequest): Promise<NetplayLobbyPlace> {
    return this.#send("POST", netplayPaths.joinLobby(inviteCode), request);
  }

  lobbyStatus(inviteCode: string): Promise<{ lobby: NetplayLobby }> {
    return this.#send("GET", netplayPaths.lobbyStatus(inviteCode));
  }

  publicLobbies(): Promise<{ lobbies: NetplayPublicLobbySummary[] }> {
    return this.#send("GET", netplayPaths.publicLobbies);
  }

  roomStatus(inviteCode: string): Promise<{ room: NetplayRoom }> {
    return this.#send("GET", netplayPaths.roomStatus(inviteCode));
  }

  async #send<Reply>(
    method: NetplayRestRequest["method"],
    pathAndQuery: string,
    content?: object,
  ): Promise<Reply> {
    // Serialized once, because the signature covers this very string. Without content it stays
    // undefined, which is signed as null and leaves `body` out of the request altogether.
    const body = content && JSON.stringify(content);
    const headers = await this.authHeaders.headersFor(method, pathAndQuery, body ?? null);
    const request = { ...(body !== undefined && { body }), headers, method, pathAndQuery };
    const reply = await this.transport.execute(request);
    // The transport hands back every status, so failure is decided here: 200 to 299 pass, while
    // 199 and 300 throw.
    if (reply.statusCode < 200 || reply.statusCode > 299) {
      throw new NetplayRestError(reply.statusCode, reply.body);
    }
    // `Reply` is the caller's word, not checked at run time. An empty or malformed body throws a
    // SyntaxError, even with a 2xx status.
    return JSON.parse(reply.body);
  }
}
