export interface DesktopGamerTag {
  /** As the player writes it. */
  gamerTag: string;
  /** In lower case: tags that differ only in case are the same. */
  normalizedGamerTag: string;
}

export type DesktopGamerTagValidation =
  | { ok: true; value: DesktopGamerTag }
  | { error: "empty" | "length" | "characters" | "reserved"; ok: false };

export const reservedGamerTags: readonly string[] = [
  "admin",
  "administrator",
  "guest",
  "host",
  "mod",
  "moderator",
  "player",
  "player 1",
  "player 2",
  "player 3",
  "player 4",
  "retro vane",
  "retrovane",
  "support",
  "system",
];

export const longestGamerTag = 24;

export function validateDesktopGamerTag(text: string): DesktopGamerTagValidation {
  const gamerTag = text.trim().replace(/\s+/g, " ");
  const normalizedGamerTag = gamerTag.toLowerCase();
  const characterCount = [...gamerTag].length;
  if (characterCount === 0) return { error: "empty", ok: false };
  if (characterCount < 3 || characterCount > longestGamerTag) return { error: "length", ok: false };
  if (!/^[A-Za-z0-9._-]+$/.test(gamerTag)) return { error: "characters", ok: false };
  if (reservedGamerTags.includes(normalizedGamerTag)) return { error: "reserved", ok: false };
  return { ok: true, value: { gamerTag, normalizedGamerTag } };
}

/** The tag when it may be used, else null. */
export function normalizeOptionalDesktopGamerTag(value: unknown): DesktopGamerTag | null {
  if (typeof value !== "string") return null;
  const validation = validateDesktopGamerTag(value);
  return validation.ok ? validation.value : null;
}

/** The installation's tag at the maker's service; all null when it has none. */
export interface DesktopGamerTagSnapshot {
  gamerTag: string | null;
  normalizedGamerTag: string | null;
  updatedAt: string | null;
}

export interface DesktopGamerTagAvailabilitySnapshot extends DesktopGamerTag {
  available: boolean;
}
