/*
 * Tests the watch service with real files and a real watcher, in a fresh folder for each test. The
 * listener, folder and service are shared variables that beforeEach resets. The first test fakes
 * the date and timers to decide itself when the debounce ends; the others wait in real time, for a
 * fixed span where they expect silence.
 */
import { open, rm, symlink } from "node:fs/promises";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { createTestFolder, writeFiles } from "@retrovane/node-kit/testing/test-files";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { DesktopLibraryWatchService } from "./library-watch-service.ts";

/**
 * vi.mock moves above the imports, so what its factory uses must be hoisted as well. The path is
 * read at each call, which lets beforeEach change it.
 */
const userData = vi.hoisted(() => ({ path: "" }));
vi.mock("electron", () => ({ app: { getPath: () => userData.path } }));

const listener = vi.fn();
let folder: string;
let service: DesktopLibraryWatchService;

beforeEach(async () => {
  folder = await createTestFolder({ "a/old.nes": "old", "b/old.nes": "old" });
  // Inside the watched folder "a", so the managed library lies where the watcher would otherwise
  // report it.
  userData.path = path.join(folder, "a/user-data");
  listener.mockReset();
  service = new DesktopLibraryWatchService(new DesktopManagedLibraryPathResolver(), listener);
  onTestFinished(() => service.stopWatching());
});

const watch = (...names: string[]) =>
  service.refreshWatching({ watchFolderPaths: names.map((name) => path.join(folder, name)) });
const signals = (count: number) => expect.poll(() => listener).toHaveBeenCalledTimes(count);

it("signals once for files that arrive together, and not before they are complete", async () => {
  // The watcher still looks at the files in real time, but goes by the faked date.
  vi.useFakeTimers({ toFake: ["Date", "clearTimeout", "setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  await watch("a");
  // Spied on only once watching has begun, so the timer for the first presence check isn't
  // counted.
  const noticed = vi.spyOn(globalThis, "setTimeout");
  const notices = (count: number) =>
    expect
      .poll(() => {
        // Moves the date without firing timers: files can pass the 220 ms of stability while the
        // 180 ms debounce stays pending.
        vi.setSystemTime(Date.now() + 100);
        return noticed.mock.calls.length;
      })
      .toBeGreaterThanOrEqual(count);
  const slow = await open(path.join(folder, "a/slow.nes"), "w");
  // Writes for about 720 ms, far longer than the stability threshold, but with pauses of only some
  // 60 ms.
  for (let part = 0; part < 12; part += 1) {
    await slow.write("part");
    await delay(60);
    vi.advanceTimersByTime(60);
  }
  expect(noticed).not.toHaveBeenCalled();
  await slow.close();
  await writeFiles(folder, { "a/deep/one.nes": "1", "a/deep/two.nes": "2" });
  // One timer each for slow.nes, the folder "deep" and its two files; each replaces the one
  // before, so a single signal remains.
  await notices(4); // the new folder, too
  vi.advanceTimersByTime(1000);
  expect(listener).toHaveBeenCalledTimes(1);
  await rm(path.join(folder, "a/old.nes"));
  // The faked timers have advanced 12 × 60 + 1000 = 1720 ms, short of the 2000 ms presence check,
  // so the fifth timer is the deletion's.
  await notices(5);
  vi.advanceTimersByTime(1000);
  expect(listener).toHaveBeenCalledTimes(2);
});

it("is deaf to the managed library, which every scan writes to, and to other files", async () => {
  await writeFiles(userData.path, { "settings.json": "{}" });
  // The service must resolve the link, or the managed library's path wouldn't match the paths
  // reported.
  await symlink(path.join(folder, "a"), path.join(folder, "link"));
  await watch("link");
  await writeFiles(userData.path, {
    "managed-library/roms/1/Game.nes": "game",
    "new.json": "{}",
    "settings.json": '{ "changed": true }',
  });
  // Longer than stability, one poll and debounce together: 220 + 80 + 180 = 480 ms.
  await delay(700);
  expect(listener).not.toHaveBeenCalled();
});

it("watches the folders of the last of several refreshes, and no others", async () => {
  await Promise.all([watch("a"), watch("b"), watch("a", "b"), watch("b")]);
  await writeFiles(folder, { "a/new.nes": "new" });
  await delay(700);
  expect(listener).not.toHaveBeenCalled();
  // Shows that the watcher is alive, so the silence before meant something.
  await writeFiles(folder, { "b/new.nes": "new" });
  await signals(1);
});

// As when a drive is plugged in: the watcher itself notices nothing.
it("watches what lies at a folder's path now", async () => {
  await symlink(path.join(folder, "b"), path.join(folder, "drive"));
  await watch("drive");
  await rm(path.join(folder, "drive"));
  await symlink(path.join(folder, "a"), path.join(folder, "drive"));
  // Sent by the presence check, which finds that the link now leads to another folder and starts a
  // new watcher.
  await signals(1);
  await writeFiles(folder, { "a/new.nes": "new" });
  await signals(2);
});
