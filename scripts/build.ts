/*
 * Builds the back end, the bridge, the page and the native runner side by side, the first three
 * into folders of their own in dist. The shell decides what an import of electron leads to, so
 * commonConfig and shellPackage have to agree on it. A run starts by deleting dist and ends with
 * the stamp that tells later runs whether the build is still current.
 */
import { rmSync } from "node:fs";
import path from "node:path";
import react from "@vitejs/plugin-react";
import { build, type InlineConfig } from "vite";
import { buildRunner } from "../native/runner/build.ts";
import { stampBuild } from "./build-freshness.ts";
import { createBuildConstants, identifyScripts } from "./build-identity.ts";
import { type DesktopShell, hasElectron } from "./desktop-shell.ts";
import { setPagePolicy } from "./page-policy.ts";

const root = path.dirname(import.meta.dirname);
const outputDirectory = path.join(root, "dist");

/** Programs inside these packages are found beside their code, so they stay where npm put them. */
const unbundledPackages = ["7zip-bin", "koffi", "sharp"];

export async function buildApplication(
  shell: DesktopShell = hasElectron() ? "electron" : "chromium",
): Promise<void> {
  const startedAt = new Date();
  // This takes the old stamp away too, so a build that fails midway is not taken for a current
  // one.
  rmSync(outputDirectory, { recursive: true, force: true });
  // Tests build it too, and would get React's slow development version.
  const { NODE_ENV } = process.env;
  process.env.NODE_ENV = "production";
  try {
    await Promise.all([buildBackEnd(shell), buildBridge(shell), buildPage(), buildRunner()]);
  } finally {
    // Assigning undefined would store the text "undefined", so a variable that was unset is
    // deleted.
    if (NODE_ENV === undefined) delete process.env.NODE_ENV;
    else process.env.NODE_ENV = NODE_ENV;
  }
  stampBuild(shell, startedAt);
}

/**
 * Dependencies are bundled in too, except the external ones, which are still required at run time.
 */
async function buildBackEnd(shell: DesktopShell): Promise<void> {
  await build({
    ...commonConfig(shell, "main"),
    define: createBuildConstants(),
    build: {
      ...commonOutput("main"),
      ssr: path.join(root, "src", "main", "index.ts"),
      target: "node20",
      // Starts sooner than an ES module.
      rolldownOptions: {
        output: { format: "cjs", chunkFileNames: "[name].cjs", entryFileNames: "index.cjs" },
      },
    },
    ssr: { noExternal: true, external: [...unbundledPackages, ...shellPackage(shell)] },
  });
}

async function buildBridge(shell: DesktopShell): Promise<void> {
  await build({
    ...commonConfig(shell, "page"),
    build: {
      ...commonOutput("preload"),
      lib: { entry: path.join(root, "src", "bridge", "index.ts"), formats: ["cjs"] },
      rolldownOptions: {
        external: shellPackage(shell),
        output: { entryFileNames: "index.cjs" },
      },
    },
  });
}

/**
 * The relative base lets the page find its files wherever it is loaded from. Hidden source maps
 * are written without a reference to them in the scripts.
 */
async function buildPage(): Promise<void> {
  await build({
    configFile: false,
    logLevel: "warn",
    root: path.join(root, "src", "renderer"),
    base: "./",
    plugins: [react(), identifyScripts(), setPagePolicy()],
    build: {
      // Read from the disk, where one large file costs less than many small ones.
      chunkSizeWarningLimit: 2000,
      emptyOutDir: true,
      outDir: path.join(outputDirectory, "renderer"),
      sourcemap: "hidden",
    },
  });
}

function commonConfig(shell: DesktopShell, side: "main" | "page"): InlineConfig {
  // Under Chromium, code that imports electron gets the shell's own main or page module instead.
  const alias = { electron: `@retrovane/chromium-shell/${side}` };
  return {
    configFile: false,
    logLevel: "warn",
    plugins: [identifyScripts()],
    root,
    resolve: { alias: shell === "chromium" ? alias : {} },
  };
}

function commonOutput(directory: string) {
  return {
    emptyOutDir: true,
    minify: false,
    outDir: path.join(outputDirectory, directory),
    sourcemap: true,
  };
}

/**
 * Electron supplies this module itself at run time. Under Chromium the alias has already replaced
 * it, so there is nothing to leave out.
 */
function shellPackage(shell: DesktopShell): string[] {
  return shell === "electron" ? ["electron"] : [];
}

// Only when run directly: buildIfNeeded imports this module and calls buildApplication itself.
if (process.argv[1] === import.meta.filename) await buildApplication();
