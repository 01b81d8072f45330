/**
 * Compares what two players report about their setup and turns the first difference into a
 * sentence for them. Values must be strictly equal.
 */
export type Fingerprint = Record<string, string | number | null>;

const sentences: Record<string, string> = {
  cheatsHash: "Both players need the same cheats switched on.",
  contentHash: "The players have different versions of this game.",
  coreBuild: "The players have different versions of the emulator for this game.",
  coreId: "The players have different emulators for this game.",
  stateFormat: "The players have different versions of the emulator for this game.",
  systemDataHash: "The players have different system files for this console.",
  systemId: "The players have this game for different consoles.",
};

/** Why two players can't play together, or null when they can. */
export function findIncompatibility(one: Fingerprint, other: Fingerprint): string | null {
  // Versions of the desktop program may differ, so they are taken out on both sides.
  const { desktopVersion: _one, ...required } = one;
  const { desktopVersion: _other, ...given } = other;
  // Names from both sides count, so a field that only one player sends is a difference, even when
  // its value is null.
  const names = new Set([...Object.keys(required), ...Object.keys(given)]);
  const differing = [...names].find((name) => required[name] !== given[name]);
  if (differing === undefined) return null;
  return sentences[differing] ?? "The players need the same version of Retrovane.";
}
