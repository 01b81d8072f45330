import { chmod, mkdir, writeFile } from "node:fs/promises";
import path from "node:path";
import { pathToFileURL } from "node:url";
import { build } from "vite";

const outputFolder = path.join(import.meta.dirname, "build", "release");

/** Starts the bundle beside it, with the Node on the search path. */
const launcher = `#!/bin/sh
exec node "$(dirname "$0")/runner.js"
`;

export async function buildRunner(): Promise<void> {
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
  await mkdir(outputFolder, { recursive: true });
  const launcherPath = path.join(outputFolder, "retrovane_runner");
  await writeFile(launcherPath, launcher);
  await chmod(launcherPath, 0o755);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) await buildRunner();
