/*
 * Runs update checks against local services and compares the exact list of requests they answered;
 * the last test builds the session error on its own. Services and profile are new for each test.
 * Calling startAccess again within a test acts as a restart: what was in memory is gone, the
 * session file stays. Since takeAnswered empties the list as it reads it, an expectation covers
 * only what was asked since the one before.
 */
import { inspect } from "node:util";
import type { LocalServices } from "@retrovane/local-services";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { DesktopProtectedClientSessionHttpError } from "./protected-client-session.ts";
import { startAccess, startTestServices, takeAnswered } from "./testing/test-service-access.ts";

const hourMs = 3_600_000;
const refresh = "POST /v1/installations/refresh";
let services: LocalServices;
let access: ReturnType<typeof startAccess>;

beforeEach(async () => {
  services = await startTestServices();
  access = startAccess();
});
afterEach(() => vi.useRealTimers());

/**
 * Starts the checks together, so with times = 3 three callers wait for one session. A check that
 * fails rejects before the list is taken, which is why the tests of failures call takeAnswered
 * themselves.
 */
async function checkForUpdate(times = 1) {
  const request = { dismissedUpdateIds: [], lastSeenUpdateId: null };
  const check = () => access.desktopUpdateCheckService.checkForUpdate(request);
  await Promise.all(Array.from({ length: times }, check));
  return takeAnswered(services);
}

it("registers once, however many ask, and again only when a refresh is refused", async () => {
  expect(await checkForUpdate(3)).toEqual(["register 200", "check 200", "check 200", "check 200"]);
  access = startAccess();
  expect(await checkForUpdate()).toEqual(["check 200"]);

  // Only Date moves, by two hours, so the stored token counts as expired while other timers run as
  // usual.
  vi.useFakeTimers({ now: Date.now() + 2 * hourMs, toFake: ["Date"] });
  access = startAccess();
  expect(await checkForUpdate()).toEqual(["refresh 200", "check 200"]);

  services.installations.revokeAllTokens();
  access = startAccess();
  expect(await checkForUpdate()).toEqual(["check 401", "refresh 401", "register 200", "check 200"]);
});

it("replaces a token that was revoked early, at most once a minute", async () => {
  await checkForUpdate();
  services.installations.revokeAccessTokens();
  expect(await checkForUpdate()).toEqual(["check 401", "refresh 200", "check 200"]);
  services.installations.revokeAccessTokens();
  // The last replacement is less than a minute old, so the same token is sent twice with no
  // refresh in between.
  await expect(checkForUpdate()).rejects.toThrow("HTTP 401");
  expect(takeAnswered(services)).toEqual(["check 401", "check 401"]);
});

it("goes on replacing a refused token until it has another one", async () => {
  await checkForUpdate();
  services.installations.revokeAccessTokens();
  services.switches.once(refresh, { status: 503 });
  await expect(checkForUpdate()).rejects.toThrow("token refresh failed with HTTP 503.");
  takeAnswered(services);
  // No "check 401" comes first: the session had already left memory, and its token is still marked
  // as refused after the 503.
  expect(await checkForUpdate()).toEqual(["refresh 200", "check 200"]);
});

it("doesn't keep a token that can't be sent", async () => {
  const body = { accessToken: "\u0000☃", expiresAt: "2999-01-01", refreshToken: "token" };
  services.switches.once("POST /v1/installations/register", { body, status: 200 });
  await expect(checkForUpdate()).rejects.toThrow("registration failed with HTTP 200.");
  takeAnswered(services);
  expect(await checkForUpdate()).toEqual(["register 200", "check 200"]);
});

it.each([2, -2])("recovers when the services' clock is %i h away", async (hours) => {
  services.clock.move(hours * hourMs);
  expect((await checkForUpdate()).at(-1)).toBe("check 200");
  expect(await checkForUpdate()).toEqual(["check 200"]);
});

it("keeps the registration while a refresh fails for other reasons", async () => {
  await checkForUpdate();
  // The pause after a 429 is measured with performance.now, so that has to be faked along with
  // Date.
  vi.useFakeTimers({ now: Date.now() + 2 * hourMs, toFake: ["Date", "performance"] });
  access = startAccess();
  services.switches.once(refresh, { status: 500 });
  await expect(checkForUpdate()).rejects.toThrow("token refresh failed with HTTP 500.");
  services.switches.once(refresh, { status: 429 });
  const limited = "token refresh is rate limited. Try again shortly.";
  await expect(checkForUpdate()).rejects.toThrow(limited);
  vi.advanceTimersByTime(59_000);
  await expect(checkForUpdate()).rejects.toThrow(limited);
  expect(takeAnswered(services)).toEqual(["refresh 500", "refresh 429"]);
  // 59,000 + 1,000 ms reaches the pause of 60,000 ms, and the block holds only while the time is
  // below its end.
  vi.advanceTimersByTime(1_000);
  expect(await checkForUpdate()).toEqual(["refresh 200", "check 200"]);
});

it("shows no token when a failure is logged", () => {
  const body = { accessToken: "secret-1", data: { refreshToken: "secret-2" }, error: "odd" };
  const error = new DesktopProtectedClientSessionHttpError("token refresh", 200, body);
  expect(error.responseBody).toEqual({ data: {}, error: "odd" });
  expect(inspect(error, { showHidden: true })).not.toMatch(/secret|odd/);
  // A body cut off within its JSON stays a string, and is dropped whole because it mentions a
  // token.
  const cut = new DesktopProtectedClientSessionHttpError("token refresh", 200, '{"accessToken":"s');
  expect(cut.responseBody).toEqual({});
});
