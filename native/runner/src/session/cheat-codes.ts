import type { CheatSet } from "@retrovane/shared/cheats";

/** On these consoles each line is a code of its own; on the others those of a set belong together. */
const singleLinePlatformIds = ["nes", "snes", "genesis", "sms", "gg"];
/** The cores of these consoles crash on a longer text. */
const longestLineBytes = 255;

/** The codes of all sets that are switched on, in the form that cores take. */
export function createCheatCodes(cheatSets: readonly CheatSet[]): string[] {
  return cheatSets
    .filter((set) => set.enabled)
    .flatMap(({ lines, platformId }) =>
      singleLinePlatformIds.includes(platformId)
        ? lines.filter((line) => Buffer.byteLength(line) <= longestLineBytes)
        : lines.flatMap((line) => toLongForm(line, platformId)).join("+"),
    );
}

/** Cores misread the short form "address:value" of these consoles, but not its long forms. */
function toLongForm(line: string, platformId: string): string[] {
  const [address = "", value = ""] = line.toUpperCase().split(":");
  if (!/^([0-9A-F]{2}){1,4}$/.test(value)) return [line];
  if (platformId === "gba" && /^0[0-9A-F]{7}$/.test(address)) {
    return writeToGameBoyAdvance(Number.parseInt(address, 16), value);
  }
  const isGameBoy = platformId === "gb" || platformId === "gbc";
  if (isGameBoy && value.length === 2 && /^[0-9A-F]{4}$/.test(address)) {
    return [`01${value}${address.slice(2)}${address.slice(0, 2)}`];
  }
  return [line];
}

/** Two bytes at a time, the lower ones first. */
function writeToGameBoyAdvance(address: number, value: string): string[] {
  const bytes = value.slice(-4);
  const kind = bytes.length === 2 ? "3" : "8";
  const place = address.toString(16).toUpperCase().padStart(7, "0");
  const code = `${kind}${place} ${bytes.padStart(4, "0")}`;
  const rest = value.slice(0, -4);
  return rest ? [code, ...writeToGameBoyAdvance(address + 2, rest)] : [code];
}
