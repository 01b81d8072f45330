const maximumNamedPaths = 5;

export function failWhenIncomplete(reason: string, paths: readonly string[]): void {
  if (paths.length === 0) return;
  const plural = paths.length > 1 ? "s" : "";
  const more = paths.length > maximumNamedPaths ? ", ..." : "";
  const named = paths.slice(0, maximumNamedPaths).join(", ");
  throw new Error(`Disc image import is incomplete. ${reason}${plural}: ${named}${more}`);
}
