import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";

const ticksPerSecond = 100;

/** Linux counts it finely enough for a minute's measurement; elsewhere there is no figure. */
export function readCpuSeconds(processId: number): number {
  if (process.platform !== "linux") return Number.NaN;
  const afterName = readFileSync(`/proc/${processId}/stat`, "utf8").split(") ").at(-1) ?? "";
  const [userTicks, systemTicks] = afterName.split(" ").slice(11, 13).map(Number);
  return ((userTicks ?? 0) + (systemTicks ?? 0)) / ticksPerSecond;
}

/**
 * Of the process and everything that it has started. What several of them share is split between
 * them on Linux; elsewhere each counts it whole.
 */
export function readMemoryMegabytes(processId: number): number {
  const processes = execFileSync("ps", ["-Ao", "pid=,ppid=,rss="], { encoding: "utf8" })
    .trim()
    .split("\n")
    .map((line) => line.trim().split(/\s+/).map(Number));
  const family = new Set([processId]);
  // A child may stand before its parent, so the list is gone through until nothing is added.
  for (let size = 0; size < family.size; ) {
    size = family.size;
    for (const [id = 0, parentId = 0] of processes) if (family.has(parentId)) family.add(id);
  }
  const kilobytes = processes
    .filter(([id = 0]) => family.has(id))
    .map(([id = 0, , memory = 0]) => readOwnShare(id) ?? memory);
  return kilobytes.reduce((sum, memory) => sum + memory, 0) / 1024;
}

function readOwnShare(processId: number): number | undefined {
  try {
    const memory = readFileSync(`/proc/${processId}/smaps_rollup`, "utf8");
    return Number(/^Pss: +(\d+)/m.exec(memory)?.[1]);
  } catch {
    return undefined;
  }
}
