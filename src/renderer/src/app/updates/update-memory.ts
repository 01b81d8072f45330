/*
 * Keeps small facts about desktop updates as texts in the page storage handed to the constructor,
 * and reads some of them back for the request of an update check. Nothing is cached, so a read
 * shows what the storage holds at that moment.
 */
import type { DesktopUpdateCheckRequest } from "@retrovane/shared/account";
import type { PageStorage } from "../services/page-storage.ts";

const dismissedIdsKey = "retrovane.desktop.updates.dismissedIds";
const lastSeenIdKey = "retrovane.desktop.updates.lastSeenId";
const nextCheckAtKey = "retrovane.desktop.updates.nextCheckAt";
const remindUntilKeyPrefix = "retrovane.desktop.updates.remindUntil.";

/** Which updates the user has been told of, and until when a reminder waits. */
export class UpdateMemory {
  readonly #storage: PageStorage;

  constructor(storage: PageStorage) {
    this.#storage = storage;
  }

  readCheckRequest(): DesktopUpdateCheckRequest {
    return {
      dismissedUpdateIds: parseTexts(this.#storage.getItem(dismissedIdsKey)),
      lastSeenUpdateId: this.#storage.getItem(lastSeenIdKey),
    };
  }

  writeLastSeenId(updateId: string): void {
    this.#storage.setItem(lastSeenIdKey, updateId);
  }

  writeNextCheckAt(time: number): void {
    this.#storage.setItem(nextCheckAtKey, String(time));
  }

  isReminderDue(updateId: string): boolean {
    const remindUntil = this.#storage.getItem(remindUntilKeyPrefix + updateId) ?? "";
    // A missing or unreadable time parses to NaN. NaN > now is false, so the negation makes the
    // reminder due; a plain <= would hold it back for good.
    return !(Number.parseInt(remindUntil, 10) > Date.now());
  }

  writeRemindUntil(updateId: string, time: number): void {
    this.#storage.setItem(remindUntilKeyPrefix + updateId, String(time));
  }
}

/**
 * Missing, malformed or non-array text gives an empty list instead of an error.
 */
function parseTexts(json: string | null): string[] {
  try {
    const values = JSON.parse(json ?? "[]");
    return Array.isArray(values) ? values.filter((value) => typeof value === "string") : [];
  } catch {
    return [];
  }
}
