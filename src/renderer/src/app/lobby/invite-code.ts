export const inviteCodeLength = 6;
export const inviteCodeSplitIndex = 4;

/** The bare characters; everything else is dropped, never refused. */
export function normalizeNetplayInviteCodeCharacters(text: string): string {
  return text
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, "")
    .slice(0, inviteCodeLength);
}

/** As it is shown and sent: "ABCD-EF". */
export function formatNetplayInviteCodeInput(text: string): string {
  const characters = normalizeNetplayInviteCodeCharacters(text);
  if (characters.length <= inviteCodeSplitIndex) return characters;
  return `${characters.slice(0, inviteCodeSplitIndex)}-${characters.slice(inviteCodeSplitIndex)}`;
}

export function isNetplayInviteCodeComplete(text: string): boolean {
  return normalizeNetplayInviteCodeCharacters(text).length === inviteCodeLength;
}

/** What stands from start to end makes way for the inserted text. */
export function replaceNetplayInviteCodeCharacters(
  value: string,
  start: number,
  end: number,
  inserted: string,
): string {
  const characters = normalizeNetplayInviteCodeCharacters(value);
  const from = Math.min(Math.max(start, 0), inviteCodeLength);
  return formatNetplayInviteCodeInput(
    characters.slice(0, from) +
      normalizeNetplayInviteCodeCharacters(inserted) +
      characters.slice(Math.max(end, from)),
  );
}
