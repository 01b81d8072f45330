import { longestTag, maxTags, reservedTag } from "@retrovane/shared/emulation";

/** Empty for what can't be a tag. */
export function normalizeTag(text: string): string {
  const tag = text.trim().replace(/\s+/g, " ").slice(0, longestTag);
  return isReservedTag(tag) ? "" : tag;
}

export function isReservedTag(tag: string): boolean {
  return tag.trim().toLocaleLowerCase() === reservedTag;
}

export function splitDraftTags(text: string): string[] {
  return text.split(",").map(normalizeTag).filter(Boolean);
}

/** Those that are there already, in whatever case, aren't added again. */
export function addTags(tags: readonly string[], added: readonly string[]): string[] {
  const next = [...tags];
  for (const tag of added) {
    if (next.length >= maxTags) break;
    const isKnown = next.some((known) => known.toLocaleLowerCase() === tag.toLocaleLowerCase());
    if (!isKnown) next.push(tag);
  }
  return next;
}
