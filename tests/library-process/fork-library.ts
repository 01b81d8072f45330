import { type ChildProcess, fork } from "node:child_process";
import path from "node:path";
import { writeFileAtomically } from "@retrovane/node-kit/atomic-file";
import { build, type Rolldown } from "vite";

/** Below `node_modules`, where programs find the packages that aren't bundled. */
const outputFolder = path.resolve("node_modules", ".cache", "library-process");
const builds = new Map<string, Promise<string>>();

/** Runs a program that uses the library on its own user-data folder, without a shell. */
export async function forkLibraryProcess(
  programPath: string,
  userDataPath: string,
  ...args: string[]
): Promise<ChildProcess> {
  const built = builds.get(programPath) ?? buildProgram(programPath);
  builds.set(programPath, built);
  const env = { ...process.env, LIBRARY_USER_DATA: userDataPath };
  return fork(await built, args, { env, execArgv: [] });
}

/** Compiled once, as some programs are started a hundred times. */
async function buildProgram(programPath: string): Promise<string> {
  const output = await build({
    configFile: false,
    logLevel: "error",
    resolve: { alias: { electron: path.join(import.meta.dirname, "electron.ts") } },
    build: {
      ssr: programPath,
      rolldownOptions: { output: { codeSplitting: false } },
      write: false,
    },
  });
  const [program] = (output as Rolldown.RolldownOutput).output;
  const builtPath = path.join(outputFolder, `${path.parse(programPath).name}.mjs`);
  await writeFileAtomically(builtPath, program.code);
  return builtPath;
}
