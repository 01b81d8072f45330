/*
 * Compares scans of a library with what sha1sum, cp and find need for the same files. Each round
 * times the tools, removes the managed library and forks a process that scans several times: its
 * first result is a first scan, the others are rescans. A second part repeats the first scan with
 * small files and then times single changes. It takes over the folders that the first part leaves
 * behind, so the two cannot swap places or run at once.
 */
import { execFileSync } from "node:child_process";
import { randomFillSync } from "node:crypto";
import { once } from "node:events";
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { forkLibraryProcess } from "../library-process/fork-library.ts";
import { type Benchmark, type Measurement, median, ratio } from "./benchmark.ts";
import type { ChangeCost } from "./library-changes.ts";
import type { ScanCost } from "./library-scan.ts";

const rounds = 3;
/**
 * One first scan and five rescans, so three rounds yield 3 and 15 results.
 */
const scansPerRound = 6;

const consoles = [
  { extension: "nes", kilobytes: 128 },
  { extension: "gb", kilobytes: 256 },
  { extension: "sfc", kilobytes: 512 },
  { extension: "gba", kilobytes: 1024 },
];
/**
 * Four kinds make 4,700 files. The 100 discs add three files each, a cue sheet and two tracks,
 * which brings the collection to the 5,000 of the title.
 */
const cartridgesPerConsole = 1_175;
const smallCartridges = 5_000;
/** Each a cue sheet with two tracks. */
const discImages = 100;

const benchmark: Benchmark = {
  title: "Library of 5,000 files, beside the system's own tools on the same files",
  async run() {
    const userDataPath = await mkdtemp(path.join(tmpdir(), "retrovane-library-bench-"));
    try {
      return [...(await measure(userDataPath)), ...(await measureSmallFiles(userDataPath))];
    } finally {
      await rm(userDataPath, { recursive: true, force: true });
    }
  },
};

export default benchmark;

async function measure(userDataPath: string): Promise<Measurement[]> {
  const collectionPath = path.join(userDataPath, "watch-folder");
  const managedPath = path.join(userDataPath, "managed-library");
  const copyPath = path.join(userDataPath, "copy");
  await createCollection(collectionPath);

  const reading: number[] = [];
  const copying: number[] = [];
  const finding: number[] = [];
  const firstScans: ScanCost[] = [];
  const rescans: ScanCost[] = [];
  for (let round = 0; round < rounds; round += 1) {
    // Ending with a plus, find hands many files to each sha1sum, so the time goes into reading and
    // hashing and not into starting processes.
    reading.push(
      timeCommand("find", [collectionPath, "-type", "f", "-exec", "sha1sum", "{}", "+"]),
    );
    copying.push(timeCommand("cp", ["-r", collectionPath, copyPath]));
    // If the copy stayed, the next cp would put its files in a folder inside it instead of
    // creating it anew.
    await rm(copyPath, { recursive: true });
    // Without this, only the first round would have a true first scan. In that round there is
    // nothing to remove yet, hence the force option.
    await rm(managedPath, { recursive: true, force: true });
    const [first, ...others] = await scan(userDataPath);
    if (first) firstScans.push(first);
    rescans.push(...others);
    // Timed after the scans, since the managed library exists only then. A rescan is measured
    // against a plain walk through both folders.
    finding.push(timeCommand("find", [collectionPath, managedPath]));
  }

  // A first scan is compared with hashing plus copying: 4 s and 2 s make a baseline of 6 s, and a
  // scan of 7.5 s is then 1.25 times as long.
  const baseline = median(reading) + median(copying);
  const firstScan = median(firstScans.map((cost) => cost.timeMs));
  const rescan = median(rescans.map((cost) => cost.timeMs));
  const highest = (values: number[]) => Math.max(...values);
  return [
    {
      label: `First scan, ${seconds(firstScan)}; sha1sum and cp, ${seconds(baseline)}`,
      value: ratio(firstScan, baseline),
      aim: "under 1.3 x",
    },
    {
      label: `Rescan with nothing changed, ${seconds(rescan)}; find, ${seconds(median(finding))}`,
      value: ratio(rescan, median(finding)),
      aim: "under 3 x",
    },
    {
      label: "Bytes read by a rescan, the library's records included",
      value: `${highest(rescans.map((cost) => cost.bytesRead))}`,
      aim: "no game's content",
    },
    {
      label: "Longest pause of the event loop",
      value: `${highest([...firstScans, ...rescans].map((cost) => cost.longestPauseMs)).toFixed(0)} ms`,
      aim: "under 50 ms",
    },
    {
      label: "Peak memory",
      value: `${(highest(rescans.map((cost) => cost.peakMemoryBytes)) / 1e6).toFixed(0)} MB`,
    },
  ];
}

/** And what the user changes in a library of so many games. */
async function measureSmallFiles(userDataPath: string): Promise<Measurement[]> {
  const collectionPath = path.join(userDataPath, "watch-folder");
  const copyPath = path.join(userDataPath, "copy");
  await rm(collectionPath, { recursive: true });
  await createCartridges(collectionPath, [{ extension: "gb", kilobytes: 16 }], smallCartridges);
  const copying: number[] = [];
  const firstScans: number[] = [];
  for (let round = 0; round < rounds; round += 1) {
    // No force option here: the first part has left a managed library, and each round's scan
    // leaves one for the next. If it were absent, this would throw.
    await rm(path.join(userDataPath, "managed-library"), { recursive: true });
    const reading = timeCommand("find", [
      collectionPath,
      "-type",
      "f",
      "-exec",
      "sha1sum",
      "{}",
      "+",
    ]);
    // Here both tools are added up within a round, and the median is taken of the sums.
    copying.push(reading + timeCommand("cp", ["-r", collectionPath, copyPath]));
    await rm(copyPath, { recursive: true });
    const [first] = await scan(userDataPath);
    if (first) firstScans.push(first.timeMs);
  }
  // Works on the library that the last round's scan has left, with all its small files.
  const program = await forkLibraryProcess(
    path.join(import.meta.dirname, "library-changes.ts"),
    userDataPath,
  );
  const [changes]: [ChangeCost[]] = (await once(program, "message")) as [ChangeCost[]];
  // A set keeps the order of first appearance, so the results come in the order of the changes.
  // Edits and deletions have five costs each, of which the median counts; the other changes have
  // one.
  const names = [...new Set(changes.map(({ name }) => name))];
  const [firstScan, baseline] = [median(firstScans), median(copying)];
  return [
    {
      label: `First scan of files of 16 KB, ${seconds(firstScan)}; sha1sum and cp, ${seconds(baseline)}`,
      value: ratio(firstScan, baseline),
      aim: "under 3 x",
    },
    ...names.map((name) => {
      const costs = changes.filter((cost) => cost.name === name);
      return {
        label: `Longest pause of the event loop for ${name}, which takes ${seconds(median(costs.map(({ timeMs }) => timeMs)))}`,
        value: `${median(costs.map(({ longestPauseMs }) => longestPauseMs)).toFixed(0)} ms`,
        aim: "under 20 ms",
      };
    }),
  ];
}

async function createCollection(folderPath: string): Promise<void> {
  await createCartridges(folderPath, consoles, cartridgesPerConsole);
  for (let disc = 1; disc <= discImages; disc += 1) {
    const discPath = path.join(folderPath, "discs", `Disc Game ${disc}`);
    const tracks = [1, 2].map((track) => `Disc Game ${disc} (Track ${track}).bin`);
    await mkdir(discPath, { recursive: true });
    await writeFile(
      path.join(discPath, `Disc Game ${disc}.cue`),
      tracks.map((track) => `FILE "${track}" BINARY\n`).join(""),
    );
    // Two tracks of 2 MB each, written one after the other so that few buffers are held at once.
    for (const track of tracks) await writeFile(path.join(discPath, track), createContent(2_048));
  }
}

async function createCartridges(folderPath: string, kinds: typeof consoles, countOfEach: number) {
  for (const { extension, kilobytes } of kinds) {
    await mkdir(path.join(folderPath, extension), { recursive: true });
    for (let game = 1; game <= countOfEach; game += 1) {
      const name = `Some Game ${game} (Europe).${extension}`;
      await writeFile(path.join(folderPath, extension, name), createContent(kilobytes));
    }
  }
}

function createContent(kilobytes: number): Buffer {
  // The buffer starts out with whatever was in memory, but all of it is overwritten. Random bytes
  // give each file its own hash, so no two games look like duplicates.
  return randomFillSync(Buffer.allocUnsafe(kilobytes * 1024));
}

async function scan(userDataPath: string): Promise<ScanCost[]> {
  const program = await forkLibraryProcess(
    path.join(import.meta.dirname, "library-scan.ts"),
    userDataPath,
    String(scansPerRound),
  );
  const [costs] = await once(program, "message");
  return costs;
}

function timeCommand(command: string, args: string[]): number {
  // Writes still waiting for the disk are finished first, outside the time, so the command does
  // not pay for the files created before it.
  execFileSync("sync");
  const start = performance.now();
  // The tools print a line for each file, and output beyond this limit would make the call throw.
  execFileSync(command, args, { maxBuffer: 1e9 });
  return performance.now() - start;
}

function seconds(milliseconds: number): string {
  return `${(milliseconds / 1000).toFixed(2)} s`;
}
