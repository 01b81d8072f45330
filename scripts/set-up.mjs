// Plain JavaScript, because this runs before anything is installed.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { fileURLToPath } from "node:url";

export const projectRoot = path.dirname(path.dirname(fileURLToPath(import.meta.url)));

const installedMark = path.join(projectRoot, "node_modules", ".installed-lock");

export function requireNodeVersion(version = process.versions.node) {
  const [major, minor] = version.split(".").map(Number);
  if (major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)) return;
  console.error(`Needs Node 20.19, or 22.12 or newer. This is Node ${version}.`);
  process.exit(1);
}

export function installPackages() {
  const lock = readFileSync(path.join(projectRoot, "package-lock.json"));
  const hash = createHash("sha256").update(lock).digest("hex");
  // Packages bring programs of their own, made for one system.
  const wanted = [hash, process.version, process.platform, process.arch].join(" ");
  if (existsSync(installedMark) && readFileSync(installedMark, "utf8") === wanted) return;
  console.log("Installing packages (once)...");
  // What is whole is only brought up to date, which takes seconds.
  const command = existsSync(installedMark) ? ["install", "--no-save"] : ["ci"];
  rmSync(installedMark, { force: true });
  run("npm", [...command, "--no-audit", "--no-fund", "--loglevel=error"]);
  writeFileSync(installedMark, wanted);
}

export function runScript(name, args) {
  // Ctrl+C reaches the script too, which ends in its own time.
  process.on("SIGINT", () => {});
  run(process.execPath, [
    "--import",
    "tsx",
    path.join(projectRoot, "scripts", `${name}.ts`),
    ...args,
  ]);
}

function run(command, args) {
  const { status, signal, error } = spawnSync(command, args, {
    cwd: projectRoot,
    stdio: "inherit",
    shell: process.platform === "win32" && command === "npm",
  });
  if (error) {
    console.error(`Needs ${command}, which can't be run here: ${error.message}`);
    process.exit(1);
  }
  if (status !== 0) process.exit(signal ? 1 : (status ?? 1));
}
