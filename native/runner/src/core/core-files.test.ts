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
  const isNoted = begunCore?.name === core;
  expect(findCoreFile(folder, snes, begunCore).name).toBe(isNoted ? core : "snes9x");
});

test.each([
  { name: "mgba", standsInFor: "mgba" },
  { name: "gambatte", standsInFor: undefined },
  { name: "", standsInFor: undefined }, // a damaged note
  { name: "\0\0\0\0", standsInFor: undefined },
  { name: undefined, standsInFor: undefined },
])(
  "a core stands in only for one that could play the game: $name",
  async ({ name, standsInFor }) => {
    await install("gambatte_libretro");
    const launch = { coreId: "mgba", platformId: "gb" } as const;
    const core = findCoreFile(folder, launch, { name });
    expect(core).toMatchObject({ name: "gambatte", standsInFor });
  },
);

test("names the consoles that the installed cores play, also in place of others", async () => {
  expect(listPlayablePlatformIds(folder)).toEqual([]);
  await install("genesis_plus_gx_libretro");
  await install("nestopia_libretro");
  await install("mgba_libretro.old");
  expect(listPlayablePlatformIds(folder)).toEqual(["nes", "genesis", "gg", "sms"]);
  expect(listPlayablePlatformIds("")).toEqual([]);
});
