import { type ChildProcess, fork } from "node:child_process";
import path from "node:path";

/** Runs a program that uses `createLibrary` on its own user-data folder, without a shell. */
export function forkLibraryProcess(
  programPath: string,
  userDataPath: string,
  ...args: string[]
): ChildProcess {
  return fork(programPath, args, {
    env: {
      ...process.env,
      LIBRARY_USER_DATA: userDataPath,
      TSX_TSCONFIG_PATH: path.join(import.meta.dirname, "tsconfig.json"),
    },
    execArgv: ["--import", "tsx"],
  });
}
