/*
 * Registers installations, issues their tokens and identifies the sender of a request for the
 * other services. Registering ties an id to a public key. After that a request needs both the
 * current token and a signature by that key, which SignatureCheck tests. Each registration or
 * refresh replaces both tokens, so the earlier pair ends at once. Expiry follows the context's
 * clock, so moving that clock can make tokens expire.
 */
import { createHash, createPublicKey, type KeyObject, randomBytes } from "node:crypto";
import * as v from "valibot";
import type { ServiceContext } from "../frame/context.ts";
import { type ReceivedRequest, Refusal } from "../frame/received-request.ts";
import type { LocalService } from "../frame/service.ts";
import { readHeader, SignatureCheck } from "./request-signature.ts";

/**
 * One hour: an access token issued at 12:00 is refused from exactly 13:00 on.
 */
const tokenLifetimeMs = 3_600_000;

interface Installation {
  accessToken: string;
  expiresAt: string;
  publicKeyPem: string;
  refreshToken: string;
}

const text = v.pipe(v.string(), v.nonEmpty());
const registration = v.strictObject({
  appVersion: text,
  arch: v.picklist(["x64", "arm64"]),
  installationId: v.pipe(v.string(), v.uuid()),
  platform: v.picklist(["linux", "macos", "windows"]),
  publicKeyFingerprint: v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/)),
  publicKeyPem: text,
  releaseChannel: v.picklist(["dev", "beta", "stable"]),
});

/** Knows every installation with its key, and tells who sends a request. */
export class Installations implements LocalService {
  readonly #record;
  readonly #signatures;

  readonly routes = {
    "POST /v1/installations/register": (request: ReceivedRequest) => this.#register(request),
    "POST /v1/installations/refresh": (request: ReceivedRequest) => this.#refresh(request),
  };

  constructor(private readonly context: ServiceContext) {
    this.#record = context.createRecord<Record<string, Installation>>("installations", {});
    this.#signatures = new SignatureCheck(context.clock);
  }

  /** The id of the installation that sent the request; refuses one that isn't signed as it should. */
  identify(request: ReceivedRequest): string {
    // Token and signature are checked before the expiry, so a request refused as expired has
    // already used up its nonce and must be signed anew.
    const { id, installation } = this.#find(request, "accessToken");
    if (Date.parse(installation.expiresAt) <= this.context.clock.now()) {
      throw new Refusal(401, "The access token has expired.");
    }
    return id;
  }

  /** As after a theft: every installation must refresh. */
  revokeAccessTokens(): void {
    this.#changeTokens({ accessToken: "" });
  }

  /** Every installation must register again. */
  revokeAllTokens(): void {
    this.#changeTokens({ accessToken: "", refreshToken: "" });
  }

  #changeTokens(tokens: Partial<Installation>): void {
    const installations = Object.entries(this.#record.value);
    // Builds a new object and assigns it whole. With a StoredRecord behind it, only an assignment
    // to value reaches the file; a change inside the object would not.
    this.#record.value = Object.fromEntries(
      installations.map(([id, installation]) => [id, { ...installation, ...tokens }]),
    );
  }

  #register(request: ReceivedRequest) {
    const { installationId, publicKeyFingerprint, publicKeyPem } = request.read(registration);
    // A missing header is refused with 401 by readHeader, a differing one with 400 here.
    if (readHeader(request, "x-install-id") !== installationId) {
      throw new Refusal(400, "Header and body name different installations.");
    }
    const key = readPublicKey(publicKeyPem);
    // The fingerprint is taken over the key's DER bytes and not over the PEM text, so line breaks
    // in the text don't affect it.
    const bytes = key.export({ format: "der", type: "spki" });
    if (createHash("sha256").update(bytes).digest("hex") !== publicKeyFingerprint) {
      throw new Refusal(400, "The fingerprint belongs to another key.");
    }
    // An id keeps its first key. Registering again with the same key is allowed and simply brings
    // new tokens.
    const known = this.#record.value[installationId];
    if (known && known.publicKeyPem !== publicKeyPem) {
      throw new Refusal(409, "This installation is registered with another key.");
    }
    return this.#issueTokens(installationId, publicKeyPem);
  }

  #refresh(request: ReceivedRequest) {
    if (request.body.length > 0) throw new Refusal(400, "A refresh has no body.");
    // The expiry isn't looked at here, since it belongs to the access token, and a refresh is how
    // an expired one gets replaced.
    const { id, installation } = this.#find(request, "refreshToken");
    return this.#issueTokens(id, installation.publicKeyPem);
  }

  #find(request: ReceivedRequest, tokenName: "accessToken" | "refreshToken") {
    const id = readHeader(request, "x-install-id");
    const installation = this.#record.value[id];
    const token = /^Bearer (.+)$/.exec(readHeader(request, "authorization"))?.[1];
    // An unknown id, a missing token and a wrong token get the same answer. The signature comes
    // last, so that none of these uses up a nonce.
    if (!installation || !token || installation[tokenName] !== token) {
      throw new Refusal(401, "The token isn't valid.");
    }
    this.#signatures.require(request, createPublicKey(installation.publicKeyPem));
    return { id, installation };
  }

  #issueTokens(id: string, publicKeyPem: string) {
    const tokens = {
      accessToken: randomBytes(24).toString("base64url"),
      expiresAt: new Date(this.context.clock.now() + tokenLifetimeMs).toISOString(),
      refreshToken: randomBytes(24).toString("base64url"),
    };
    this.#record.value = { ...this.#record.value, [id]: { ...tokens, publicKeyPem } };
    return tokens;
  }
}

function readPublicKey(pem: string): KeyObject {
  try {
    const key = createPublicKey(pem);
    // A key of another kind or curve falls through to the same refusal as text that can't be
    // parsed, which is why the catch is empty and the throw stands after it.
    if (key.asymmetricKeyDetails?.namedCurve === "prime256v1") return key;
  } catch {}
  throw new Refusal(400, "The public key is no P-256 key.");
}
