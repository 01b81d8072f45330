import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { listPlayablePlatformIds } from "./core-files.ts";

test("names the consoles that the installed cores play, also in place of others", async () => {
  const folder = await mkdtemp(path.join(tmpdir(), "retrovane-cores-"));
  onTestFinished(() => rm(folder, { force: true, recursive: true }));
  const extension = { darwin: "dylib", win32: "dll" }[process.platform as string] ?? "so";
  const install = (name: string) => writeFile(path.join(folder, `${name}.${extension}`), "");
  expect(listPlayablePlatformIds(folder)).toEqual([]);
  await install("genesis_plus_gx_libretro");
  await install("nestopia_libretro");
  await install("mgba_libretro.old");
  expect(listPlayablePlatformIds(folder)).toEqual(["nes", "genesis", "gg", "sms"]);
  expect(listPlayablePlatformIds("")).toEqual([]);
});
