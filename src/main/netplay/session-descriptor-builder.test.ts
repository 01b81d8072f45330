import path from "node:path";
import { validateNetplaySessionDescriptor } from "@retrovane/netplay-sdk";
import { createTestFolder, writeFiles } from "@retrovane/node-kit/testing/test-files";
import type { CheatSet } from "@retrovane/shared/cheats";
import { app } from "electron";
import { expect, it } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import { DesktopNetplayFileHasher } from "./file-hasher.ts";
import { DesktopNetplayDescriptorBuilder } from "./session-descriptor-builder.ts";
import { DesktopNetplaySystemDataHasher } from "./system-data-hasher.ts";
import { createTestGame } from "./testing/test-games.ts";

const paths = new DesktopManagedLibraryPathResolver();
const hasher = new DesktopNetplayFileHasher();
const hashOfNothing = hasher.hashUtf8("");

/** One player's computer. */
async function startPlayer(cheatSets: Partial<CheatSet>[] = [], systemFiles = {}) {
  const folder = await createTestFolder({ "game.rom": "rom" });
  app.setPath("userData", folder);
  await writeFiles(paths.getPaths().coreSystemDataDirectoryPath, systemFiles);
  const builder = new DesktopNetplayDescriptorBuilder(
    { listCheatSets: async () => cheatSets as CheatSet[] },
    hasher,
    new DesktopNetplaySystemDataHasher(paths, hasher),
  );
  const snesGame = createTestGame(path.join(folder, "game.rom"));
  const snes = { appVersion: "1.2.0", coreId: "snes9x", libraryGame: snesGame } as const;
  const ps1Game = { ...snesGame, systemId: "ps1" } as const;
  const ps1 = { appVersion: "1.2.0", coreId: "swanstation", libraryGame: ps1Game } as const;
  return { builder, ps1, snes };
}

it("describes a host's game in a way that the relay takes", async () => {
  const { builder, snes } = await startPlayer();
  const session = await builder.buildSessionDescriptor(snes);
  validateNetplaySessionDescriptor(session);
  const romSha256 = hasher.hashUtf8("rom");
  expect(session).toMatchObject({
    game: { contentKey: `snes-${romSha256.slice(0, 32)}`, romSha256 },
    mode: "controllerNetplay",
  });
  await expect(builder.buildSessionDescriptor({ ...snes, coreId: "mgba" })).rejects.toThrow(
    "Controller netplay is not supported by this core.",
  );
});

it("tells players apart by their core and the cheats that are on, whatever those are called", async () => {
  const fingerprint = async (cheatSets: Partial<CheatSet>[], coreBuild = "a 1.0") => {
    const { builder, snes } = await startPlayer(cheatSets);
    return builder.buildCompatibilityFingerprint({ ...snes, coreBuild });
  };
  const lives = { enabled: true, lines: ["7E0DBE05"], type: "raw" };
  const speed = { enabled: true, lines: ["7E13DB08", "7E13DC01"], type: "raw" };
  const both = await fingerprint([{ ...lives, id: "1" } as CheatSet, speed as CheatSet]);
  expect(await fingerprint([speed, { ...lives, id: "2" }] as CheatSet[])).toEqual(both);
  expect((await fingerprint([lives] as CheatSet[])).cheatsHash).not.toBe(both.cheatsHash);
  const none = await fingerprint([{ ...lives, enabled: false }] as CheatSet[]);
  expect(none.cheatsHash).toBe(hashOfNothing);
  expect((await fingerprint([], "a 1.1")).coreBuild).not.toBe(none.coreBuild);
});

it("compares start-up files only where the core needs equal ones", async () => {
  const files = { "snes9x/a.bin": "x", "swanstation/B/bios.bin": "1", "swanstation/a.bin": "2" };
  const { builder, ps1, snes } = await startPlayer([], files);
  expect((await builder.buildCompatibilityFingerprint(snes)).systemDataHash).toBeNull();
  const records = [
    { path: "a.bin", sha256: hasher.hashUtf8("2"), sizeBytes: 1 },
    { path: "B/bios.bin", sha256: hasher.hashUtf8("1"), sizeBytes: 1 },
  ];
  expect((await builder.buildCompatibilityFingerprint(ps1)).systemDataHash).toBe(
    hasher.hashStableJson(records),
  );
  const bare = await startPlayer();
  expect((await bare.builder.buildCompatibilityFingerprint(bare.ps1)).systemDataHash).toBeNull();
});
