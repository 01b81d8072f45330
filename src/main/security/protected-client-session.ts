/*
 * Gets, stores and renews the tokens that requests to the protected API carry. A caller of
 * getSession is served from memory, or else joins the one attempt under way, which tries the
 * session file, then a refresh, then a new registration. New tokens go through requestSession,
 * which checks the answer and writes it to the file before anybody gets it. When a request is
 * refused, clearCachedSession drops the session from memory, and the next attempt decides whether
 * the stored token may still be used. Expiry is judged by the services' clock, pauses by
 * performance.now, which changes to the system time don't touch.
 */
import * as v from "valibot";
import type { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import { type ServiceRequest, sendServiceRequest } from "../backend/service-request.ts";
import { readClientFacts } from "./client-facts.ts";
import {
  createDesktopPublicKeyFingerprint,
  type DesktopIdentityRecord,
  type DesktopInstallationIdentityService,
} from "./installation-identity.ts";
import {
  createProtectedClientRequestSignature,
  createSignatureHeaders,
  type DesktopRequestSigner,
} from "./request-signer.ts";
import { SecretRecordFile } from "./secret-record-file.ts";
import type { SecretStorage } from "./secret-storage.ts";
import type { ServiceClock } from "./service-clock.ts";

/**
 * A token needs more than this left to be used: with 60,001 ms to go it is kept, with 60,000 ms it
 * is refreshed.
 */
const refreshSkewMs = 60_000;
const rateLimitPauseMs = 60_000;
const shortestTimeBetweenReplacementsMs = 60_000;
/** The refresh token counts no longer: the installation registers again. */
const refusedRefreshStatuses = [400, 401, 403, 404, 410];

/**
 * Every one of these must be a text that isn't empty, or the file reads as holding no record and
 * the installation registers again.
 */
const memberNames = [
  "accessToken",
  "baseUrl",
  "expiresAt",
  "installationId",
  "issuedAt",
  "refreshToken",
] as const;

export type DesktopProtectedClientSessionRecord = Record<(typeof memberNames)[number], string>;

/**
 * Only the two tokens are handed over as secrets; the other members are stored as they are.
 */
export class DesktopProtectedClientSessionFile extends SecretRecordFile<
  keyof DesktopProtectedClientSessionRecord
> {
  constructor(secretStorage: SecretStorage) {
    const fileName = "retrovane-desktop-protected-client-session.json";
    super(fileName, memberNames, ["accessToken", "refreshToken"], secretStorage);
  }
}

const text = v.pipe(v.string(), v.nonEmpty());
/** Sent in a header, which holds no other characters. */
const token = v.pipe(v.string(), v.regex(/^[!-~]+$/));
/**
 * Used for answers and for the stored record alike. The record's further members don't matter, as
 * v.object lets unknown ones pass.
 */
const sessionResponse = v.object({ accessToken: token, expiresAt: text, refreshToken: token });

type SessionOperation = "installation registration" | "token refresh";

/**
 * Also thrown for an answer that succeeded but holds no usable tokens, so the status may be 200.
 */
export class DesktopProtectedClientSessionHttpError extends Error {
  override readonly name = "DesktopProtectedClientSessionHttpError";
  /** Private, so that a log of this error doesn't show it. */
  readonly #responseBody: unknown;

  constructor(
    readonly operation: SessionOperation,
    readonly status: number,
    responseBody: unknown,
  ) {
    super(
      status === 429
        ? `Protected client ${operation} is rate limited. Try again shortly.`
        : `Protected client ${operation} failed with HTTP ${status}.`,
    );
    this.#responseBody = removeTokens(responseBody);
  }

  get responseBody(): unknown {
    return this.#responseBody;
  }
}

/** This installation's session with the protected desktop API. */
export class DesktopProtectedClientSessionService {
  private session?: DesktopProtectedClientSessionRecord;
  /**
   * Shared by all who ask while it runs; they get the same session or the same error.
   */
  private attempt?: Promise<DesktopProtectedClientSessionRecord>;
  private block?: { error: DesktopProtectedClientSessionHttpError; untilMs: number };
  /**
   * Stays set until a new session has been written, so a refresh that fails doesn't make the
   * refused token count as good again.
   */
  private refusedAccessToken?: string;
  /**
   * Minus infinity makes the first replacement due at once, however recently the application
   * started.
   */
  private lastReplacementMs = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly configuration: DesktopServiceConfigurationSnapshotService,
    private readonly identity: DesktopInstallationIdentityService,
    private readonly file: DesktopProtectedClientSessionFile,
    private readonly clock: ServiceClock,
  ) {}

  async getSession(): Promise<DesktopProtectedClientSessionRecord> {
    if (this.session) return this.session;
    // Cleared after a failure too, or the next caller would get the old rejection instead of a new
    // attempt.
    this.attempt ??= this.startAttempt().finally(() => {
      this.attempt = undefined;
    });
    return this.attempt;
  }

  /** A request with this access token was refused with this status. */
  clearCachedSession(status: number, accessToken: string): void {
    // Only a 401 speaks against the token itself. Other statuses just make the next caller read
    // the file again.
    if (status === 401) this.refusedAccessToken = accessToken;
    // A late refusal of an older token must not throw away the session that has replaced it.
    if (this.session?.accessToken === accessToken) this.session = undefined;
  }

  private async startAttempt(): Promise<DesktopProtectedClientSessionRecord> {
    // During the pause callers get the stored 429 error at once, without a request.
    if (this.block && performance.now() < this.block.untilMs) throw this.block.error;
    this.block = undefined;
    try {
      this.session = await this.loadSession();
      return this.session;
    } catch (error) {
      if (error instanceof DesktopProtectedClientSessionHttpError && error.status === 429) {
        this.block = { error, untilMs: performance.now() + rateLimitPauseMs };
      }
      throw error;
    }
  }

  /**
   * Picks the cheapest way to a session. A stored one counts only if it belongs to this base URL
   * and this installation, since another service or identity wouldn't go with its tokens. Failures
   * of the configuration, the identity or the file end the attempt and don't lead to a
   * registration.
   */
  private async loadSession(): Promise<DesktopProtectedClientSessionRecord> {
    const { protectedClientBaseUrl: baseUrl } = await this.configuration.getSnapshot();
    if (!baseUrl) {
      throw new Error(
        "Protected client base URL is not configured. Set RETROVANE_PROTECTED_CLIENT_BASE_URL to enable install-signed desktop API requests.",
      );
    }
    const identity = await this.identity.getIdentityRecord();
    const stored = await this.file.read();
    const isOwn = stored?.baseUrl === baseUrl && stored.installationId === identity.installationId;
    if (!isOwn || !v.is(sessionResponse, stored)) {
      return this.registerInstallation(baseUrl, identity);
    }
    // Written as a negation because a date that can't be parsed gives NaN, for which the
    // comparison is false: such a token counts as expired.
    const isExpired = !(Date.parse(stored.expiresAt) - this.clock.now() > refreshSkewMs);
    if (!isExpired && !this.mustReplace(stored)) return stored;
    try {
      return await this.refreshSession(baseUrl, identity, stored.refreshToken);
    } catch (error) {
      // A failure such as 500 or 429 says nothing against the refresh token, so the stored record
      // stays for a later attempt.
      if (!isRecoverableDesktopSessionRefreshFailure(error)) throw error;
      return this.registerInstallation(baseUrl, identity);
    }
  }

  /** A token may end before its time. A service that refuses every token isn't asked for ever new ones. */
  private mustReplace({ accessToken }: DesktopProtectedClientSessionRecord): boolean {
    return (
      accessToken === this.refusedAccessToken &&
      performance.now() - this.lastReplacementMs >= shortestTimeBetweenReplacementsMs
    );
  }

  private refreshSession(
    baseUrl: string,
    identity: DesktopIdentityRecord,
    refreshToken: string,
  ): Promise<DesktopProtectedClientSessionRecord> {
    const url = new URL("/v1/installations/refresh", baseUrl);
    return this.requestSession("token refresh", { method: "POST", url }, baseUrl, identity, {
      // Carries the refresh token itself instead of asking getSession, which would return the
      // attempt that is waiting for this very request. The signature is made when the headers are,
      // so its nonce and time are new each time.
      createHeaders: (...request) => ({
        Authorization: `Bearer ${refreshToken}`,
        "X-Install-Id": identity.installationId,
        ...createSignatureHeaders(
          createProtectedClientRequestSignature(
            ...request,
            identity.privateKeyPem,
            this.clock.now(),
          ),
        ),
      }),
    });
  }

  /**
   * Sends the public key along with its fingerprint. There is no token yet, so only the
   * installation's id goes into the headers, without a signature.
   */
  private registerInstallation(
    baseUrl: string,
    identity: DesktopIdentityRecord,
  ): Promise<DesktopProtectedClientSessionRecord> {
    const { installationId, publicKeyPem } = identity;
    const { appVersion, arch, platform, releaseChannel } = readClientFacts();
    const body = {
      appVersion,
      arch,
      installationId,
      platform,
      publicKeyFingerprint: createDesktopPublicKeyFingerprint(publicKeyPem),
      publicKeyPem,
      releaseChannel,
    };
    const url = new URL("/v1/installations/register", baseUrl);
    const request: ServiceRequest = { body, method: "POST", url };
    return this.requestSession("installation registration", request, baseUrl, identity, {
      createHeaders: () => ({ "X-Install-Id": installationId }),
    });
  }

  private async requestSession(
    operation: SessionOperation,
    request: ServiceRequest,
    baseUrl: string,
    { installationId }: DesktopIdentityRecord,
    signer: DesktopRequestSigner,
  ): Promise<DesktopProtectedClientSessionRecord> {
    const { body, headers, isSuccess, status } = await sendServiceRequest(request, signer);
    // The refusal may be due to a clock that is off. Following its date lets the next signature
    // carry the services' time.
    if (!isSuccess) this.clock.follow(headers.get("date"));
    if (!isSuccess || !v.is(sessionResponse, body)) {
      throw new DesktopProtectedClientSessionHttpError(operation, status, body);
    }
    const { accessToken, expiresAt, refreshToken } = body;
    const issuedAt = new Date().toISOString();
    const record = { accessToken, baseUrl, expiresAt, installationId, issuedAt, refreshToken };
    // Written before it is handed out. If that fails, the attempt fails and the new tokens aren't
    // used.
    await this.file.write(record);
    // Only the replacement of a refused token starts the minute; an ordinary refresh at expiry
    // doesn't.
    if (this.refusedAccessToken) this.lastReplacementMs = performance.now();
    this.refusedAccessToken = undefined;
    return record;
  }
}

export function isRecoverableDesktopSessionRefreshFailure(error: unknown): boolean {
  return (
    error instanceof DesktopProtectedClientSessionHttpError &&
    refusedRefreshStatuses.includes(error.status)
  );
}

/**
 * Works on a copy made by way of JSON, where a reviver that returns undefined deletes the member
 * at any depth. A text that mentions a token by name goes as a whole, and a plain string is
 * wrapped in an object first so that this applies to it too. A null body becomes an empty object.
 */
function removeTokens(body: unknown): unknown {
  const members = typeof body === "string" ? { body } : (body ?? {});
  const isToken = (value: unknown) =>
    typeof value === "string" && /(access|refresh)Token/i.test(value);
  return JSON.parse(JSON.stringify(members), (name, value) =>
    isToken(name) || isToken(value) ? undefined : value,
  );
}
