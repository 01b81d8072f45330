/*
 * Measures how long an export and an import take next to `sha256sum` and an uncompressed `zip` of
 * the same files. Two libraries are made up for this, one of few large files and one of many small
 * ones, each in a temporary folder that is removed afterwards. Every export and import runs in a
 * forked process, which sends back its time, memory and longest pause. The rounds depend on their
 * order: an export writes the archive that the import after it reads.
 */
import { execFileSync } from "node:child_process";
import { randomFillSync } from "node:crypto";
import { once } from "node:events";
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { forkLibraryProcess } from "../library-process/fork-library.ts";
import type { BackupCost } from "./backup-cost.ts";
import { type Benchmark, type Measurement, median, ratio } from "./benchmark.ts";

const rounds = 3;

const benchmark: Benchmark = {
  title: "Backups, beside the system's own tools on the same files",
  async run() {
    return [
      ...(await measure("1 GB in 10 files", createLargeGames)),
      ...(await measure("5,000 games with 25,000 files", createSmallGames)),
    ];
  },
};

export default benchmark;

async function measure(
  content: string,
  createGames: (libraryPath: string) => Promise<void>,
): Promise<Measurement[]> {
  const folder = await mkdtemp(path.join(tmpdir(), "retrovane-backup-bench-"));
  try {
    const libraryPath = path.join(folder, "old", "managed-library");
    await createGames(libraryPath);
    return await measureLibrary(content, folder, libraryPath);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function measureLibrary(
  content: string,
  folder: string,
  libraryPath: string,
): Promise<Measurement[]> {
  const baselines: number[] = [];
  const exports: BackupCost[] = [];
  const imports: BackupCost[] = [];
  for (let round = 0; round < rounds; round += 1) {
    const zipPath = path.join(folder, "stored.zip");
    // The baseline is the sum of both commands, since a backup is compared with hashing and
    // packing together.
    baselines.push(
      timeCommand("find", [libraryPath, "-type", "f", "-exec", "sha256sum", "{}", "+"]) +
        timeCommand("zip", ["-0", "-q", "-r", zipPath, libraryPath]),
    );
    // `zip` would update an archive that it finds, so each round has to begin without one.
    await rm(zipPath);
    // The first backup has more to find out than later ones.
    await rm(path.join(libraryPath, "metadata"), { force: true, recursive: true });
    exports.push(await backUp(folder, "export", "old"));
    // Reads the archive that the export just wrote, into a profile folder of its own beside "old".
    imports.push(await backUp(folder, "import", "new"));
    // Without this the next import would meet the games of this one instead of an empty library.
    await rm(path.join(folder, "new"), { recursive: true });
  }
  return [
    ...describe(`Export of ${content}`, exports, baselines),
    ...describe(`Import of ${content}`, imports, baselines),
  ];
}

/**
 * Time is the median of the rounds, while memory and pauses show the worst round. With times of 3,
 * 4 and 9 s and a baseline of 2 s the first value is "2.00 x".
 */
function describe(name: string, costs: BackupCost[], baselines: number[]): Measurement[] {
  const timeMs = median(costs.map((cost) => cost.timeMs));
  const baseline = median(baselines);
  const highest = (values: number[]) => Math.max(...values).toFixed(0);
  return [
    {
      label: `${name}, ${seconds(timeMs)}; sha256sum and a stored ZIP, ${seconds(baseline)}`,
      value: ratio(timeMs, baseline),
      aim: "under 2 x",
    },
    {
      label: `${name}: memory that it takes`,
      value: `${highest(costs.map((cost) => cost.memoryBytes / 1e6))} MB`,
      aim: "under 300 MB",
    },
    {
      label: `${name}: longest pause of the event loop`,
      value: `${highest(costs.map((cost) => cost.longestPauseMs))} ms`,
      aim: "under 50 ms",
    },
  ];
}

async function createLargeGames(libraryPath: string): Promise<void> {
  for (let game = 0; game < 10; game += 1) {
    // Disc images are mostly packed already.
    const content = randomFillSync(Buffer.allocUnsafe(100 * 1024 * 1024));
    // One digit repeated gives a folder name of 40 characters: game 3 lies in forty threes. From
    // game 10 on the name would be 80 long.
    await writeNewFile(
      path.join(libraryPath, "roms", `${game}`.repeat(40), `Some Game ${game}.chd`),
      content,
    );
  }
}

async function createSmallGames(libraryPath: string): Promise<void> {
  for (let game = 0; game < 5_000; game += 1) {
    // Hexadecimal, filled up to 40 characters: game 255 becomes 38 zeros and "ff".
    const id = game.toString(16).padStart(40, "0");
    for (const relativePath of [
      `roms/${id}/Some Game ${game}.gb`,
      `save-states/${id}/some-core/slot-1.ss`,
      `save-states/${id}/some-core/slot-1.png`,
      `screenshots/${id}/Some Picture.png`,
      `core-data/saves/some-core/${id}/Some Game ${game}.srm`,
    ]) {
      // Half noise and half zeros, so that a file of 8 KiB can be packed to about half its size.
      // Five files for each of 5,000 games make 25,000 files, about 205 MB.
      const content = Buffer.concat([randomFillSync(Buffer.allocUnsafe(4096)), Buffer.alloc(4096)]);
      await writeNewFile(path.join(libraryPath, relativePath), content);
    }
  }
}

async function writeNewFile(filePath: string, content: Buffer): Promise<void> {
  await mkdir(path.dirname(filePath), { recursive: true });
  await writeFile(filePath, content);
}

async function backUp(
  folder: string,
  action: "export" | "import",
  profile: string,
): Promise<BackupCost> {
  const program = await forkLibraryProcess(
    path.join(import.meta.dirname, "backup-cost.ts"),
    path.join(folder, profile),
    action,
    path.join(folder, "All.rvbackup"),
  );
  // The forked script sends one message, its cost, and then exits by itself.
  const [cost] = await once(program, "message");
  return cost;
}

function timeCommand(command: string, args: string[]): number {
  // Writes out what earlier steps left in memory, so that the disk is not still busy with it while
  // the command is timed.
  execFileSync("sync");
  const start = performance.now();
  // `sha256sum` prints a line for each file, and 25,000 lines are more than the default buffer of
  // 1 MiB, at which the command would be ended with an error.
  execFileSync(command, args, { maxBuffer: 1e9 });
  return performance.now() - start;
}

function seconds(milliseconds: number): string {
  return `${(milliseconds / 1000).toFixed(2)} s`;
}
