/*
 * Keeps play times and play counts per game in one JSON file. Changes go through the update method
 * of JsonRecordFile, whose callback gets the current record and returns the next one. Whatever is
 * stored passes through normalizeRecord, so the arithmetic here can count on whole numbers of zero
 * or more.
 */
import path from "node:path";
import type { LibraryGamePlayMetrics } from "@retrovane/shared/library";
import { JsonRecordFile } from "../../persistence/json-record-file.ts";
import { isRecord } from "../../settings/members.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";

export interface DesktopLibraryGamePlayMetricsRecord {
  playMetricsByLibraryGameId: Record<string, LibraryGamePlayMetrics>;
}

type PlayMetricsRecord = DesktopLibraryGamePlayMetricsRecord;

export const neverPlayed: LibraryGamePlayMetrics = {
  lastPlayedAt: null,
  playCount: 0,
  secondsPlayed: 0,
};

export class DesktopLibraryGamePlayMetricsFile {
  private readonly file: JsonRecordFile<PlayMetricsRecord>;

  constructor(pathResolver: DesktopManagedLibraryPathResolver) {
    this.file = new JsonRecordFile(
      () =>
        path.join(pathResolver.getPaths().metadataDirectoryPath, "library-game-play-metrics.json"),
      normalizeRecord,
      ["playMetricsByLibraryGameId"],
    );
  }

  get filePath(): string {
    return this.file.filePath;
  }

  read(): Promise<PlayMetricsRecord> {
    return this.file.read();
  }

  addPlayedSeconds(libraryGameId: string, secondsPlayed: number): Promise<PlayMetricsRecord> {
    // Fractions are dropped: 30.9 adds 30, and 0.9 adds nothing and skips the update. A caller
    // that wants to keep the rest has to carry it over itself.
    const seconds = toCount(secondsPlayed);
    if (seconds === 0) return this.read();
    return this.updateEntry(libraryGameId, (entry) => ({
      ...entry,
      secondsPlayed: entry.secondsPlayed + seconds,
    }));
  }

  /**
   * Counts the play at its start, so a session without any stored seconds still raises playCount.
   */
  recordSessionStarted(libraryGameId: string, startedAt: Date): Promise<PlayMetricsRecord> {
    return this.updateEntry(libraryGameId, (entry) => ({
      ...entry,
      lastPlayedAt: startedAt.toISOString(),
      playCount: entry.playCount + 1,
    }));
  }

  deleteEntry(libraryGameId: string): Promise<PlayMetricsRecord> {
    return this.file.update(({ playMetricsByLibraryGameId }) => {
      const { [libraryGameId]: _deleted, ...others } = playMetricsByLibraryGameId;
      return { playMetricsByLibraryGameId: others };
    });
  }

  /** For backups: games that were played keep what was measured. Gives the number of the others. */
  async addMissing(stored: ReadonlyMap<string, unknown>): Promise<number> {
    // Backup entries are unchecked data and get the same cleaning as the file's own.
    const { playMetricsByLibraryGameId: added } = normalizeRecord({
      playMetricsByLibraryGameId: Object.fromEntries(stored),
    });
    let count = 0;
    await this.file.update((record) => {
      // The later spread wins, so entries already in the file replace those of the backup.
      const entries = { ...added, ...record.playMetricsByLibraryGameId };
      // With two games in the file and three in the backup, one of them shared, there are four
      // entries and the count is 2.
      count = Object.keys(entries).length - Object.keys(record.playMetricsByLibraryGameId).length;
      return count > 0 ? { playMetricsByLibraryGameId: entries } : record;
    });
    return count;
  }

  async write(record: PlayMetricsRecord): Promise<void> {
    // Replaces the whole record, unlike addMissing, which merges.
    await this.file.update(() => record);
  }

  private updateEntry(
    libraryGameId: string,
    change: (entry: LibraryGamePlayMetrics) => LibraryGamePlayMetrics,
  ): Promise<PlayMetricsRecord> {
    // Takes the entry from the record that update hands over, not from an earlier read, so
    // additions build on the current numbers. A game without an entry starts from neverPlayed.
    return this.file.update(({ playMetricsByLibraryGameId: entries }) => ({
      playMetricsByLibraryGameId: {
        ...entries,
        [libraryGameId]: change(entries[libraryGameId] ?? neverPlayed),
      },
    }));
  }
}

function normalizeRecord(stored: unknown): PlayMetricsRecord {
  // Anything of an unexpected shape turns into an empty record. Below, an entry that is no object
  // is dropped, while one with damaged fields stays and has just those fields reset.
  const entries = isRecord(stored) ? stored.playMetricsByLibraryGameId : undefined;
  return {
    playMetricsByLibraryGameId: Object.fromEntries(
      Object.entries(isRecord(entries) ? entries : {}).flatMap(([id, entry]) =>
        isRecord(entry) ? [[id, normalizeEntry(entry)]] : [],
      ),
    ),
  };
}

function normalizeEntry(stored: Record<string, unknown>): LibraryGamePlayMetrics {
  const { lastPlayedAt } = stored;
  const isTime = typeof lastPlayedAt === "string" && !Number.isNaN(Date.parse(lastPlayedAt));
  return {
    lastPlayedAt: isTime ? lastPlayedAt : null,
    playCount: toCount(stored.playCount),
    secondsPlayed: toCount(stored.secondsPlayed),
  };
}

function toCount(value: unknown): number {
  // 12.7 becomes 12, while -3, NaN, Infinity and the text "5" become 0.
  return typeof value === "number" && Number.isFinite(value) ? Math.max(0, Math.floor(value)) : 0;
}
