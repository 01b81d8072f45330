/** Most disks take 255: an extension and a number may follow. */
const longestFileNameBytes = 240;

const reservedCharacters = /[<>:"/\\|?*\u0000-\u001f]/g;

/** The one test for an id from outside that is about to become a path segment. */
export function isSafePathSegment(value: unknown): value is string {
  return (
    typeof value === "string" &&
    value !== "" &&
    value !== "." &&
    !value.includes("..") &&
    !/[/\\]/.test(value)
  );
}

/** For every id that becomes a folder or file name; none can mean the folder itself or the one above. */
export function sanitizePathSegment(id: string): string {
  const segment = id.replace(/[^A-Za-z0-9._-]/g, "_");
  return ["", ".", ".."].includes(segment) ? "default" : segment;
}

/** For file names that the user's own files bring along. */
export function sanitizeManagedFileName(fileName: string): string {
  return sanitizeFileName(fileName, "rom.bin");
}

/** Reserved characters become underscores; `fallback` stands in for an empty name. */
export function sanitizeFileName(name: string, fallback: string): string {
  return name.replace(reservedCharacters, "_").replace(/\s+/g, " ").trim() || fallback;
}

/** For names made of titles: reserved characters and runs of dots disappear. */
export function sanitizeTitleAsFileName(title: string): string {
  return title
    .replace(reservedCharacters, " ")
    .replace(/\.{2,}/g, ".")
    .replace(/\s+/g, " ")
    .trim()
    .replace(/^\.+/, "")
    .trim();
}

/** Cuts the name, never its suffix, to a length that any disk takes. */
export function fitFileName(name: string, longestLength: number, suffix = ""): string {
  const longest = Math.min(longestLength, longestFileNameBytes);
  let start = name.slice(0, Math.max(longest - suffix.length, 0));
  while (Buffer.byteLength(start + suffix) > longestFileNameBytes) start = start.slice(0, -1);
  // The cut may have left half an emoji.
  return start.replace(/[\s\p{Surrogate}]+$/u, "") + suffix;
}
