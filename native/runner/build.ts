import { execFile } from "node:child_process";
import { chmod, copyFile, readFile, writeFile } from "node:fs/promises";
import path from "node:path";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";
import { inject } from "postject";
import { build } from "vite";
import { getNativePartPath, nativeParts } from "./src/core/native-parts.ts";

const releaseFolder = path.join(import.meta.dirname, "build", "release");

/** Gives the program's path. */
export async function buildRunner(outputFolder = releaseFolder): Promise<string> {
  await build({
    configFile: false,
    root: import.meta.dirname,
    logLevel: "warn",
    build: {
      emptyOutDir: true,
      outDir: outputFolder,
      ssr: path.join(import.meta.dirname, "src", "main.ts"),
      target: "node20",
      rolldownOptions: {
        output: { codeSplitting: false, entryFileNames: "runner.cjs", format: "cjs" },
      },
    },
    // Both bring files of their own, found in the node_modules of a folder above the bundle.
    ssr: { external: ["koffi", "7zip-bin"], noExternal: true },
  });
  await compileNativeParts(outputFolder);
  return process.platform === "win32"
    ? await writeWindowsProgram(path.join(outputFolder, "retrovane_runner.exe"))
    : await writeLauncher(path.join(outputFolder, "retrovane_runner"));
}

/** Without a compiler the runner does what it can in JavaScript, which costs some cores half their speed. */
export async function compileNativeParts(outputFolder: string): Promise<void> {
  // Where macOS has no compiler, its "cc" asks the user to install one.
  const compiler =
    process.platform === "darwin" ? "/Library/Developer/CommandLineTools/usr/bin/cc" : "cc";
  for (const part of nativeParts) {
    const source = path.join(import.meta.dirname, "src", "core", `${part}.c`);
    const target = getNativePartPath(outputFolder, part);
    try {
      await promisify(execFile)(compiler, ["-shared", "-fPIC", "-O2", "-o", target, source]);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
      console.log(
        "No C compiler found: some consoles will need more of the processor, and games with a clock of their own may drift apart when they are played together.",
      );
      return;
    }
  }
}

/** Starts the bundle beside it, with the Node on the search path. */
async function writeLauncher(launcherPath: string): Promise<string> {
  await writeFile(launcherPath, `#!/bin/sh\nexec node "$(dirname "$0")/runner.cjs"\n`);
  await chmod(launcherPath, 0o755);
  return launcherPath;
}

/** Windows starts no scripts: there, a copy of Node with one line inside starts the bundle. */
async function writeWindowsProgram(programPath: string): Promise<string> {
  const folder = path.dirname(programPath);
  const settings = { disableExperimentalSEAWarning: true, main: "start.cjs", output: "start.blob" };
  await writeFile(
    path.join(folder, settings.main),
    `require("node:module").createRequire(process.execPath)("./runner.cjs");\n`,
  );
  await writeFile(path.join(folder, "start.json"), JSON.stringify(settings));
  await promisify(execFile)(process.execPath, ["--experimental-sea-config", "start.json"], {
    cwd: folder,
  });
  await copyFile(process.execPath, programPath);
  await inject(programPath, "NODE_SEA_BLOB", await readFile(path.join(folder, settings.output)), {
    sentinelFuse: "NODE_SEA_FUSE_fce680ab2cc467b6e072b8b5df1996b2", // fixed by Node
  });
  return programPath;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) await buildRunner();
