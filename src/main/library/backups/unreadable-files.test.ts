/*
 * Tests how a backup export deals with files and folders that the user may not read. What belongs
 * to a single game is left out and named in the notice, while a closed folder of battery saves
 * stops a backup of everything. The tests take permissions away from real files with chmod, so
 * they run as a user other than root and give access back at the end. Windows is skipped, since
 * chmod can't take read access away there.
 */
import { randomBytes } from "node:crypto";
import { chmod, readFile, writeFile } from "node:fs/promises";
import path from "node:path";
import { createTestFolder, writeOldFiles } from "@retrovane/node-kit/testing/test-files";
import type { BackupExportRequest } from "@retrovane/shared/backup";
import { expect, it, onTestFinished } from "vitest";
import { useUserDataFolder } from "../testing/test-library.ts";
import { DesktopBackupArchiveCodec } from "./backup-archive-codec.ts";
import { startTestBackups } from "./testing/test-backups.ts";

const everything = { categories: {}, romScope: { kind: "allSystems" } } as const;
const otherUserId = 65534;

/** Root may read everything. */
function becomeUser(): void {
  if (process.getuid?.() !== 0) return;
  // Permission bits don't hold root back, so without this nothing would be unreadable. Only the
  // effective id changes, so the process can go back to 0 afterwards.
  process.seteuid?.(otherUserId);
  onTestFinished(() => process.seteuid?.(0));
}

it.runIf(process.platform !== "win32")(
  "backs up everything but what can't be read, and names that",
  async () => {
    // Comes first, so that the files made below belong to this user, who may then change their
    // modes.
    becomeUser();
    const folder = await createTestFolder();
    useUserDataFolder(folder);
    const { exportService, library } = startTestBackups();
    const track = (name: string) => `FILE "${name}" BINARY\n  TRACK 01 MODE2/2352\n`;
    const trackContent = randomBytes(2_000_000);
    await writeOldFiles(path.join(folder, "games"), {
      "Ninja.gb": "a game",
      "Sea.cue": track("Sea 1.bin") + track("Sea 2.bin"),
      "Sea 1.bin": Buffer.concat([Buffer.from("PLAYSTATION"), trackContent]),
      "Sea 2.bin": trackContent,
      "Tower.gb": "another game",
    });
    const { libraryGames } = await library.snapshotService.addImportedSourcePaths(
      ["Ninja.gb", "Sea.cue", "Tower.gb"].map((name) => path.join(folder, "games", name)),
    );
    const findId = (title: string) => libraryGames.find((game) => game.title === title)?.id ?? "";
    const ninjaId = findId("Ninja");
    const seaId = findId("Sea");
    const managedPath = path.join(folder, "managed-library");
    await writeOldFiles(managedPath, {
      "core-data/saves/.DS_Store": "a file manager's own",
      [`save-states/${ninjaId}/gambatte/slot-1.ss`]: "state 1",
      [`save-states/${ninjaId}/gambatte/slot-2.ss`]: "state 2",
      [`save-states/${ninjaId}/mgba/slot-1.ss`]: "other state",
      [`screenshots/${seaId}/one.png`]: "screenshot",
    });
    // One track of a disc, one state beside a readable one, and a whole folder of states: three
    // kinds of loss in one export.
    const unreadable = [
      `roms/${seaId}/Sea 2.bin`,
      `save-states/${ninjaId}/gambatte/slot-2.ss`,
      `save-states/${ninjaId}/mgba`,
    ];
    for (const filePath of unreadable.map((name) => path.join(managedPath, name))) {
      await chmod(filePath, 0);
      // Also runs when the test fails, so that no closed folder is left behind.
      onTestFinished(() => chmod(filePath, 0o700));
    }

    // A file already lies at the chosen path. An incomplete backup must not replace it, so the
    // export has to go to a new name.
    const earlierPath = path.join(folder, "All.rvbackup");
    await writeFile(earlierPath, "the only good copy");
    const {
      filePath: archivePath,
      leftOutNotice,
      summary,
    } = await exportService.exportBackupToFile(everything, earlierPath);
    expect(archivePath).toBe(path.join(folder, "All 2.rvbackup"));
    expect(await readFile(earlierPath, "utf8")).toBe("the only good copy");
    expect(leftOutNotice).toBe(
      "Left out, since they can't be read: Ninja (slot-2.ss), Ninja (mgba), Sea. " +
        'So the earlier backup was kept, and the new one is "All 2.rvbackup".',
    );
    const codec = new DesktopBackupArchiveCodec();
    const { manifest } = await codec.readAndValidateArchive(archivePath ?? "");
    const roms = manifest.files.filter(({ role }) => role === "rom");
    // Sea.cue and Sea 1.bin are readable, but they are missing here as well: a disc without one of
    // its tracks is left out whole.
    expect(roms.map((file) => path.posix.basename(file.path))).toEqual(["Ninja.gb", "Tower.gb"]);
    expect(manifest.games.find(({ id }) => id === seaId)?.romFilePaths).toEqual([]);
    expect(manifest.files.map((file) => file.path)).toEqual(
      expect.arrayContaining([
        `save-states/${ninjaId}/gambatte/slot-1.ss`,
        `screenshots/${seaId}/one.png`,
      ]),
    );
    // 6 + 12 = 18 bytes. Sea still counts as a game but adds no ROM bytes, and of the three states
    // only slot-1.ss of gambatte is counted.
    const romSizeBytes = "a gameanother game".length;
    expect(summary).toMatchObject({ gameCount: 3, romSizeBytes, saveStateCount: 1 });
    expect(summary?.systems.reduce((sum, system) => sum + system.romSizeBytes, 0)).toBe(
      romSizeBytes,
    );
  },
);

it.runIf(process.platform !== "win32").each([
  { name: "core-data/saves", toldOfOneConsole: "permission denied." },
  { name: "core-data/saves/gambatte", toldOfOneConsole: "Ninja (gambatte)." },
])(
  "makes no backup that lacks what lies in $name unnoticed",
  async ({ name, toldOfOneConsole }) => {
    becomeUser();
    const folder = await createTestFolder();
    useUserDataFolder(folder);
    const { exportService, library } = startTestBackups();
    await writeOldFiles(folder, { "Ninja.gb": "a game" });
    const { libraryGames } = await library.snapshotService.addImportedSourcePaths([
      path.join(folder, "Ninja.gb"),
    ]);
    await writeOldFiles(path.join(folder, "managed-library/core-data/saves/gambatte"), {
      [`${libraryGames[0]?.id}/battery.srm`]: "battery",
    });
    // In the first case the folder of all battery saves is closed, in the second only that of one
    // core.
    const closedPath = path.join(folder, "managed-library", name);
    await chmod(closedPath, 0);
    onTestFinished(() => chmod(closedPath, 0o700));
    const archivePath = path.join(folder, "All.rvbackup");
    await expect(exportService.exportBackupToFile(everything, archivePath)).rejects.toThrow(
      `The folder ${closedPath} can't be read: permission denied.`,
    );
    const ofOneConsole: BackupExportRequest = {
      categories: {},
      romScope: { kind: "selectedSystems", platformIds: ["gb"] },
    };
    const attempt = exportService.exportBackupToFile(ofOneConsole, archivePath);
    // Takes the notice of a finished export or the text of its error, since either may tell the
    // user.
    const outcome = await attempt.then(({ leftOutNotice }) => leftOutNotice, String);
    expect(outcome).toContain(`can't be read: ${toldOfOneConsole}`);
  },
);
