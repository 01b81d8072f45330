import {
  existsSync,
  readdirSync,
  readFileSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import type { DesktopShell } from "./desktop-shell.ts";

const root = path.dirname(import.meta.dirname);
const stampFile = path.join(root, "dist", "built-for");
const sources = ["src", "packages", "native", "scripts", "package-lock.json"];

/** Builds only when a source is newer than the last build for this shell. */
export async function buildIfNeeded(shell: DesktopShell): Promise<void> {
  if (isBuildCurrent(shell)) return;
  console.log("Building...");
  // Loaded only now: the build tools take longer to load than the application takes to start.
  const { buildApplication } = await import("./build.ts");
  await buildApplication(shell);
}

/** Counts from the start of the build, which may lack what was changed while it ran. */
export function stampBuild(shell: DesktopShell, startedAt: Date): void {
  writeFileSync(stampFile, shell);
  utimesSync(stampFile, startedAt, startedAt);
}

function isBuildCurrent(shell: DesktopShell): boolean {
  if (!existsSync(stampFile) || readFileSync(stampFile, "utf8") !== shell) return false;
  const builtAt = statSync(stampFile).mtimeMs;
  return sources.every((source) => newestChange(path.join(root, source)) < builtAt);
}

function newestChange(filePath: string): number {
  const file = statSync(filePath);
  if (!file.isDirectory()) return file.mtimeMs;
  return readdirSync(filePath)
    .filter((name) => name !== "node_modules" && name !== "build")
    .reduce((newest, name) => Math.max(newest, newestChange(path.join(filePath, name))), 0);
}
