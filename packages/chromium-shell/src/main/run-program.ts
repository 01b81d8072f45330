import { execFile } from "node:child_process";

export interface ProgramResult {
  /** Null when the program couldn't be started. */
  exitCode: number | null;
  output: string;
}

/** Never by way of a command shell: arguments arrive as they are. */
export function runProgram(
  [program = "", ...args]: string[],
  { input = "" } = {},
): Promise<ProgramResult> {
  return new Promise((resolve) => {
    const child = execFile(program, args, (error, output) => {
      const exitCode = error ? (typeof error.code === "number" ? error.code : null) : 0;
      resolve({ exitCode, output });
    });
    child.stdin?.on("error", () => {}).end(input);
  });
}
