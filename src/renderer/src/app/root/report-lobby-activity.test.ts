/*
 * Runs the reporter over a scripted back end with fake timers and without the page, so the stores
 * are started by hand. The number of calls shows that reports repeat every five minutes from the
 * start of the game and end with stop.
 */
import {
  defaultDesktopNetplayLobbyStateSnapshot,
  defaultDesktopNetplayStateSnapshot,
  type NetplayLobby,
} from "@retrovane/shared/netplay";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createApplication } from "./create-application.ts";
import { reportLobbyActivity } from "./report-lobby-activity.ts";
import { createScriptedDesktop, idleRunner } from "./testing/scripted-desktop.ts";

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test("a lobby hears of a running game every five minutes, from its start on", async () => {
  const reportDesktopNetplayLobbyActivity = vi.fn(async () => {});
  const roomInviteCode = "ROOM-01";
  const pendingLaunch = { roomInviteCode, status: "ready" };
  const { desktop, tell } = createScriptedDesktop({
    getDesktopNetplayLobbyStateSnapshot: async () => ({
      ...defaultDesktopNetplayLobbyStateSnapshot,
      connected: true,
      lobby: { pendingLaunch, players: [] } as unknown as NetplayLobby,
    }),
    getDesktopNetplayStateSnapshot: async () => ({
      ...defaultDesktopNetplayStateSnapshot,
      inviteCode: roomInviteCode,
      phase: "playing",
    }),
    reportDesktopNetplayLobbyActivity,
  });
  const application = createApplication(desktop);
  const stop = reportLobbyActivity(application);
  // The reporter has subscribed by now, so it sees the snapshots that these starts load.
  application.lobby.start();
  application.netplay.start();
  application.runnerStatus.start();
  // The room is playing but no session runs yet. A report sent this early would repeat at 300 s,
  // and the first count below would exceed 1.
  await vi.advanceTimersByTimeAsync(200_000);
  const activeSession = { platformId: "gb", runState: "running", sessionId: "1" };
  tell("runnerStatusChanged", { ...idleRunner, activeSession });
  const countAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return reportDesktopNetplayLobbyActivity.mock.calls.length;
  };
  // Reports fall at 0, 300 and 600 s after the game's start; the counts are taken at 299, 301 and
  // 600 s.
  expect(await countAfter(299_000)).toBe(1);
  expect(await countAfter(2_000)).toBe(2);
  expect(await countAfter(299_000)).toBe(3);
  stop();
  // Ten more minutes would bring two more reports if stop left the timer running.
  expect(await countAfter(600_000)).toBe(3);
});
