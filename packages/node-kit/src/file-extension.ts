import path from "node:path";

/** Lower case, without the dot; empty for names like ".zip" and "readme". */
export function normalizeFileExtension(filePath: string): string {
  return path.extname(filePath).slice(1).toLowerCase();
}
