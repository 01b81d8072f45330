import { existsSync } from "node:fs";
import path from "node:path";
import koffi, { type LibraryHandle } from "koffi";

export type NativePart = "button-answers" | "core-clock";

/** In C, since cores call them on their own threads. */
export const nativeParts: readonly NativePart[] =
  process.platform === "linux" ? ["button-answers", "core-clock"] : ["button-answers"];

export function getNativePartPath(folderPath: string, part: NativePart): string {
  return path.join(folderPath, `${part}.lib`);
}

/**
 * The build puts it beside the program where there is a compiler. It has to be held as long as
 * cores may call it, since it would else be unloaded.
 */
export function loadNativePart(
  part: NativePart,
  folderPath = import.meta.dirname,
): LibraryHandle | null {
  const filePath = getNativePartPath(folderPath, part);
  return existsSync(filePath) ? koffi.load(filePath) : null;
}
