import { readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { ControllerFamily } from "../packages/shared/src/input/controller-alias-catalog.ts";

// See docs/controller-database.md.
const source = process.argv[2];
if (!source) {
  console.error("Usage: npx tsx scripts/generate-controller-database.ts gamecontrollerdb.txt");
  process.exit(1);
}

/** The first rule that fits a pad's name decides which glyphs its buttons are shown with. */
const familyRules: [ControllerFamily, vendor: string, name: RegExp][] = [
  ["8bitdo", "c82d", /8bitdo/i],
  ["steam", "de28", /\bsteam\b/i],
  ["playstation", "4c05", /playstation|dual ?shock|dualsense|\bps[1-5x]?\b/i],
  ["nintendo", "7e05", /nintendo|switch|joy-?con|\bwii|game ?cube|famicom|\bs?nes\b|\bn64\b/i],
  ["xbox", "5e04", /x-?box|xinput|\bx?360\b/i],
];

function familyOf(guid: string, name: string): ControllerFamily {
  const vendor = guid.slice(8, 12);
  const rule =
    familyRules.find(([, ruleVendor]) => ruleVendor === vendor) ??
    familyRules.find(([, , namePattern]) => namePattern.test(name));
  return rule?.[0] ?? "generic";
}

// Other lines stay as empty ones, so that a line keeps its number.
const lines = readFileSync(source, "utf8")
  .trimEnd()
  .split(/\r?\n/)
  .map((line) => {
    const [guid = "", name = "", ...fields] = line.split(",");
    // The name "*" stands for any pad's own.
    if (!/^[0-9a-f]{32}$/i.test(guid) || name === "*") return "";
    // A direction is one side of an axis: with a whole one for each, Right would press Down.
    if (fields.some((field) => /^dp[a-z]+:a/.test(field))) return "";
    const mappings = fields.map((field) => field.trim()).filter((field) => field !== "");
    return [
      guid.toLowerCase(),
      familyOf(guid.toLowerCase(), name),
      name.trim(),
      ...mappings,
    ].join();
  });

const entries = lines.filter((line) => line !== "");
if (entries.length === 0) throw new Error(`${source} holds no controller mappings.`);

const text = lines.join("\n").replace(/[`\\$]/g, "\\$&");
writeFileSync(
  path.join(import.meta.dirname, "../packages/shared/src/input/controller-database.generated.ts"),
  `// Made by scripts/generate-controller-database.ts from the SDL game controller database,
// https://github.com/gabomdq/SDL_GameControllerDB, under the zlib licence.
// A function, so that the text costs nothing before its first use.
export const readControllerDatabase = () => \`${text}\`;
`,
);
console.log(`${entries.length} controller mappings written.`);
