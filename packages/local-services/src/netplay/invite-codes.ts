import { randomInt } from "node:crypto";

/** Without those that are easily mistaken for each other. */
const letters = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";

export function createInviteCode(): string {
  const code = Array.from({ length: 6 }, () => letters[randomInt(letters.length)]).join("");
  return `${code.slice(0, 4)}-${code.slice(4)}`;
}

/** Rooms or lobbies by their code, which players may write without its dash. */
export class InvitedGroups<Group extends { readonly inviteCode: string }> {
  readonly #groups = new Map<string, Group>();

  /** `create` gets a code that no other group has. */
  add(create: (inviteCode: string) => Group): Group {
    let inviteCode = createInviteCode();
    while (this.find(inviteCode)) inviteCode = createInviteCode();
    const group = create(inviteCode);
    this.#groups.set(toKey(inviteCode), group);
    return group;
  }

  find(inviteCode: string): Group | undefined {
    return this.#groups.get(toKey(inviteCode));
  }

  remove({ inviteCode }: Group): void {
    this.#groups.delete(toKey(inviteCode));
  }

  get all(): Group[] {
    return [...this.#groups.values()];
  }
}

function toKey(inviteCode: string): string {
  return inviteCode.replace("-", "").trim().toUpperCase();
}
