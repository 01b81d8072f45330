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
const gameCount = 10;
const gameByteLength = 100 * 1024 * 1024;

const benchmark: Benchmark = {
  title: "Backup of 1 GB, beside the system's own tools on the same files",
  async run() {
    const folder = await mkdtemp(path.join(tmpdir(), "retrovane-backup-bench-"));
    try {
      return await measure(folder);
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  },
};

export default benchmark;

async function measure(folder: string): Promise<Measurement[]> {
  const romsPath = path.join(folder, "old", "managed-library", "roms");
  await createGames(romsPath);
  const baselines: number[] = [];
  const exports: BackupCost[] = [];
  const imports: BackupCost[] = [];
  for (let round = 0; round < rounds; round += 1) {
    const zipPath = path.join(folder, "stored.zip");
    baselines.push(
      timeCommand("find", [romsPath, "-type", "f", "-exec", "sha256sum", "{}", "+"]) +
        timeCommand("zip", ["-0", "-q", "-r", zipPath, romsPath]),
    );
    await rm(zipPath);
    // The first backup has more to find out than later ones.
    await rm(path.join(folder, "old", "managed-library", "metadata"), {
      force: true,
      recursive: true,
    });
    exports.push(await backUp(folder, "export", "old"));
    imports.push(await backUp(folder, "import", "new"));
    await rm(path.join(folder, "new"), { recursive: true });
  }
  return [...describe("Export", exports, baselines), ...describe("Import", imports, baselines)];
}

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

async function createGames(romsPath: string): Promise<void> {
  for (let game = 0; game < gameCount; game += 1) {
    const folderPath = path.join(romsPath, `${game}`.repeat(40));
    await mkdir(folderPath, { recursive: true });
    // Disc images are mostly packed already.
    const content = randomFillSync(Buffer.allocUnsafe(gameByteLength));
    await writeFile(path.join(folderPath, `Some Game ${game}.chd`), content);
  }
}

async function backUp(
  folder: string,
  action: "export" | "import",
  profile: string,
): Promise<BackupCost> {
  const program = forkLibraryProcess(
    path.join(import.meta.dirname, "backup-cost.ts"),
    path.join(folder, profile),
    action,
    path.join(folder, "All.rvbackup"),
  );
  const [cost] = await once(program, "message");
  return cost;
}

function timeCommand(command: string, args: string[]): number {
  execFileSync("sync");
  const start = performance.now();
  execFileSync(command, args, { maxBuffer: 1e9 });
  return performance.now() - start;
}

function seconds(milliseconds: number): string {
  return `${(milliseconds / 1000).toFixed(2)} s`;
}
