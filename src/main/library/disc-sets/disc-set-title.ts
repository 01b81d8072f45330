export interface ParsedDiscSetTitle {
  discNumber: number;
  /** Without the disc marker. */
  displayTitle: string;
  /** Equal for the discs of one set. */
  groupKey: string;
}

const discMarker =
  /(?:^|[\s._-])[[(]?\s*(?:disc|disk|cd)\s*(\d+|[ivxlcdm]+)\s*[\])]?(?=$|[\s._)-])/i;
const everyDiscMarker = new RegExp(discMarker, "gi");

const romanNumeralValues: Record<string, number> = {
  i: 1,
  v: 5,
  x: 10,
  l: 50,
  c: 100,
  d: 500,
  m: 1000,
};

export function parseDiscSetTitleFromPathLike(pathLike: string): ParsedDiscSetTitle | undefined {
  const discNumber = parseDiscNumberFromPathLike(pathLike);
  if (discNumber === undefined) return undefined;
  const displayTitle = normalizeDiscSetTitleFromPathLike(pathLike);
  if (displayTitle === undefined) return undefined;
  return { discNumber, displayTitle, groupKey: createDiscSetGroupKey(displayTitle) };
}

export function parseDiscNumberFromPathLike(pathLike: string): number | undefined {
  const number = discMarker.exec(readBaseName(pathLike))?.[1];
  if (number === undefined) return undefined;
  return /^\d/.test(number) ? Number.parseInt(number, 10) : parseRomanNumeral(number);
}

export function normalizeDiscSetTitleFromPathLike(pathLike: string): string | undefined {
  const baseName = readBaseName(pathLike);
  if (!discMarker.test(baseName)) return undefined;
  const title = baseName
    .replace(everyDiscMarker, " ")
    .replace(/[_-]+/g, " ")
    .replace(/\s+/g, " ")
    .replaceAll(" )", ")")
    .replaceAll("( ", "(")
    .replace(/(?<![\s._-])[\s._-]+$/, "")
    .trim();
  return title || undefined;
}

/** Empty when the title says nothing: such a key equals no other. */
export function createDiscSetGroupKey(displayTitle: string): string {
  return displayTitle
    .normalize()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\p{S}]+/gu, " ")
    .trim();
}

export function hasOnlyLatinLetters(title: string): boolean {
  return !/[^\p{Script=Latin}\P{L}]/u.test(title);
}

/** As stored by versions that took titles without Latin letters for the same. */
export function createFormerDiscSetGroupKey(displayTitle: string): string {
  return displayTitle
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, " ")
    .trim();
}

/** Lenient: "IIX" reads as 8. */
export function parseRomanNumeral(text: string): number | undefined {
  let total = 0;
  let lastAdded = 0;
  for (const letter of [...text.toLowerCase()].reverse()) {
    const value = romanNumeralValues[letter];
    if (value === undefined) return undefined;
    if (value < lastAdded) {
      total -= value;
    } else {
      total += value;
      lastAdded = value;
    }
  }
  return total >= 1 ? total : undefined;
}

/** With single blanks: searching through long runs of them takes time that grows with their square. */
function readBaseName(pathLike: string): string {
  const lastSegment = pathLike.replaceAll("\\", "/").split("/").at(-1) ?? "";
  const dot = lastSegment.lastIndexOf(".");
  return (dot > 0 ? lastSegment.slice(0, dot) : lastSegment).replace(/\s+/g, " ");
}
