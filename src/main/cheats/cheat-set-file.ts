/*
 * Stores the cheat sets of a game as JSON and gives back the whole list after a change. Adding,
 * importing, merging a backup, switching and deleting are all functions from the current list to a
 * new one, run by a single method through the game's record file. Record files are kept per game
 * id, so changes to one game meet in the same object. Stored data is normalized when read, and a
 * key built from a set's content decides what counts as a duplicate.
 */
import { randomUUID } from "node:crypto";
import type { CheatSet, CheatType, ManualCheatSetInput } from "@retrovane/shared/cheats";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import { isSafePathSegment } from "../library/managed/path-segments.ts";
import { JsonRecordFile } from "../persistence/json-record-file.ts";
import { isRecord } from "../settings/members.ts";
import { normalizeManualCheatLines } from "./manual-lines.ts";

/** One cheat of the catalogue, in the form that suits the game's console. */
export interface CheatImportOption {
  enabledBySource: boolean;
  lines: string[];
  name: string;
  type: CheatType;
}

interface CheatSetFileRecord {
  cheatSets: CheatSet[];
}

/**
 * What a caller supplies; complete() adds the id and both times.
 */
type NewCheatSet = Omit<CheatSet, "createdAt" | "id" | "updatedAt">;

/** The cheats of each game, in a file of its own. Every change gives all of them. */
export class DesktopCheatSetFile {
  private readonly files = new Map<string, JsonRecordFile<CheatSetFileRecord>>();

  constructor(private readonly paths: DesktopManagedLibraryPathResolver) {}

  async listCheatSets(gameId: string): Promise<CheatSet[]> {
    return (await this.open(gameId).readInTurn()).cheatSets;
  }

  addManualCheatSet(request: ManualCheatSetInput): Promise<CheatSet[]> {
    const { enabled, gameId, input, name, platformId, type } = request;
    const lines = normalizeManualCheatLines(platformId, type, input);
    // Thrown before the file is touched, so input without a usable line leaves the stored sets as
    // they were.
    if (lines.length === 0) throw new Error("Enter at least one valid cheat line.");
    return this.change(gameId, (current) => [
      ...current,
      complete({
        enabled,
        lines,
        name: name.trim() || "Manual Cheat",
        platformId,
        remoteGameId: null,
        source: "manual",
        type,
      }),
    ]);
  }

  /** What is there already isn't added again. */
  importCheatSets(
    gameId: string,
    platformId: string,
    remoteGameId: string,
    options: readonly CheatImportOption[],
  ): Promise<CheatSet[]> {
    return this.change(gameId, (current) => {
      // The set of keys grows during the loop, so duplicates within one import are caught as well
      // as those already stored. For example, "Lives" with "AAA" and " LIVES " with "AAA " give a
      // single set.
      const known = new Set(current.map(createImportedCheatSetKey));
      const added = options.flatMap(({ lines, name, type }) => {
        // Imported cheats start switched off, whatever the catalogue's own default says; the user
        // switches them on.
        const set: NewCheatSet = {
          enabled: false,
          lines,
          name,
          platformId,
          remoteGameId,
          source: "server",
          type,
        };
        const key = createImportedCheatSetKey(set);
        if (lines.length === 0 || known.has(key)) return [];
        known.add(key);
        return complete(set);
      });
      return added.length === 0 ? current : [...current, ...added];
    });
  }

  /** For backups: what is there already isn't added again. Gives the number of the others. */
  async addMissing(gameId: string, stored: unknown): Promise<number> {
    // Assigned inside the callback, and so to be read after the change has been awaited.
    let count = 0;
    await this.change(gameId, (current) => {
      const known = new Set(current.map(createImportedCheatSetKey));
      const ids = new Set(current.map(({ id }) => id));
      const added = normalizeCheatSetFileRecord(stored).cheatSets.flatMap((set) => {
        const key = createImportedCheatSetKey(set);
        if (known.has(key)) return [];
        known.add(key);
        // A set with different content but an id already in the file gets a new id. Updates and
        // deletions go by id, and would otherwise hit both sets.
        return ids.has(set.id) ? { ...set, id: randomUUID() } : set;
      });
      count = added.length;
      return count === 0 ? current : [...current, ...added];
    });
    return count;
  }

  updateCheatSet(request: {
    cheatSetId: string;
    enabled: boolean;
    gameId: string;
  }): Promise<CheatSet[]> {
    const { cheatSetId, enabled, gameId } = request;
    const updatedAt = new Date().toISOString();
    // An id that isn't there leaves every set as it was and raises no error.
    return this.change(gameId, (current) =>
      current.map((set) => (set.id === cheatSetId ? { ...set, enabled, updatedAt } : set)),
    );
  }

  deleteCheatSet({ cheatSetId, gameId }: { cheatSetId: string; gameId: string }) {
    return this.change(gameId, (current) => current.filter(({ id }) => id !== cheatSetId));
  }

  /**
   * The callback must not alter the list it gets. Returning that same list means "nothing
   * changed", and the same record is then handed back, so an edit in place would go unnoticed.
   */
  private async change(
    gameId: string,
    change: (current: CheatSet[]) => CheatSet[],
  ): Promise<CheatSet[]> {
    const { cheatSets } = await this.open(gameId).update((record) => {
      const changed = change(record.cheatSets);
      return changed === record.cheatSets ? record : { cheatSets: changed };
    });
    return cheatSets;
  }

  private open(gameId: string): JsonRecordFile<CheatSetFileRecord> {
    // The id becomes part of a file path, so it is checked before a path is made from it;
    // "../other" is refused.
    if (!isSafePathSegment(gameId)) throw new Error("The game's id is not valid.");
    // Reusing the object matters when two changes are made at once: separate ones for the same
    // file couldn't put their updates in turn.
    const known = this.files.get(gameId);
    if (known) return known;
    const file = new JsonRecordFile(
      () => this.paths.resolveCheatSetsFilePath(gameId),
      normalizeCheatSetFileRecord,
      // Older versions stored the bare list.
      (stored) => Array.isArray(stored) || (isRecord(stored) && "cheatSets" in stored),
    );
    this.files.set(gameId, file);
    return file;
  }
}

/** Two sets with the same key are the same cheats. */
export function createImportedCheatSetKey(
  set: Pick<CheatSet, "lines" | "name" | "remoteGameId" | "source" | "type">,
): string {
  // Case and outer spaces of the name don't count, nor do blank lines or spaces around codes. The
  // case and order of the codes do. As the source is part of the key, a typed cheat and an
  // imported one with the same codes remain two sets. The separator keeps neighbouring parts
  // apart: "a", "bc" differs from "ab", "c".
  const { lines, name, remoteGameId, source, type } = set;
  const codes = lines.map((line) => line.trim()).filter(Boolean);
  return [source, remoteGameId ?? "", type, name.trim().toLowerCase(), ...codes].join("\u001f");
}

function complete(set: NewCheatSet): CheatSet {
  const now = new Date().toISOString();
  return { ...set, createdAt: now, id: randomUUID(), updatedAt: now };
}

function normalizeCheatSetFileRecord(stored: unknown): CheatSetFileRecord {
  const list = isRecord(stored) ? stored.cheatSets : stored;
  return { cheatSets: Array.isArray(list) ? list.flatMap(normalizeCheatSet) : [] };
}

/**
 * A damaged entry is dropped by itself, without losing its neighbours. It needs all six texts, a
 * known source and at least one code.
 */
function normalizeCheatSet(stored: unknown): CheatSet | [] {
  if (!isRecord(stored)) return [];
  const { enabled, lines, source } = stored;
  const [createdAt, id, name, platformId, type, updatedAt] = [
    "createdAt",
    "id",
    "name",
    "platformId",
    "type",
    "updatedAt",
  ].map((member) => toText(stored[member]));
  // Values that aren't text become empty and are filtered out: [" A ", 5] gives ["A"].
  const codes = Array.isArray(lines) ? lines.map(toText).filter(Boolean) : [];
  const isSourceKnown = source === "server" || source === "manual";
  if (!createdAt || !id || !name || !platformId || !type || !updatedAt) return [];
  if (!isSourceKnown || codes.length === 0) return [];
  return {
    createdAt,
    enabled: enabled === true,
    id,
    lines: codes,
    name,
    platformId,
    remoteGameId: toText(stored.remoteGameId) || null,
    source,
    type,
    updatedAt,
  };
}

function toText(value: unknown): string {
  return typeof value === "string" ? value.trim() : "";
}
