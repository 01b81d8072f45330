/*
 * Plays a game whose first frame never ends, to see that the session notices by the time passed
 * and can still have the saves written.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createLaunch } from "../../test-support/runner-process.ts";
import type { Speaker } from "../audio/speaker.ts";
import type { FrameOutput } from "../video/frame-output.ts";
import { GameSession } from "./game-session.ts";
import type { OpenedGame } from "./opened-game.ts";

beforeEach(() => {
  // Only `performance` stands still; real timers keep the frame clock and `waitFor` going.
  vi.useFakeTimers({ toFake: ["performance"] });
});
afterEach(() => {
  vi.useRealTimers();
});

test("notices a core that hangs, and still writes what its game saved", async () => {
  // Its promise never settles, so anything queued behind this frame would wait forever;
  // `rescueSaves` must go around the queue.
  const runFrame = vi.fn(() => new Promise(() => {}));
  const finish = vi.fn(async () => {});
  const keepCopy = vi.fn(async () => {});
  const game = { core: { runFrame, timing: { framesPerSecond: 60 } }, saves: { finish, keepCopy } };
  const launch = createLaunch("", { coreId: "mgba", filePath: "", platformId: "gb" });
  launch.clipRecordingSettings.gstreamerRuntime = null;
  const session = new GameSession(
    game as unknown as OpenedGame,
    launch,
    {} as FrameOutput,
    { setSampleRate: () => {} } as unknown as Speaker,
    () => {},
  );
  session.resume();
  await vi.waitFor(() => expect(runFrame).toHaveBeenCalled());
  expect(session.hangs).toBe(false);
  // Moves the clock past the 2000 ms that a frame may take.
  vi.advanceTimersByTime(3000);
  expect(session.hangs).toBe(true);
  await session.rescueSaves();
  // The copy must come first, since `finish` may overwrite the save with what a hanging core left.
  expect(finish).toHaveBeenCalledAfter(keepCopy);
});
