/*
 * Checks that a failed bridge call reaches the caller without the transport's prefix and error
 * name.
 */
import type { RetrovaneDesktopApi } from "@retrovane/shared/ipc";
import { expect, it } from "vitest";
import { withPlainFailures } from "./plain-failures.ts";

// In the third row only the first error name goes; "Game Error:" belongs to the sentence and
// stays.
it.each([
  ["Error: The disk is full.", "The disk is full."],
  ["DesktopBiosLaunchPreflightError: Saturn needs a BIOS.", "Saturn needs a BIOS."],
  ["Error: Game Error: 3 is missing.", "Game Error: 3 is missing."],
])("of %j, the user hears %j", async (thrown, heard) => {
  const desktop = withPlainFailures({
    loadRom: () => Promise.reject(new Error(`Error invoking remote method 'load': ${thrown}`)),
  } as unknown as RetrovaneDesktopApi);
  await expect((desktop.loadRom as () => Promise<void>)()).rejects.toThrow(
    expect.objectContaining({ message: heard }),
  );
});
