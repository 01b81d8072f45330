import { randomInt } from "node:crypto";

const checkIntervalMs = 500;

/** Without those that are easily mistaken for each other. */
const letters = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";

function createInviteCode(): string {
  const code = Array.from({ length: 6 }, () => letters[randomInt(letters.length)]).join("");
  return `${code.slice(0, 4)}-${code.slice(4)}`;
}

interface InvitedGroup {
  readonly inviteCode: string;
  readonly isEmpty: boolean;
  /** Called regularly. */
  checkLines(now: number): void;
}

/**
 * Rooms or lobbies by their code, which players may write without its dash, until all have left or the
 * services end: nothing of them is stored.
 */
export class InvitedGroups<Group extends InvitedGroup> {
  readonly #groups = new Map<string, Group>();
  #checks: NodeJS.Timeout | undefined;

  /** `create` gets a code that no other group has. */
  add(create: (inviteCode: string) => Group): Group {
    let inviteCode = createInviteCode();
    while (this.find(inviteCode)) inviteCode = createInviteCode();
    const group = create(inviteCode);
    this.#groups.set(toKey(inviteCode), group);
    this.#checks ??= setInterval(() => this.#check(), checkIntervalMs).unref();
    return group;
  }

  find(inviteCode: string): Group | undefined {
    return this.#groups.get(toKey(inviteCode));
  }

  get all(): Group[] {
    return [...this.#groups.values()];
  }

  #check(): void {
    for (const group of this.all) {
      group.checkLines(performance.now());
      if (group.isEmpty) this.#groups.delete(toKey(group.inviteCode));
    }
    if (this.#groups.size > 0) return;
    clearInterval(this.#checks);
    this.#checks = undefined;
  }
}

function toKey(inviteCode: string): string {
  return inviteCode.replace("-", "").trim().toUpperCase();
}
