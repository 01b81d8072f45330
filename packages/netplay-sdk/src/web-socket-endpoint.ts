/*
 * Turns the query for each kind of socket into a path and signs it, so that a caller gets the path
 * and the headers that belong to it. Nothing is opened here.
 */
import {
  type NetplayInputJoinQuery,
  type NetplayJoinQuery,
  type NetplayLobbyJoinQuery,
  netplayPaths,
} from "./paths.ts";
import type { NetplayAuthHeadersProvider } from "./rest-client.ts";

/**
 * Callers say `reconnectTicket` where the path's query says `reconnect`; the join methods
 * translate, and send null when there is no ticket.
 */
type WithTicket<Query extends { reconnect?: unknown }> = Omit<Query, "reconnect"> & {
  reconnectTicket?: Query["reconnect"];
};

export interface NetplaySignedSocketRequest {
  headers: Record<string, string>;
  /** Relative to the relay's address. */
  pathAndQuery: string;
}

/** Prepares what opens a socket of the relay. */
export class NetplayWebSocketEndpoint {
  constructor(private readonly authHeaders: NetplayAuthHeadersProvider) {}

  joinRequest({
    reconnectTicket = null,
    ...query
  }: Omit<WithTicket<NetplayJoinQuery>, "supportsRomFileRelay">) {
    return this.#sign(netplayPaths.websocketJoin({ ...query, reconnect: reconnectTicket }));
  }

  inputJoinRequest(query: NetplayInputJoinQuery) {
    return this.#sign(netplayPaths.websocketInputJoin(query));
  }

  lobbyJoinRequest({ reconnectTicket = null, ...query }: WithTicket<NetplayLobbyJoinQuery>) {
    return this.#sign(netplayPaths.websocketLobbyJoin({ ...query, reconnect: reconnectTicket }));
  }

  publicLobbiesRequest() {
    return this.#sign(netplayPaths.publicLobbiesWebSocket);
  }

  /**
   * The headers are made for exactly this path and query, with GET and no body. Whoever opens the
   * socket must use the string unchanged.
   */
  async #sign(pathAndQuery: string): Promise<NetplaySignedSocketRequest> {
    return { headers: await this.authHeaders.headersFor("GET", pathAndQuery, null), pathAndQuery };
  }
}
