/*
 * Checks when DesktopUpdates opens its notice, what it remembers between starts and how it answers
 * for multiplayer. A new DesktopUpdates stands for a new start of the app, while the storage map
 * outlives it within a test, so reminders carry over. The clock is faked and begins at 0, which
 * makes stored times equal to the delays themselves.
 */
import type { DesktopUpdateCheckResult, UpdateAlert } from "@retrovane/shared/account";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DesktopUpdates } from "./desktop-updates.ts";

const storage = new Map<string, string>();
/**
 * The cast widens the type, so that a test can pass null for this address.
 */
const serviceAddresses = {
  cheatServiceBaseUrl: null,
  metadataServiceBaseUrl: null,
  avatarServiceUrl: null,
  supportEmail: null,
  websiteUrl: null,
  protectedClientBaseUrl: "https://client.example" as string | null,
};

function createUpdates(answer: DesktopUpdateCheckResult | Error, addresses = serviceAddresses) {
  const checkDesktopUpdate = vi.fn(async () => {
    if (answer instanceof Error) throw answer;
    return answer;
  });
  const updates = new DesktopUpdates({
    checkDesktopUpdate,
    getDesktopServiceConfigurationSnapshot: async () => addresses,
    storage: {
      getItem: (key) => storage.get(key) ?? null,
      setItem: (key, value) => storage.set(key, value),
    },
  });
  return { checkDesktopUpdate, updates };
}

/**
 * "never" can't be parsed as a date and 0 seconds isn't a usable delay, so each result takes the
 * fallbacks: the current time and 21,600 seconds.
 */
function createResult(alert: Partial<UpdateAlert> | null): DesktopUpdateCheckResult {
  return {
    alert: alert && ({ dismissible: true, updateId: "2.0", ...alert } as UpdateAlert),
    checkedAt: "never",
    policy: {
      latestVersion: "2.0",
      minimumSupportedVersion: null,
      nextCheckAfterSeconds: 0,
      releaseChannel: "stable",
    },
    release: null,
    status: alert ? "optional" : "current",
    updateAvailable: Boolean(alert),
  };
}

/** Whether the notice shows after the check of a fresh start. */
async function isShownAtStart(alert: Partial<UpdateAlert>): Promise<boolean> {
  const { updates } = createUpdates(createResult(alert));
  updates.checkAtStart();
  // checkAtStart returns nothing to wait for; this lets the promises of the check settle.
  await vi.advanceTimersByTimeAsync(0);
  const { open } = updates.store.getState();
  // Dismissing starts the silent time, but only if the notice was open, so a silent start doesn't
  // push the reminder back.
  if (open) updates.dismissUpdateNotice();
  return open;
}

beforeEach(() => vi.useFakeTimers({ now: 0 }));
afterEach(() => {
  vi.useRealTimers();
  storage.clear();
});

test.each([
  { alert: {}, silentSeconds: 21_600 },
  { alert: { remindAfterSeconds: 60 }, silentSeconds: 60 },
  { alert: { dismissible: false }, silentSeconds: 0 },
])("an update told of is silent for $silentSeconds s: $alert", async ({ alert, silentSeconds }) => {
  expect(await isShownAtStart(alert)).toBe(true);
  // An alert that can't be dismissed has no silent time, so there is no moment before its end to
  // try.
  if (silentSeconds > 0) {
    vi.setSystemTime(silentSeconds * 1000 - 1);
    expect(await isShownAtStart(alert)).toBe(false);
  }
  vi.setSystemTime(silentSeconds * 1000);
  expect(await isShownAtStart(alert)).toBe(true);
});

test("remembers what it told of, whatever else the storage holds", async () => {
  storage.set("retrovane.desktop.updates.dismissedIds", "not JSON");
  await isShownAtStart({});
  // Checked at 0, plus 21,600 seconds in milliseconds.
  expect(storage.get("retrovane.desktop.updates.nextCheckAt")).toBe("21600000");
  const { checkDesktopUpdate, updates } = createUpdates(createResult(null));
  updates.checkAtStart();
  updates.checkAtStart();
  // The second call does nothing, and the first reaches the mock before it waits for anything. The
  // unreadable ids count as none, while the id of the notice shown before is sent along.
  expect(checkDesktopUpdate.mock.calls).toEqual([
    [{ dismissedUpdateIds: [], lastSeenUpdateId: "2.0" }],
  ]);
});

test("multiplayer needs the newest version, and says what is in the way", async () => {
  const ask = async (...how: Parameters<typeof createUpdates>) => {
    const { updates } = createUpdates(...how);
    const answer = await updates.requireCurrentVersionForMultiplayer();
    return { ...answer, isNoticeOpen: updates.store.getState().open };
  };
  expect(await ask(createResult(null))).toEqual({ allowed: true, isNoticeOpen: false });
  // Tells of the update and dismisses it, so the next line shows that multiplayer opens the notice
  // even in the silent time.
  await isShownAtStart({});
  expect(await ask(createResult({}))).toEqual({
    allowed: false,
    isNoticeOpen: true,
    message:
      "Multiplayer requires Retrovane Desktop 2.0. Install the latest version to play online.",
  });
  const failure = new Error("Desktop update check failed with HTTP 500.");
  expect(await ask(failure)).toMatchObject({ message: expect.stringContaining("Check your conn") });
  // The same failure gets another message when the service has no address.
  expect(await ask(failure, { ...serviceAddresses, protectedClientBaseUrl: null })).toMatchObject({
    message: expect.stringContaining("isn't set up"),
  });
});
