/*
 * Plays the OAuth side of Dropbox for a single account. `#authorize` sends the browser back with a
 * code, `#giveToken` changes that code or a refresh token into an access token, and the grant that
 * results is kept in a record. `requireAccess` looks tokens up in that record, for the routes here
 * and for other services that need a signed-in caller. Expiry follows the context's clock, so
 * moving the clock ages the tokens.
 */
import { createHash, randomBytes } from "node:crypto";
import * as v from "valibot";
import type { ServiceContext } from "../frame/context.ts";
import { type ReceivedRequest, Refusal } from "../frame/received-request.ts";
import { type LocalService, Reply } from "../frame/service.ts";

/**
 * Four hours, 14,400 seconds.
 */
const tokenLifetimeSeconds = 4 * 3600;
const account = { account_id: "dbid:local", name: { display_name: "Local Player" } };

/**
 * The challenge is a SHA-256 hash in base64url: 32 bytes make 43 characters without padding.
 */
const consent = v.object({
  client_id: v.pipe(v.string(), v.nonEmpty()),
  code_challenge: v.pipe(v.string(), v.length(43)),
  code_challenge_method: v.literal("S256"),
  redirect_uri: v.pipe(v.string(), v.url()),
  response_type: v.literal("code"),
  state: v.string(),
  token_access_type: v.literal("offline"),
});

interface Grant {
  /**
   * From each access token to the time it expires, in milliseconds of the context's clock.
   */
  accessTokens: Record<string, number>;
  clientId: string;
  refreshToken: string;
}

/** One account for everybody, who always agree. */
export class DropboxAccounts implements LocalService {
  /** When set, the user says no, and this is the reason that the browser brings back. */
  refusal: string | undefined;
  /**
   * Codes waiting to be redeemed live in memory only, while grants are kept in the record.
   */
  readonly #codes = new Map<string, v.InferOutput<typeof consent>>();
  readonly #grants;

  readonly routes = {
    "GET /oauth2/authorize": (request: ReceivedRequest) => this.#authorize(request),
    "POST /oauth2/token": (request: ReceivedRequest) => this.#giveToken(request),
    "POST /2/users/get_current_account": (request: ReceivedRequest) => {
      // Called only because it throws for a token that doesn't count.
      this.requireAccess(request);
      return account;
    },
    "POST /2/auth/token/revoke": (request: ReceivedRequest) => {
      const revoked = this.requireAccess(request);
      // Removes the whole grant, so its refresh token and its other access tokens end along with
      // the one that was sent.
      this.#grants.value = this.#grants.value.filter(
        ({ refreshToken }) => refreshToken !== revoked.refreshToken,
      );
      return null;
    },
  };

  constructor(private readonly context: ServiceContext) {
    this.#grants = context.createRecord<Grant[]>("dropbox-grants", []);
  }

  /** All that opens the account now. */
  get tokens(): string[] {
    return this.#grants.value.flatMap(({ accessTokens, refreshToken }) => [
      refreshToken,
      ...Object.keys(accessTokens),
    ]);
  }

  requireAccess({ headers }: ReceivedRequest): Grant {
    const accessToken = headers.authorization?.replace(/^Bearer /, "") ?? "";
    // A missing header or an unknown token counts as expiring at 0, long past, and so gets the
    // same refusal as an expired one.
    const grant = this.#grants.value.find(
      ({ accessTokens }) => (accessTokens[accessToken] ?? 0) > this.context.clock.now(),
    );
    if (!grant) throw createDropboxRefusal(401, "expired_access_token");
    return grant;
  }

  #authorize({ query }: ReceivedRequest): Reply {
    const asked = v.parse(consent, Object.fromEntries(query));
    const code = randomBytes(16).toString("hex");
    this.#codes.set(code, asked);
    // Parameters that the redirect address already has are kept; the answer is added to them.
    const address = new URL(asked.redirect_uri);
    if (this.refusal) address.searchParams.set("error", this.refusal);
    else address.searchParams.set("code", code);
    // Sent back unchanged on consent and on refusal, so that the program can match the answer to
    // its question.
    address.searchParams.set("state", asked.state);
    return new Reply(Buffer.alloc(0), { location: address.href }, 302);
  }

  #giveToken({ body }: ReceivedRequest): object {
    const fields = new URLSearchParams(body.toString());
    // A refresh finds a grant that is already stored; a code makes a new one, which isn't stored
    // until the end of this method.
    const grant =
      fields.get("grant_type") === "refresh_token"
        ? this.#grants.value.find(
            ({ refreshToken }) => refreshToken === fields.get("refresh_token"),
          )
        : this.#redeemCode(fields);
    // Also refuses when no grant was found, even if `client_id` is missing too, because undefined
    // is not null. After this line the grant is sure to exist.
    if (grant?.clientId !== fields.get("client_id"))
      throw createDropboxRefusal(400, "invalid_grant");
    const accessToken = randomBytes(32).toString("hex");
    const expiresAt = this.context.clock.now() + tokenLifetimeSeconds * 1000;
    // Earlier access tokens stay in the grant and work until their own time is up.
    const renewed = {
      ...grant,
      accessTokens: { ...grant.accessTokens, [accessToken]: expiresAt },
    };
    // The refresh token identifies a grant, so a renewed one takes the place of its older self
    // instead of standing beside it.
    const others = this.#grants.value.filter((each) => each.refreshToken !== grant.refreshToken);
    this.#grants.value = [...others, renewed];
    return {
      access_token: accessToken,
      account_id: account.account_id,
      expires_in: tokenLifetimeSeconds,
      ...(fields.has("code") && { refresh_token: grant.refreshToken }),
      token_type: "bearer",
    };
  }

  /** A code counts once, and only for who proves to have asked for it. */
  #redeemCode(fields: URLSearchParams): Grant | undefined {
    const code = fields.get("code") ?? "";
    const asked = this.#codes.get(code);
    // Deleted before the checks, so a failed attempt uses the code up as well.
    this.#codes.delete(code);
    const challenge = createHash("sha256")
      .update(fields.get("code_verifier") ?? "")
      .digest("base64url");
    // An unknown code has no challenge to compare, so it fails here too.
    const isProved =
      asked?.code_challenge === challenge && asked.redirect_uri === fields.get("redirect_uri");
    if (!isProved) return undefined;
    return {
      accessTokens: {},
      clientId: asked.client_id,
      refreshToken: randomBytes(32).toString("hex"),
    };
  }
}

/**
 * The tag stands in the error and in its summary: "path" gives the summary "path/...", and
 * `details` adds members beside the tag.
 */
export function createDropboxRefusal(status: number, tag: string, details: object = {}): Refusal {
  const body = { error: { ".tag": tag, ...details }, error_summary: `${tag}/...` };
  return new Refusal(status, tag, body);
}
