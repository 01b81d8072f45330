import path from "node:path";

// Ours, and those of the atomic file writer.
const temporaryNames = [
  /\.tmp-(?<processId>\d+)-(?<time>\d+)(-\d+)?$/,
  /^\..+\.(?<processId>\d+)\.(?<time>\d+)\.[0-9a-f-]{36}\.tmp$/,
];

let count = 0;

/**
 * A name beside the destination, unlike any other of this process. Its time is never ahead, or the next
 * process could take it for one of its own.
 */
export function createTemporaryPath(destinationPath: string): string {
  count += 1;
  const { dir, base } = path.parse(destinationPath);
  // The destination's name may be as long as the file system allows.
  return path.join(dir, `${base.slice(0, 70)}.tmp-${process.pid}-${Date.now()}-${count}`);
}

export function isTemporaryName(name: string): boolean {
  return readOrigin(name) !== undefined;
}

/** True for what an earlier process left behind, also when this one has got its id. */
export function isLeftoverTemporaryName(
  name: string,
  isRunning: (processId: number) => boolean = () => false,
): boolean {
  const origin = readOrigin(name);
  // The runner may have begun a file since this process started.
  if (!origin || origin.time >= performance.timeOrigin) return false;
  return origin.processId === process.pid || !isRunning(origin.processId);
}

function readOrigin(name: string): { processId: number; time: number } | undefined {
  for (const pattern of temporaryNames) {
    const groups = pattern.exec(name)?.groups;
    if (groups) return { processId: Number(groups.processId), time: Number(groups.time) };
  }
  return undefined;
}

/** macOS keeps "._Game.gba" beside "Game.gba" on foreign disks and in ZIP files. */
export function isResourceFork(fileName: string): boolean {
  return fileName.startsWith("._");
}
