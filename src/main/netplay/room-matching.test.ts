/*
 * Checks that games are matched by their content: a library game against a room's hash and system,
 * a lent ROM that becomes a temporary game, and a disc that is known by its images. Small files
 * are written to test folders and hashed with the real hasher, so the expected digests are
 * computed from the same text. The last two tests cover a missing file and the mode guard.
 */
import path from "node:path";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import type { NetplayRoom, NetplaySessionDescriptor } from "@retrovane/shared/netplay";
import { expect, it } from "vitest";
import { DesktopNetplayFileHasher } from "./file-hasher.ts";
import { findGameContent, hashGameContent } from "./game-content.ts";
import { DesktopNetplayModeGuard } from "./mode-guard.ts";
import { DesktopNetplayRoomMatcher } from "./room-matching.ts";
import { createTestGame, createTestLibrary } from "./testing/test-games.ts";

const hasher = new DesktopNetplayFileHasher();

/**
 * The session is spread after the core, so a test can replace the core as well.
 */
function createRoom(session: Partial<NetplaySessionDescriptor>): NetplayRoom {
  const core = { coreId: "snes9x" };
  return { inviteCode: "AB12-CD", session: { core, ...session } } as NetplayRoom;
}

it("takes only the very game of the room", async () => {
  const folder = await createTestFolder({ "game.sfc": "rom" });
  const filePath = path.join(folder, "game.sfc");
  const game = createTestGame(filePath);
  // Points at the same file and is asked for with the right hash and system, so only the kind of
  // its source can get it refused.
  const zipped = createTestGame("zipped", {
    source: { archivePath: filePath, entryPath: "a", kind: "zipEntry" },
  });
  const matcher = new DesktopNetplayRoomMatcher(createTestLibrary(game, zipped), hasher);
  // A single file is known by its own digest, so hashing its text gives the hash that the room
  // would name.
  const sha256 = hasher.hashUtf8("rom");
  expect(await matcher.requireMatchingLibraryGame(filePath, sha256, "snes")).toBe(game);
  // Each row spoils one thing and leaves the rest right: the id, the kind of source, the system or
  // the hash.
  for (const [id, digest, systemId, message] of [
    ["gone", sha256, "snes", "The selected game is no longer in the library."],
    ["zipped", sha256, "snes", "Netplay requires a managed local ROM file."],
    [filePath, sha256, "nes", "The selected game is for a different system."],
    [
      filePath,
      hasher.hashUtf8("other"),
      "snes",
      "The selected ROM does not match the invite hash.",
    ],
  ] as const) {
    await expect(matcher.requireMatchingLibraryGame(id, digest, systemId)).rejects.toThrow(message);
  }
});

it("makes a game of a lent ROM, but not of another one", async () => {
  const folder = await createTestFolder({ "payload.rom": "rom" });
  const filePath = path.join(folder, "payload.rom");
  const matcher = new DesktopNetplayRoomMatcher(createTestLibrary(), hasher);
  const game = { contentKey: "", romSha256: hasher.hashUtf8("rom"), systemId: "nes", title: "A" };
  const room = createRoom({ game } as Partial<NetplaySessionDescriptor>);
  // The file name joins the room's title with the extension of the lent file, "A" and ".rom". The
  // id takes the invite code and the first 12 characters of the hash.
  expect(await matcher.createTemporaryLibraryGame({ filePath, room })).toMatchObject({
    fileName: "A.rom",
    id: `netplay-temp-AB12-CD-${game.romSha256.slice(0, 12)}`,
    source: { filePath, kind: "file" },
    systemId: "nes",
  });
  // The room holds this same object, because `createRoom` copies only the outer level of the
  // session. The change therefore reaches the room without building it anew.
  game.romSha256 = hasher.hashUtf8("other");
  await expect(matcher.createTemporaryLibraryGame({ filePath, room })).rejects.toThrow(
    "The temporary ROM does not match the invite hash.",
  );
});

it("knows a disc by its images, whatever they and their sheets are called", async () => {
  // Writes a sheet with one FILE line and one track for each image, in the order given.
  const cue = (...names: string[]) =>
    names.map((name) => `FILE "${name}" BINARY\n  TRACK 01 MODE2/2352\n`).join("");
  // Folder b has the bytes of a under other names and a remark in its sheet, c names the same
  // images in reverse, and d has a single image.
  const folder = await createTestFolder({
    "a/game.cue": cue("one.bin", "two.bin"),
    "a/one.bin": "first",
    "a/two.bin": "second track",
    "b/other.cue": `REM made elsewhere\n${cue("x.bin", "y.bin")}`,
    "b/x.bin": "first",
    "b/y.bin": "second track",
    "c/swapped.cue": cue("y.bin", "x.bin"),
    "c/x.bin": "first",
    "c/y.bin": "second track",
    "d/single.cue": cue("x.bin"),
    "d/x.bin": "first",
  });
  const read = async (name: string) => {
    const content = await findGameContent(createTestGame(path.join(folder, name)));
    return { sha256: await hashGameContent(content, hasher), sizeBytes: content.sizeBytes };
  };
  const game = await read("a/game.cue");
  // The sheet's own bytes don't count: 5 for the first image and 12 for the second make 17.
  expect(game.sizeBytes).toBe("firstsecond track".length);
  expect(await read("b/other.cue")).toEqual(game);
  // The digests are joined in the order of the sheet before they are hashed, so swapping the
  // images changes the result. The size would stay 17, which is why only the hash is compared.
  expect((await read("c/swapped.cue")).sha256).not.toBe(game.sha256);
  // With one image its digest isn't hashed a second time, so the sheet and the bare image count as
  // the same game.
  expect(await read("d/single.cue")).toEqual(await read("b/x.bin"));
});

it("says what to do when a game's file is gone", async () => {
  const game = createTestGame(path.join(await createTestFolder({}), "gone.gb"), {
    title: "Harbour",
  });
  const advice = "The file of Harbour is missing. Add the game to your library again.";
  // The failure to read the file's size is reworded into advice that names the game by its title.
  await expect(findGameContent(game)).rejects.toThrow(advice);
});

it("refuses rooms that this build can't play", () => {
  // Returns a function because `toThrow` has to make the call itself in order to catch the error.
  const check = (session: Partial<NetplaySessionDescriptor>, value?: string) => () =>
    new DesktopNetplayModeGuard({
      RETROVANE_DESKTOP_ENABLE_CROSS_PLATFORM_NETPLAY: value,
    }).assertJoinSupported({ coreId: "snes9x", platformId: "snes", room: createRoom(session) });
  expect(check({})).not.toThrow();
  // "yes" isn't the expected word, so the room is refused before the shared rules are asked.
  expect(check({ hostClientKind: "android" }, "yes")).toThrow("Desktop cannot join Android-hosted");
  expect(check({ hostClientKind: "android" }, " XPlat-Enable ")).not.toThrow();
  expect(check({ mode: "linkCable" })).toThrow("Link Cable room is missing runtime details.");
  // The core is the one accepted above; here it is paired with the platform "gba", and creating
  // the room is refused.
  expect(() =>
    new DesktopNetplayModeGuard({}).assertCreateSupported({
      coreId: "snes9x",
      mode: null,
      platformId: "gba",
    }),
  ).toThrow("Controller netplay is not supported by this core.");
});
