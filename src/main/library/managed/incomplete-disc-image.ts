import path from "node:path";

const maximumNamedPaths = 5;

export function failWhenIncomplete(reason: string, paths: readonly string[]): void {
  if (paths.length === 0) return;
  const plural = paths.length > 1 ? "s" : "";
  const more = paths.length > maximumNamedPaths ? ", ..." : "";
  const named = paths.slice(0, maximumNamedPaths).join(", ");
  throw new Error(`Disc image import is incomplete. ${reason}${plural}: ${named}${more}`);
}

/** Whoever writes a sheet could otherwise have any of the user's files copied, and later shared. */
export function refuseStrayFile(sheetName: string, filePath: string): never {
  throw new Error(
    `"${sheetName}" needs "${path.basename(filePath)}" from another folder. Put the game's files into one folder and import it again.`,
  );
}
