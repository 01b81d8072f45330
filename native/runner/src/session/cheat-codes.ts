import type { CheatSet } from "@retrovane/shared/cheats";

/** One code for each set that is switched on, in the form that cores take. */
export function createCheatCodes(cheatSets: readonly CheatSet[]): string[] {
  return cheatSets
    .filter((set) => set.enabled)
    .map(({ lines, platformId }) => {
      return (platformId === "gba" ? lines.flatMap(writeOutShortForm) : lines).join("+");
    });
}

/**
 * Cores cut Game Boy Advance codes at a fixed length, which loses the short form "address:value".
 * The long form says the same for one or two bytes at a time.
 */
function writeOutShortForm(line: string): string[] {
  const [, address, value] = /^0([0-9A-F]{7}):((?:[0-9A-F]{2}){1,4})$/i.exec(line) ?? [];
  if (!address || !value) return [line];
  const codes: string[] = [];
  for (
    let rest = value, at = Number.parseInt(address, 16);
    rest;
    rest = rest.slice(0, -4), at += 2
  ) {
    const part = rest.slice(-4);
    const kind = part.length === 2 ? "3" : "8";
    codes.push(`${kind}${at.toString(16).padStart(7, "0")} ${part.padStart(4, "0")}`.toUpperCase());
  }
  return codes;
}
