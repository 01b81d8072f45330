import { chmod, writeFile } from "node:fs/promises";
import path from "node:path";
import { pathToFileURL } from "node:url";
import { build } from "vite";

const releaseFolder = path.join(import.meta.dirname, "build", "release");

/** Starts the bundle beside it, with the Node on the search path. */
const launcher = `#!/bin/sh
exec node "$(dirname "$0")/runner.js"
`;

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
      rollupOptions: { output: { entryFileNames: "runner.js" } },
    },
    // Both bring files of their own, found in the node_modules of a folder above the bundle.
    ssr: { external: ["koffi", "7zip-bin"], noExternal: true },
  });
  const launcherPath = path.join(outputFolder, "retrovane_runner");
  await writeFile(launcherPath, launcher);
  await chmod(launcherPath, 0o755);
  return launcherPath;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) await buildRunner();
