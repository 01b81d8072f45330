import type { SaveStateSlotId } from "@retrovane/shared/emulation";

/** Lets one write of a session's slot run at a time; who asks meanwhile shares its outcome. */
export class SaveStateWriteCoordinator {
  readonly #writes = new Map<string, Promise<void>>();

  runExclusive(sessionId: string, slotId: SaveStateSlotId, task: () => Promise<void>) {
    const key = createKey(sessionId, slotId);
    const running = this.#writes.get(key);
    if (running) return running;
    const write = task().finally(() => this.#writes.delete(key));
    this.#writes.set(key, write);
    return write;
  }

  async waitFor(sessionId: string, slotId: SaveStateSlotId): Promise<void> {
    await this.#writes.get(createKey(sessionId, slotId));
  }
}

function createKey(sessionId: string, slotId: SaveStateSlotId): string {
  return `${sessionId}:${slotId}`;
}
