/*
 * Copies an event's payload into a smaller one that holds plain values, short texts, short lists
 * and shallow objects. Two functions call each other down the tree and pass the depth along, which
 * also ends the walk in an object that contains itself.
 */
import { cutPrivatePaths } from "../observability/cut-private-paths.ts";

const longestText = 240;
const longestList = 25;
const deepestLevel = 4;
const pathNames = new Set([
  "absolutepath",
  "directory",
  "filepath",
  "folder",
  "path",
  "romfilepath",
  "rompath",
  "screenshotfilepath",
  "sourcefilepath",
  "sourcepath",
]);

/** What may leave the computer of an event: little, and never where something lies on the disk. */
export function sanitizeDesktopTelemetryPayload(payload: object): Record<string, unknown> {
  return sanitizeMembers(payload, 0);
}

function sanitizeTelemetryValue(value: unknown, depth: number): unknown {
  if (typeof value === "boolean" || typeof value === "number") return value;
  if (typeof value === "string") {
    // Paths go first, so that the length limit can't cut one in half before it is recognised. A
    // shortened text has up to 243 characters, dots included.
    const text = cutPrivatePaths(value);
    return text.length > longestText ? `${text.slice(0, longestText)}...` : text;
  }
  // Only objects and lists are lost to the depth: at level 4 a text still stays, while an object
  // becomes null, as undefined does.
  if (typeof value !== "object" || value === null || depth >= deepestLevel) return null;
  if (!Array.isArray(value)) return sanitizeMembers(value, depth);
  return value.slice(0, longestList).map((entry) => sanitizeTelemetryValue(entry, depth + 1));
}

function sanitizeMembers(value: object, depth: number): Record<string, unknown> {
  // Names are compared without signs or case, so "file_path" and "romPath" are both dropped with
  // their values, while "fileName" stays.
  return Object.fromEntries(
    Object.entries(value)
      .filter(([name]) => !pathNames.has(name.replace(/[^A-Za-z0-9]/g, "").toLowerCase()))
      .map(([name, member]) => [name, sanitizeTelemetryValue(member, depth + 1)]),
  );
}
