/*
 * Resolves starting points against real files in a new test folder, which becomes Electron's
 * `userData` before each test. One table lists the choices that lead to a path or to null, the
 * other those that are refused. The state files are empty because the resolver never reads them;
 * it only checks that they can be reached.
 */
import path from "node:path";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import type { DesktopNetplayStartingPoint } from "@retrovane/shared/netplay";
import { app } from "electron";
import { beforeEach, expect, it } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../../library/managed/managed-library-paths.ts";
import { DesktopSaveStateSlotService } from "../../library/save-states/save-state-slots.ts";
import { DesktopNetplayStartingPointFileResolver } from "./starting-point.ts";

/**
 * These are created before `beforeEach` sets `userData`, so the tests rely on the folder being
 * looked up later than in the constructors.
 */
const paths = new DesktopManagedLibraryPathResolver();
const resolver = new DesktopNetplayStartingPointFileResolver(
  paths,
  new DesktopSaveStateSlotService(paths),
);

beforeEach(async () => {
  // A null core marks an entry that isn't bound to one.
  const entry = (id: string, coreId: string | null) =>
    JSON.stringify({ coreId, gameId: "game", id });
  // The entries "moved" and "other-core" have no state file, since their metadata alone must get
  // them refused. The metadata in "moved" carries the id "another" and so contradicts its folder.
  app.setPath(
    "userData",
    await createTestFolder({
      "managed-library/save-state-library/game/any-core/metadata.json": entry("any-core", null),
      "managed-library/save-state-library/game/any-core/state.ss": "",
      "managed-library/save-state-library/game/moved/metadata.json": entry("another", null),
      "managed-library/save-state-library/game/other-core/metadata.json": entry(
        "other-core",
        "bsnes",
      ),
      "managed-library/save-states/.netplay/game/snes9x/netplay/slot-1.ss": "",
      "managed-library/save-states/game/slot-2.ss": "",
      "managed-library/save-states/game/snes9x/slot-1.ss": "",
    }),
  );
});

function resolve(startingPoint?: DesktopNetplayStartingPoint): Promise<string | null> {
  return resolver.resolveStateFilePath({ coreId: "snes9x", gameId: "game", startingPoint });
}

// Slot 1 lies in the folder of its core and slot 2 directly under the game, so the two
// single-player rows show that both places are found.
it.each<[DesktopNetplayStartingPoint | undefined, string | null]>([
  [undefined, null],
  [{ kind: "fresh" }, null],
  [{ kind: "netplaySlot", slotId: "slot-1" }, "save-states/.netplay/game/snes9x/netplay/slot-1.ss"],
  [
    { kind: "saveStateSlot", saveDataMode: "singlePlayer", slotId: "slot-1" },
    "save-states/game/snes9x/slot-1.ss",
  ],
  [
    { kind: "saveStateSlot", saveDataMode: "singlePlayer", slotId: "slot-2" },
    "save-states/game/slot-2.ss",
  ],
  [
    { entryId: "any-core", gameId: "game", kind: "libraryEntry" },
    "save-state-library/game/any-core/state.ss",
  ],
])("finds the state for %j", async (startingPoint, expected) => {
  const filePath = await resolve(startingPoint);
  const { rootDirectoryPath } = paths.getPaths();
  // Null passes through `&&` unchanged and is compared as it is; a real path is first made
  // relative to the library's root.
  expect(filePath && path.relative(rootDirectoryPath, filePath).replaceAll("\\", "/")).toBe(
    expected,
  );
});

// The first row names a slot that has no file, so the file system's own error code is expected.
// Each of the others breaks one rule for library entries: owner, metadata or core.
it.each<[DesktopNetplayStartingPoint, string]>([
  [{ kind: "netplaySlot", slotId: "slot-3" }, "ENOENT"],
  [
    { entryId: "any-core", gameId: "another", kind: "libraryEntry" },
    "Save state does not belong to this game.",
  ],
  [
    { entryId: "moved", gameId: "game", kind: "libraryEntry" },
    "Save state metadata does not match this entry.",
  ],
  [
    { entryId: "other-core", gameId: "game", kind: "libraryEntry" },
    "Save state was created for a different core.",
  ],
])("refuses %j", async (startingPoint, message) => {
  await expect(resolve(startingPoint)).rejects.toThrow(message);
});
