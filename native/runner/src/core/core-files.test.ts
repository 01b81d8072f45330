/*
 * Checks which core file is picked for a game and which missing core it is said to stand in for.
 * The tests fill a temporary folder with files that merely bear the names of cores, as the lookup
 * goes by the folder's listing and opens none. What is installed decides the outcome together with
 * the note of the core that the game was begun with.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { findCoreFile, listPlayablePlatformIds } from "./core-files.ts";

let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), "retrovane-cores-"));
});
afterEach(() => rm(folder, { force: true, recursive: true }));

/**
 * Must match the choice in core-files.ts, or no installed name would be found.
 */
const extension = { darwin: "dylib", win32: "dll" }[process.platform as string] ?? "so";

async function install(...names: string[]): Promise<void> {
  for (const name of names) await writeFile(path.join(folder, `${name}.${extension}`), "");
}

test.each([
  { begunCore: null, core: "bsnes-mercury-balanced" },
  { begunCore: { name: "bsnes-mercury-performance" }, core: "bsnes-mercury-performance" },
  // By an older version, which preferred another.
  { begunCore: {}, core: "bsnes-mercury-accuracy" },
  { begunCore: { name: "removed" }, core: "bsnes-mercury-balanced" },
])("plays a game that was begun with $begunCore with $core", async ({ begunCore, core }) => {
  const variants = ["accuracy", "balanced", "performance"];
  await install(...variants.map((variant) => `bsnes_mercury_${variant}_libretro`));
  const snes = { coreId: "snes9x", platformId: "snes" } as const;
  expect(findCoreFile(folder, snes, begunCore).name).toBe(core);
  await install("snes9x_libretro");
  // With snes9x there, only a note that names a fitting core outranks it; `{}` puts the earlier
  // substitute behind the core asked for.
  const isNoted = begunCore?.name === core;
  expect(findCoreFile(folder, snes, begunCore).name).toBe(isNoted ? core : "snes9x");
});

// A note without a name fits the earlier substitute if that is what was found: accuracy stands in
// for nothing, balanced for snes9x.
test.each([
  { core: "gambatte", note: null, standsInFor: undefined },
  { core: "gambatte", note: { name: "gambatte" }, standsInFor: undefined },
  { core: "gambatte", note: { name: "mgba" }, standsInFor: "mgba" },
  { core: "gambatte", note: {}, standsInFor: "mgba" }, // by an older version
  { core: "gambatte", note: { name: "\0\0\0\0" }, standsInFor: "mgba" }, // damaged
  { core: "bsnes-mercury-accuracy", note: {}, standsInFor: undefined },
  { core: "bsnes-mercury-balanced", note: {}, standsInFor: "snes9x" },
])("$core stands in for $standsInFor in a game with the note $note", async (expected) => {
  await install(`${expected.core.replaceAll("-", "_")}_libretro`);
  const launch =
    expected.core === "gambatte"
      ? ({ coreId: "mgba", platformId: "gb" } as const)
      : ({ coreId: "snes9x", platformId: "snes" } as const);
  const { name, standsInFor } = findCoreFile(folder, launch, expected.note);
  expect({ core: name, standsInFor }).toEqual({
    core: expected.core,
    standsInFor: expected.standsInFor,
  });
});

test("names the consoles that the installed cores play, also in place of others", async () => {
  expect(listPlayablePlatformIds(folder)).toEqual([]);
  await install("genesis_plus_gx_libretro");
  await install("nestopia_libretro");
  // Gets the extension behind ".old", which makes it no core's file name.
  await install("mgba_libretro.old");
  // In the order of the platform descriptors, not of installation: nestopia came second, but nes
  // is first.
  expect(listPlayablePlatformIds(folder)).toEqual(["nes", "genesis", "gg", "sms"]);
  expect(listPlayablePlatformIds("")).toEqual([]);
});
