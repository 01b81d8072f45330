/**
 * Describes an invitation by email and checks the recipient's address.
 */
export interface DesktopNetplayInviteEmailRequest {
  gameTitle: string;
  inviteCode: string;
  recipientEmail: string;
  systemName: string;
}

export const desktopNetplayInviteEmailMaxLength = 254;

export function normalizeDesktopNetplayInviteEmail(text: string): string {
  return text.trim();
}

/**
 * Surrounding blanks don't count towards the limit. The pattern wants one @ and a dot inside the
 * domain.
 */
export function isValidDesktopNetplayInviteEmail(text: string): boolean {
  const address = normalizeDesktopNetplayInviteEmail(text);
  return (
    address.length <= desktopNetplayInviteEmailMaxLength &&
    /^[^\s@<>]+@[^\s@<>]+\.[^\s@<>]+$/.test(address)
  );
}
