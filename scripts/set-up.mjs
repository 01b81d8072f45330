// Plain JavaScript, because this runs before anything is installed.
import { spawn, spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { closeSync, existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { fileURLToPath } from "node:url";
import { waitForLock } from "./installation-lock.mjs";

const projectRoot = path.dirname(path.dirname(fileURLToPath(import.meta.url)));

const installedMark = path.join(projectRoot, "node_modules", ".installed-lock");
const isWindows = process.platform === "win32";

/**
 * For a shell with a process group of its own: ends the group once its input has ended, which it
 * does with this program, in whatever way. On Windows Ctrl+C reaches npm by itself.
 */
const endWithParent = "exec 4<&0; { cat <&4; kill -9 0; } & ";

export function requireNodeVersion(version = process.versions.node) {
  const [major, minor] = version.split(".").map(Number);
  if (major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)) return;
  console.error(`Needs Node 20.19, or 22.12 or newer. This is Node ${version}.`);
  process.exit(1);
}

export async function installPackages() {
  if (findInstallCommand() === undefined) return;
  const lock = await waitForLock(path.join(projectRoot, ".installation-lock"));
  // Another installation may have done it meanwhile.
  const command = findInstallCommand();
  if (command !== undefined) {
    console.log("Installing packages (once)...");
    rmSync(installedMark, { force: true });
    await runNpm(`${command} --no-audit --no-fund --loglevel=error`, lock);
    writeFileSync(installedMark, describeInstallation());
  }
  closeSync(lock);
}

export function runScript(name, args) {
  // Ctrl+C reaches the script too, which ends in its own time.
  process.on("SIGINT", () => {});
  const script = path.join(projectRoot, "scripts", `${name}.ts`);
  const { status } = spawnSync(process.execPath, ["--import", "tsx", script, ...args], {
    cwd: projectRoot,
    stdio: "inherit",
  });
  if (status !== 0) process.exit(status ?? 1);
}

function findInstallCommand() {
  if (!existsSync(installedMark) || !hasAllPackages()) return "ci";
  // What is whole is only brought up to date, which takes seconds.
  if (readFileSync(installedMark, "utf8") !== describeInstallation()) return "install --no-save";
  return undefined;
}

/** Packages bring programs of their own, made for one system. */
function describeInstallation() {
  const packages = readFileSync(path.join(projectRoot, "package-lock.json"));
  const hash = createHash("sha256").update(packages).digest("hex");
  return [hash, process.version, process.platform, process.arch].join(" ");
}

/** Looks for the packages that npm has noted as installed. */
function hasAllPackages() {
  const list = path.join(projectRoot, "node_modules", ".package-lock.json");
  if (!existsSync(list)) return false;
  const folders = Object.keys(JSON.parse(readFileSync(list, "utf8")).packages);
  return folders.every((folder) => existsSync(path.join(projectRoot, folder, "package.json")));
}

/** Keeps the lock for as long as npm works, also where that outlives this program. */
async function runNpm(command, lock) {
  const npm = spawn(`${isWindows ? "" : endWithParent}npm ${command}`, {
    cwd: projectRoot,
    detached: !isWindows,
    shell: true,
    stdio: ["pipe", "inherit", "inherit", lock],
  });
  const [status] = await once(npm, "exit");
  if (status !== 0) process.exit(status ?? 1);
}
