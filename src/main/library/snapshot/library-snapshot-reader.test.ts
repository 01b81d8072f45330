import { setImmediate } from "node:timers/promises";
import type { DesktopLibrarySnapshot } from "@retrovane/shared/library";
import { createDefaultDesktopSettingsRecord } from "@retrovane/shared/settings";
import { beforeEach, expect, it } from "vitest";
import type { DesktopSettingsFile } from "../../settings/settings-file.ts";
import type { DesktopLibraryScanner } from "../scan/library-scanner.ts";
import { DesktopLibrarySnapshotReader } from "./library-snapshot-reader.ts";
import type { DesktopLibraryRuntimeSettingsResolver } from "./runtime-settings.ts";

/** How to end each scan that has begun, in order. */
let endScan: ((error?: Error) => void)[];
/**
 * Made anew for each test, so no snapshot is carried from one to the next.
 */
let reader: DesktopLibrarySnapshotReader;

beforeEach(() => {
  endScan = [];
  const scan = () =>
    new Promise((resolve, reject) => {
      // The number is taken before the push, so "scan 0" is the one that endScan[0] ends.
      const featuredGameId = `scan ${endScan.length}`;
      endScan.push((error) => (error ? reject(error) : resolve({ featuredGameId })));
    });
  const settings = createDefaultDesktopSettingsRecord();
  reader = new DesktopLibrarySnapshotReader(
    { scan } as unknown as DesktopLibraryScanner,
    { read: async () => settings } as DesktopSettingsFile,
    {
      createRuntimeSettingsRecord: async () => settings,
    } as unknown as DesktopLibraryRuntimeSettingsResolver,
  );
});

const request = () =>
  reader.getSnapshot().then((snapshot: DesktopLibrarySnapshot) => snapshot.featuredGameId);
/**
 * A scan begins some turns after its request. Ended too early, endScan[0]?.() would silently do
 * nothing, so tests wait here first.
 */
const scansBegun = (count: number) => expect.poll(() => endScan).toHaveLength(count);

it("shares one scan, and its result until something changes", async () => {
  const requests = [request(), request()];
  await scansBegun(1);
  endScan[0]?.();
  // The third request is made after the scan was ended, and is still expected to begin no other.
  expect(await Promise.all([...requests, request()])).toEqual(["scan 0", "scan 0", "scan 0"]);
  reader.invalidate();
  const next = request();
  await scansBegun(2);
  endScan[1]?.();
  expect(await next).toBe("scan 1");
});

it("repeats a scan that a change overtook, once, and keeps none that is out of date", async () => {
  const before = request();
  await scansBegun(1);
  reader.invalidate();
  // Two changes during one scan call for a single repeat.
  reader.invalidate();
  const after = request();
  endScan[0]?.();
  await scansBegun(2);
  // This change overtakes the repeat as well. The first request has to make do with scan 1, but
  // the one made after the earlier changes is given scan 2, which is also kept for the last
  // request.
  reader.invalidate();
  endScan[1]?.();
  expect(await before).toBe("scan 1");
  await scansBegun(3);
  endScan[2]?.();
  expect(await after).toBe("scan 2");
  expect(await request()).toBe("scan 2");
});

it("gives nobody the part of a library that a restarted scan had found", async () => {
  const snapshot = request();
  await scansBegun(1);
  reader.invalidate();
  endScan[0]?.();
  await scansBegun(2);
  // Unlike a mere change, a restart makes the result of the running repeat unusable, so even the
  // first request waits for scan 2.
  reader.restart();
  endScan[1]?.();
  await scansBegun(3);
  endScan[2]?.();
  expect(await snapshot).toBe("scan 2");
});

it("keeps other work and scans apart", async () => {
  const steps: string[] = [];
  const before = request();
  await scansBegun(1);
  const work = reader.runBetweenScans(async () => {
    steps.push("work begins");
    await setImmediate();
    // The count is still 1 here if the repeated scan waited for the work to end.
    steps.push(`work ends before scan ${endScan.length}`);
  });
  reader.invalidate();
  const after = request();
  // Gives the work a chance to begin too early, which the order of the steps would then show.
  await setImmediate();
  steps.push("scan 0 ends");
  endScan[0]?.();
  await work;
  await scansBegun(2);
  endScan[1]?.();
  expect(await Promise.all([before, after])).toEqual(["scan 1", "scan 1"]);
  expect(steps).toEqual(["scan 0 ends", "work begins", "work ends before scan 1"]);
});

it("scans again after a failed scan", async () => {
  const failing = request();
  await scansBegun(1);
  endScan[0]?.(new Error("no disk"));
  // The failure reaches the request that waited, but mustn't be kept as the answer to the next
  // one.
  await expect(failing).rejects.toThrow("no disk");
  const next = request();
  await scansBegun(2);
  endScan[1]?.();
  expect(await next).toBe("scan 1");
});
