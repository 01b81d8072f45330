/*
 * Connects the user's Dropbox account by OAuth with PKCE and afterwards supplies access tokens for
 * it. connect gets a code through the browser, exchanges it for tokens, looks up the account and
 * writes both to the account file. getAccessToken reads that file on each call and renews a token
 * that is close to its end. No tokens are held in this object, so the account file alone decides
 * whether there is a connection.
 */
import { createHash, randomBytes } from "node:crypto";
import * as v from "valibot";
import { type AuthorizationCode, requestAuthorizationCode } from "./authorization-code.ts";
import type {
  DesktopDropboxCloudBackupAccountFile,
  DropboxTokenSnapshot,
} from "./dropbox-account-file.ts";
import type { DesktopDropboxCloudBackupConfiguration } from "./dropbox-configuration.ts";
import {
  answeredNumber,
  answeredText,
  createDropboxResponseError,
  dropboxRetryCount,
  fetchDropbox,
  readDropboxAnswer,
} from "./fetch-dropbox.ts";

/**
 * A token with a minute or less left counts as expired, so that it doesn't run out on the way to
 * the server.
 */
const tokenRefreshSkewMilliseconds = 60_000;

const tokenAnswer = v.object({
  access_token: answeredText,
  account_id: answeredText,
  expires_in: answeredNumber,
  refresh_token: answeredText,
});
/**
 * An answer without a usable name still passes, with null as the name.
 */
const accountAnswer = v.object({
  account_id: answeredText,
  name: v.fallback(v.object({ display_name: answeredText }), { display_name: null }),
});

/** Who the user is to Dropbox, from the first consent until it is taken back. */
export class DropboxAccess {
  constructor(
    private readonly configuration: DesktopDropboxCloudBackupConfiguration,
    private readonly accountFile: DesktopDropboxCloudBackupAccountFile,
  ) {}

  async connect(): Promise<void> {
    if (!this.configuration.appKey) throw new Error("Dropbox app key is not configured.");
    // Checked before the browser opens, so that the user doesn't consent to something that can't
    // be stored.
    await this.accountFile.requireSecretStorage();
    // The verifier stays here until the exchange, and the browser carries only its hash. The
    // server compares the two, so a code is of no use without the verifier.
    const verifier = createPkceVerifier();
    const state = randomBytes(32).toString("base64url");
    const authorization = await requestAuthorizationCode(
      this.configuration.redirectUri,
      state,
      (redirectUri) =>
        this.createAuthorizeAddress(createPkceChallenge(verifier), redirectUri, state),
    );
    const token = await this.exchangeAuthorizationCode(authorization, verifier);
    const account = await this.fetchAccount(token.accessToken);
    // Written last, so a failure in any step before it leaves the account file as it was.
    await this.accountFile.writeTokenSnapshot({
      accessToken: token.accessToken,
      accessTokenExpiresAt: createExpiresAt(token.expires_in),
      accountDisplayName: account.name.display_name,
      accountId: account.account_id ?? token.account_id,
      connectedAt: new Date().toISOString(),
      refreshToken: token.refresh_token,
    });
  }

  async disconnect(): Promise<void> {
    // An account file that can't be read counts as having no tokens, so it can still be cleared
    // below.
    const tokens = await this.accountFile.readTokenSnapshot().catch(() => undefined);
    // A failed revocation, for instance without a network, must not keep the user from
    // disconnecting here.
    if (tokens) await this.revokeAccessToken(tokens.accessToken).catch(() => {});
    await this.accountFile.clear();
  }

  /** Renewed when it is about to expire. */
  async getAccessToken(): Promise<string> {
    const tokens = await this.accountFile.readTokenSnapshot();
    if (!tokens) throw new Error("Dropbox is not connected.");
    const { accessToken, accessTokenExpiresAt } = tokens;
    // Without a known expiry the token is used as it is. A date that can't be parsed gives NaN,
    // the comparison is false and the token is renewed.
    const isFresh =
      accessTokenExpiresAt === null ||
      Date.parse(accessTokenExpiresAt) - tokenRefreshSkewMilliseconds > Date.now();
    return isFresh ? accessToken : this.refreshAccessToken(tokens);
  }

  private createAuthorizeAddress(challenge: string, redirectUri: string, state: string): string {
    const { appKey = "", scopes, webUrl } = this.configuration;
    const parameters = new URLSearchParams({
      client_id: appKey,
      code_challenge: challenge,
      code_challenge_method: "S256",
      redirect_uri: redirectUri,
      response_type: "code",
      scope: scopes.join(" "),
      state,
      token_access_type: "offline",
    });
    return `${webUrl}/oauth2/authorize?${parameters}`;
  }

  private async exchangeAuthorizationCode(
    { code, redirectUri }: AuthorizationCode,
    verifier: string,
  ) {
    const operation = "Dropbox token exchange";
    // No retries here, unlike in the renewal: an authorization code is good for one use, so a
    // repeat could be refused although the first request had worked.
    const answer = await this.requestToken(operation, 0, {
      client_id: this.configuration.appKey ?? "",
      code,
      code_verifier: verifier,
      grant_type: "authorization_code",
      redirect_uri: redirectUri,
    });
    // Taking the access token out and checking it gives the result a token that is surely text,
    // while the other fields may still be null.
    const { access_token: accessToken, ...token } = answer;
    if (!accessToken) throw new Error("Dropbox token response did not include an access token.");
    return { ...token, accessToken };
  }

  private async refreshAccessToken(tokens: DropboxTokenSnapshot): Promise<string> {
    const { refreshToken } = tokens;
    // Nothing can be renewed without a refresh token, so the old access token is used until
    // Dropbox refuses it.
    if (!refreshToken) return tokens.accessToken;
    const answer = await this.requestToken("Dropbox token refresh", dropboxRetryCount, {
      client_id: this.configuration.appKey ?? "",
      grant_type: "refresh_token",
      refresh_token: refreshToken,
    });
    const { access_token: accessToken, expires_in: expiresIn } = answer;
    if (!accessToken) throw new Error("Dropbox token refresh did not include an access token.");
    const accessTokenExpiresAt = createExpiresAt(expiresIn);
    // Calls renewTokens and not writeTokenSnapshot as connect does, because a disconnect may have
    // cleared the account while the request was under way, and the renewal must not bring it back.
    await this.accountFile.renewTokens({ ...tokens, accessToken, accessTokenExpiresAt });
    return accessToken;
  }

  private async requestToken(operation: string, retries: number, fields: Record<string, string>) {
    const response = await fetchDropbox(
      `${this.configuration.apiUrl}/oauth2/token`,
      {
        body: new URLSearchParams(fields).toString(),
        headers: { "content-type": "application/x-www-form-urlencoded" },
      },
      { operation, retries },
    );
    if (!response.ok) throw await createDropboxResponseError(operation, response);
    return readDropboxAnswer(response, tokenAnswer);
  }

  /** Without a name when Dropbox doesn't say. */
  private async fetchAccount(accessToken: string): Promise<v.InferOutput<typeof accountAnswer>> {
    const response = await this.send("/2/users/get_current_account", accessToken, {
      operation: "Dropbox account fetch",
      retries: dropboxRetryCount,
    });
    // A refusal is read as an empty answer, so connect still succeeds; it then takes the account
    // id from the token answer.
    return response.ok ? readDropboxAnswer(response, accountAnswer) : v.parse(accountAnswer, {});
  }

  private async revokeAccessToken(accessToken: string): Promise<void> {
    await this.send("/2/auth/token/revoke", accessToken, { operation: "Dropbox token revoke" });
  }

  private send(
    pathname: string,
    accessToken: string,
    options: { operation: string; retries?: number },
  ): Promise<Response> {
    const headers = {
      authorization: `Bearer ${accessToken}`,
      "content-type": "application/json",
    };
    // These endpoints take no arguments, which Dropbox expects as the JSON value null.
    return fetchDropbox(
      `${this.configuration.apiUrl}${pathname}`,
      { body: "null", headers },
      options,
    );
  }
}

function createPkceVerifier(): string {
  // 64 bytes give 86 characters, within the 43 to 128 that PKCE allows.
  return randomBytes(64).toString("base64url");
}

function createPkceChallenge(verifier: string): string {
  return createHash("sha256").update(verifier).digest("base64url");
}

/**
 * 14400 seconds counted from 12:00 give 16:00, so getAccessToken renews from 15:59 on. Null stays
 * null and means that the expiry is unknown.
 */
function createExpiresAt(expiresInSeconds: number | null): string | null {
  return expiresInSeconds === null
    ? null
    : new Date(Date.now() + expiresInSeconds * 1000).toISOString();
}
