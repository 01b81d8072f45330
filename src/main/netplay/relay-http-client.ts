/*
 * Sends signed requests to the relay and turns its refusals into readable errors. For each call an
 * SDK client is built from a transport, which knows the relay's address, and a provider, which
 * supplies the signed headers. The transport hands back every status as it came, and the SDK's
 * `NetplayRestError` is then reworded here. Calls share only the signer, so a session dropped
 * after one answer is gone for later ones too.
 */
import {
  type NetplayAuthHeadersProvider,
  NetplayRestClient,
  NetplayRestError,
  type NetplayRestRequest,
  type NetplayRestTransport,
} from "@retrovane/netplay-sdk";
import { endedSessionStatuses, sendSignedRequest } from "../backend/service-request.ts";
import type { DesktopRequestSigner, SignedHeaders } from "../security/request-signer.ts";

const longestSummary = 240;

/** Signs what goes to the relay as this installation, the opening of sockets too. */
export class DesktopNetplayAuthHeadersProvider implements NetplayAuthHeadersProvider {
  constructor(private readonly signer: DesktopRequestSigner) {}

  async headersFor(
    method: string,
    pathAndQuery: string,
    body: string | null,
  ): Promise<SignedHeaders> {
    // The signature covers the body's UTF-8 bytes, and zero bytes when there is no body. Method,
    // path and body must therefore be sent just as they are given here.
    return this.signer.createHeaders(method, pathAndQuery, Buffer.from(body ?? ""));
  }
}

class DesktopNetplayFetchTransport implements NetplayRestTransport {
  constructor(
    private readonly baseUrl: string,
    private readonly signer: DesktopRequestSigner,
  ) {}

  async execute(request: NetplayRestRequest) {
    const { body, headers, method, pathAndQuery } = request;
    // A path with a leading slash starts at the root of the host, so a path within the base URL
    // would be dropped.
    const url = new URL(pathAndQuery, this.baseUrl);
    const answer = await sendSignedRequest({ method, url }, headers, body);
    // Only the cached session is dropped; the request isn't repeated, and the answer still goes
    // back to the SDK. A 409 belongs to these statuses, a 404 doesn't.
    if (endedSessionStatuses.includes(answer.status)) {
      this.signer.clearCachedSession?.(answer.status, headers, answer.headers.get("date"));
    }
    return { body: answer.bytes.toString("utf8"), statusCode: answer.status };
  }
}

/** Asks the relay for rooms and lobbies. A refusal becomes a sentence for the user. */
export class DesktopNetplayHttpClient {
  constructor(private readonly signer: DesktopRequestSigner) {}

  createRoom(relayBaseUrl: string, ...request: Parameters<NetplayRestClient["createRoom"]>) {
    return this.ask(relayBaseUrl, (client) => client.createRoom(...request));
  }

  getRoomStatus(relayBaseUrl: string, inviteCode: string) {
    return this.ask(relayBaseUrl, (client) => client.roomStatus(inviteCode));
  }

  createLobby(relayBaseUrl: string, ...request: Parameters<NetplayRestClient["createLobby"]>) {
    return this.ask(relayBaseUrl, (client) => client.createLobby(...request));
  }

  joinLobby(relayBaseUrl: string, ...request: Parameters<NetplayRestClient["joinLobby"]>) {
    return this.ask(relayBaseUrl, (client) => client.joinLobby(...request));
  }

  getLobbyStatus(relayBaseUrl: string, inviteCode: string) {
    return this.ask(relayBaseUrl, (client) => client.lobbyStatus(inviteCode));
  }

  getPublicLobbies(relayBaseUrl: string) {
    return this.ask(relayBaseUrl, (client) => client.publicLobbies());
  }

  /**
   * The address comes with each call, so the client is built anew each time.
   */
  private async ask<Answer>(
    relayBaseUrl: string,
    request: (client: NetplayRestClient) => Promise<Answer>,
  ): Promise<Answer> {
    const client = new NetplayRestClient(
      new DesktopNetplayFetchTransport(relayBaseUrl, this.signer),
      new DesktopNetplayAuthHeadersProvider(this.signer),
    );
    try {
      return await request(client);
    } catch (error) {
      // Only the relay's own refusals are reworded. Other failures, such as a broken connection,
      // keep their type and message.
      if (!(error instanceof NetplayRestError)) throw error;
      const summary = summarizeResponseBody(error.responseBody);
      throw new Error(`Netplay relay returned HTTP ${error.statusCode}: ${summary}`);
    }
  }
}

/**
 * Prefers `message`, then `error`, each only if it is a string, and otherwise falls back on the
 * trimmed body.
 */
export function summarizeResponseBody(body: string): string {
  const text = body.trim();
  if (text === "") return "empty response";
  const { error, message } = parseMembers(text);
  if (typeof message === "string") return message;
  if (typeof error === "string") return error;
  // The three dots count towards the limit: of 241 characters 237 are kept, which makes 240 again.
  return text.length > longestSummary ? `${text.slice(0, longestSummary - 3)}...` : text;
}

function parseMembers(text: string): { error?: unknown; message?: unknown } {
  try {
    // `Object` turns a parsed `null` into an empty object, which can be destructured where `null`
    // would throw. The body "null" thus has no members and is shown as it stands.
    return Object(JSON.parse(text));
  } catch {
    return {};
  }
}
