/*
 * Keeps a graphics profile per library game in one JSON file. Reading, updating, restoring and
 * deleting all go through the same record file, and stored data passes a normalizing step that
 * drops entries without a known profile. Updates work on the record handed to their callback, so
 * the other games' entries are carried over.
 */
import path from "node:path";
import type {
  LibraryGameLaunchPreferences,
  LibraryGameLaunchPreferencesUpdatePayload,
} from "@retrovane/shared/library";
import { isDesktopCoreGraphicsProfile } from "@retrovane/shared/settings";
import { JsonRecordFile } from "../../persistence/json-record-file.ts";
import { isRecord, type MemberTests, requireMembers } from "../../settings/members.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";

export interface DesktopLibraryGameLaunchPreferencesRecord {
  launchPreferencesByLibraryGameId: Record<string, LibraryGameLaunchPreferences>;
}

/** What the user chose for launching single games. Only games with a profile have an entry. */
export class DesktopLibraryGameLaunchPreferencesFile {
  private readonly file: JsonRecordFile<DesktopLibraryGameLaunchPreferencesRecord>;

  constructor(pathResolver: DesktopManagedLibraryPathResolver) {
    // The path is given as a function, so the preferences folder is looked up when the record file
    // asks for it, not on construction.
    this.file = new JsonRecordFile(
      () =>
        path.join(
          pathResolver.getPaths().preferencesDirectoryPath,
          "library-game-launch-preferences.json",
        ),
      normalizeRecord,
      ["launchPreferencesByLibraryGameId"],
    );
  }

  get filePath(): string {
    return this.file.filePath;
  }

  read(): Promise<DesktopLibraryGameLaunchPreferencesRecord> {
    return this.file.read();
  }

  async update({
    libraryGameId,
    launchPreferences,
  }: LibraryGameLaunchPreferencesUpdatePayload): Promise<DesktopLibraryGameLaunchPreferencesRecord> {
    // Must come before normalizing, which would turn an unknown profile into null and so remove
    // the game's entry without a word.
    requireMembers("The launch preferences", launchPreferences, preferenceTests);
    // A null profile passes the test above and is then filtered out, which is how a choice is
    // reset.
    return this.file.update(({ launchPreferencesByLibraryGameId }) =>
      normalizeRecord({
        launchPreferencesByLibraryGameId: {
          ...launchPreferencesByLibraryGameId,
          [libraryGameId]: launchPreferences,
        },
      }),
    );
  }

  /** For backups: games with preferences keep them. Gives the number of the others. */
  async addMissing(stored: ReadonlyMap<string, unknown>): Promise<number> {
    // Normalized first, so that entries without a known profile are not counted as added.
    const { launchPreferencesByLibraryGameId: added } = normalizeRecord({
      launchPreferencesByLibraryGameId: Object.fromEntries(stored),
    });
    let count = 0;
    await this.file.update((record) => {
      const own = record.launchPreferencesByLibraryGameId;
      // The library's own entries are spread last and win. With a and b added to own b and c,
      // three entries result and the count is 1.
      const entries = { ...added, ...own };
      count = Object.keys(entries).length - Object.keys(own).length;
      return count > 0 ? { launchPreferencesByLibraryGameId: entries } : record;
    });
    return count;
  }

  /**
   * Replaces the whole record; games missing from the given one lose their entries.
   */
  async write(record: DesktopLibraryGameLaunchPreferencesRecord): Promise<void> {
    await this.file.update(() => normalizeRecord(record));
  }

  async delete(libraryGameId: string): Promise<void> {
    await this.file.update((record) => {
      // Takes the game's entry out by its id and leaves the rest in a new object, so the record
      // passed in isn't changed.
      const { [libraryGameId]: deleted, ...others } = record.launchPreferencesByLibraryGameId;
      return deleted ? { launchPreferencesByLibraryGameId: others } : record;
    });
  }
}

const preferenceTests: MemberTests<LibraryGameLaunchPreferences> = {
  graphicsProfile: (value) => value === null || isDesktopCoreGraphicsProfile(value),
};

/**
 * Accepts any value: whatever isn't a record with a known profile gives a null profile instead of
 * an error.
 */
export function normalizeLibraryGameLaunchPreferences(
  stored: unknown,
): LibraryGameLaunchPreferences {
  const profile = isRecord(stored) ? stored.graphicsProfile : null;
  return { graphicsProfile: isDesktopCoreGraphicsProfile(profile) ? profile : null };
}

/**
 * A record of the wrong shape counts as empty, and one bad entry doesn't cost the others theirs.
 */
function normalizeRecord(stored: unknown): DesktopLibraryGameLaunchPreferencesRecord {
  const entries =
    isRecord(stored) && isRecord(stored.launchPreferencesByLibraryGameId)
      ? Object.entries(stored.launchPreferencesByLibraryGameId)
      : [];
  return {
    launchPreferencesByLibraryGameId: Object.fromEntries(
      entries
        .map(([id, entry]) => [id, normalizeLibraryGameLaunchPreferences(entry)] as const)
        .filter(([, preferences]) => preferences.graphicsProfile),
    ),
  };
}
