/*
 * Seeds the preferences file with good and useless entries, updates it twice and checks that
 * reading gives just the game that still has a profile.
 */
import path from "node:path";
import { createTestFolder, writeFiles } from "@retrovane/node-kit/testing/test-files";
import { expect, it, vi } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { DesktopLibraryGameLaunchPreferencesFile } from "./launch-preferences-file.ts";

/**
 * Vitest moves the mock above the imports, so the object its factory uses must be hoisted too.
 */
const userData = vi.hoisted(() => ({ path: "" }));
vi.mock("electron", () => ({ app: { getPath: () => userData.path } }));

it("keeps only games with a graphics profile", async () => {
  userData.path = await createTestFolder();
  const file = new DesktopLibraryGameLaunchPreferencesFile(new DesktopManagedLibraryPathResolver());
  const stored = { a: { graphicsProfile: "sharp" }, b: { graphicsProfile: "best" }, c: null };
  await writeFiles(path.dirname(file.filePath), {
    "library-game-launch-preferences.json": JSON.stringify({
      launchPreferencesByLibraryGameId: stored,
    }),
  });
  await file.update({ libraryGameId: "d", launchPreferences: { graphicsProfile: "ultra" } });
  // A null profile removes the stored "sharp"; "b" and "c" drop out because their entries hold no
  // known profile.
  await file.update({ libraryGameId: "a", launchPreferences: { graphicsProfile: null } });
  expect(await file.read()).toEqual({
    launchPreferencesByLibraryGameId: { d: { graphicsProfile: "ultra" } },
  });
});
