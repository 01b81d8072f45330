import { execFile } from "node:child_process";

export interface ProgramResult {
  /** Null when the program couldn't be started. */
  exitCode: number | null;
  output: string;
}

/**
 * Never by way of a command shell: arguments arrive as they are. The program ends with the
 * application, so that no dialog stays behind.
 */
export function runProgram(
  [program = "", ...args]: string[],
  { input = "" } = {},
): Promise<ProgramResult> {
  return new Promise((resolve) => {
    const child = execFile(
      program,
      args,
      { maxBuffer: Number.POSITIVE_INFINITY },
      (error, output) => {
        process.off("exit", end);
        const exitCode = error ? (typeof error.code === "number" ? error.code : null) : 0;
        resolve({ exitCode, output });
      },
    );
    const end = () => child.kill();
    process.once("exit", end);
    child.stdin?.on("error", () => {}).end(input);
  });
}
