/*
 * Talks to a file relay through a fetch function that the caller provides. The public methods
 * choose method, path and token, and #send joins them to the base address and makes one attempt. A
 * status that isn't ok becomes an error there, so the methods go on to read only replies that
 * succeeded.
 */
import type { FileRelayTransferStatus } from "./transfer.ts";

interface FetchedReply {
  arrayBuffer(): Promise<ArrayBuffer>;
  json(): Promise<unknown>;
  ok: boolean;
  status: number;
}

/** The part of `fetch` that the client calls. */
export type FileRelayFetch = (
  url: string,
  request: {
    body?: string | Uint8Array<ArrayBuffer>;
    headers: Record<string, string>;
    method: string;
  },
) => Promise<FetchedReply>;

/**
 * Methods split the token off, since it goes into a header and the rest into the path.
 */
interface ChunkAddress {
  chunkIndex: number;
  token: string;
  transferId: string;
}

export class FileRelayHttpClient {
  readonly #baseUrl: string;
  readonly #fetch: FileRelayFetch;

  constructor({ baseUrl, fetchImpl }: { baseUrl: string; fetchImpl: FileRelayFetch }) {
    this.#baseUrl = baseUrl.replace(/\/+$/, "");
    this.#fetch = fetchImpl;
  }

  async health(): Promise<unknown> {
    return (await this.#send("GET", "/health")).json();
  }

  async ready(): Promise<unknown> {
    return (await this.#send("GET", "/ready")).json();
  }

  async createTransfer(request: unknown, serviceToken: string): Promise<unknown> {
    const headers = { "content-type": "application/json" };
    const body = JSON.stringify(request);
    return (await this.#send("POST", "/v1/transfers", serviceToken, body, headers)).json();
  }

  async cancelTransfer(transferId: string, serviceToken: string): Promise<void> {
    // Success is the status alone, and the body stays unread.
    await this.#send("DELETE", transferPath(transferId), serviceToken);
  }

  async getTransferStatus(transferId: string, token: string): Promise<FileRelayTransferStatus> {
    const reply = await this.#send("GET", `${transferPath(transferId)}/status`, token);
    return (await reply.json()) as FileRelayTransferStatus;
  }

  async uploadChunk({
    bytes,
    token,
    ...address
  }: ChunkAddress & { bytes: Uint8Array<ArrayBuffer> }): Promise<void> {
    // The answer is read though nobody uses it: one that isn't JSON makes the upload fail, even
    // with an ok status.
    await (await this.#send("PUT", chunkPath(address), token, bytes)).json();
  }

  async downloadChunk({ token, ...address }: ChunkAddress): Promise<Uint8Array<ArrayBuffer>> {
    return new Uint8Array(await (await this.#send("GET", chunkPath(address), token)).arrayBuffer());
  }

  async #send(
    method: string,
    path: string,
    token?: string,
    body?: string | Uint8Array<ArrayBuffer>,
    headers: Record<string, string> = {},
  ): Promise<FetchedReply> {
    // Without a token or a body, the fields are left out instead of being undefined. The caller's
    // headers come last and would replace an authorization of the same name.
    const reply = await this.#fetch(this.#baseUrl + path, {
      ...(body !== undefined && { body }),
      headers: { ...(token !== undefined && { authorization: `Bearer ${token}` }), ...headers },
      method,
    });
    if (!reply.ok) throw new Error(`File relay request failed: ${reply.status}`);
    return reply;
  }
}

function transferPath(transferId: string): string {
  // Encoding keeps an ID with a slash in one part of the path: "a/b" becomes "a%2Fb".
  return `/v1/transfers/${encodeURIComponent(transferId)}`;
}

function chunkPath({ chunkIndex, transferId }: Omit<ChunkAddress, "token">): string {
  return `${transferPath(transferId)}/chunks/${chunkIndex}`;
}
