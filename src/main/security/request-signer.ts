import { createHash, type KeyLike, randomBytes, sign } from "node:crypto";

export type SignedHeaders = Record<string, string>;

/** Proves who sends a request. The very bytes that are sent must be signed. */
export interface DesktopRequestSigner {
  /** Anew for each attempt; `pathAndQuery` as the request's URL has them. */
  createHeaders(
    method: string,
    pathAndQuery: string,
    bodyBytes: Uint8Array,
  ): SignedHeaders | Promise<SignedHeaders>;
  /**
   * A request with these headers was refused: the next ones may need another session. `date` is the
   * header of that name in the refusal.
   */
  clearCachedSession?(status: number, headers: SignedHeaders, date?: string | null): void;
}

export interface ProtectedClientRequestSignature {
  canonicalPayload: string;
  nonce: string;
  signature: string;
  timestamp: string;
}

export function createProtectedClientRequestSignature(
  method: string,
  pathAndQuery: string,
  bodyBytes: Uint8Array,
  privateKey: KeyLike,
  now = Date.now(),
): ProtectedClientRequestSignature {
  const nonce = randomBytes(16).toString("hex");
  const timestamp = String(now);
  const bodyHash = createHash("sha256").update(bodyBytes).digest("hex");
  const canonicalPayload = [method.toUpperCase(), pathAndQuery, bodyHash, timestamp, nonce].join(
    "\n",
  );
  const signature = sign("sha256", Buffer.from(canonicalPayload), privateKey).toString("base64");
  return { canonicalPayload, nonce, signature, timestamp };
}

export function createSignatureHeaders({
  nonce,
  signature,
  timestamp,
}: ProtectedClientRequestSignature): SignedHeaders {
  return { "X-Req-Nonce": nonce, "X-Req-Sig": signature, "X-Req-Ts": timestamp };
}
