import { getName } from "./app-paths.ts";

/** Ends the program, as Electron's does when it can't open a window. */
export function failToStart({ message }: Error): never {
  console.error(`${getName()} can't start. ${message}`);
  process.exit(1);
}
