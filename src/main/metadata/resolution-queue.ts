/*
 * Moves game ids through three places: queued, active in a batch, and waiting on a retry timer.
 * One loop at a time drains the queued ids through the batch resolver; each result either finishes
 * a game or sets a timer that puts it back and wakes the loop. The phase is not stored but derived
 * from these places, so the order in which they are filled and emptied decides what listeners see.
 * Counts run from one idle phase to the next.
 */
import {
  type DesktopLibrarySnapshot,
  idleProgressSnapshot,
  type LibraryMetadataProgressSnapshot,
  shouldRefreshLibraryGameMetadata,
} from "@retrovane/shared/library";
import { ListenerSet } from "../listener-set.ts";
import {
  DesktopLibraryMetadataResolutionBatchResolver,
  type MetadataBatchDependencies,
} from "./batch-resolver.ts";
import { resolveDesktopMetadataBatchSize } from "./batch-size.ts";
import type { LibraryMetadataJobResult } from "./lookup-state.ts";

/** The waits before the second, third and fourth attempt; then a game is given up. */
const metadataResolutionRetryDelaysMs = [1_000, 3_000, 8_000];

interface EnqueueOptions {
  /** Also looks up games that had better wait. */
  forceRefresh?: boolean;
}

/** Looks games up in the background, batch by batch, and tells how far it has come. */
export class DesktopLibraryMetadataResolutionQueue {
  private readonly batchResolver: DesktopLibraryMetadataResolutionBatchResolver;
  private readonly progressListeners = new ListenerSet<LibraryMetadataProgressSnapshot>();

  /** In the order in which they were asked for. */
  private readonly queuedIds = new Set<string>();
  /**
   * Ids leave the queue when they come here, so a game asked for during its own lookup is still
   * recognised.
   */
  private readonly activeIds = new Set<string>();
  private readonly retryTimers = new Map<string, NodeJS.Timeout>();
  /**
   * Attempts begun per game. The entry goes when the game finishes, so a later request starts
   * again with the full set of retries.
   */
  private readonly attempts = new Map<string, number>();
  private readonly forcedIds = new Set<string>();
  /** The wait that is stored for them comes from the failures that are tried again. */
  private readonly failedIds = new Set<string>();
  /**
   * Guards the loop: true from its start until the queue is found empty.
   */
  private isProcessing = false;
  /** Without a connection, every batch fails for the same reason. */
  private lastFailure: string | undefined;

  /**
   * A batch size of 0 means that no batch runs; resolvePhase relies on it.
   */
  private activeBatch = { batchSize: 0, title: null as string | null };
  private counts = { completedCount: 0, failedCount: 0, totalCount: 0, updatedCount: 0 };

  constructor(dependencies: MetadataBatchDependencies) {
    this.batchResolver = new DesktopLibraryMetadataResolutionBatchResolver(dependencies, {
      addUpdatedCount: (count) => {
        this.counts.updatedCount += count;
        this.emitProgressChanged();
      },
      setActiveBatch: (batchSize, title) => {
        this.activeBatch = { batchSize, title };
        this.emitProgressChanged();
      },
    });
  }

  subscribeToProgress(listener: (progress: LibraryMetadataProgressSnapshot) => void): () => void {
    // A new listener hears the present state at once and need not wait for the next change.
    listener(this.getProgressSnapshot());
    return this.progressListeners.add(listener);
  }

  getProgressSnapshot(): LibraryMetadataProgressSnapshot {
    const phase = this.resolvePhase();
    // After a batch the phase can be idle while its ids are still active. The counts are then
    // still given out, so that listeners see the final numbers before the idle snapshot replaces
    // them.
    if (phase === "idle" && this.activeIds.size === 0) return idleProgressSnapshot;
    return {
      ...this.counts,
      activeTitle: this.activeBatch.title,
      batchSize: this.activeBatch.batchSize,
      phase,
      queuedCount: this.queuedIds.size,
      retryCount: this.retryTimers.size,
    };
  }

  enqueueSnapshotCandidates(
    { libraryGames }: DesktopLibrarySnapshot,
    options: EnqueueOptions = {},
  ): void {
    const candidates = libraryGames.filter((game) => shouldRefreshLibraryGameMetadata(game));
    this.enqueueLibraryGameIds(
      candidates.map(({ id }) => id),
      options,
    );
  }

  enqueueLibraryGameIds(libraryGameIds: readonly string[], options: EnqueueOptions = {}): void {
    const added = libraryGameIds.filter((id) => this.enqueueLibraryGameId(id, options));
    if (added.length > 0) this.emitProgressChanged();
  }

  private enqueueLibraryGameId(id: string, { forceRefresh = false }: EnqueueOptions): boolean {
    // Noted even if the game is already waiting, so that its next attempt is forced.
    if (forceRefresh) this.forcedIds.add(id);
    if (this.queuedIds.has(id) || this.activeIds.has(id) || this.retryTimers.has(id)) return false;
    // Must come before the id is queued, since the phase would no longer be idle afterwards. Games
    // added while others are queued, resolving or waiting for a retry join the running totals.
    if (this.resolvePhase() === "idle") {
      this.counts = { completedCount: 0, failedCount: 0, totalCount: 0, updatedCount: 0 };
    }
    this.queuedIds.add(id);
    this.counts.totalCount += 1;
    // Runs up to its first await before returning, so the first id of a list goes off alone; the
    // rest find the loop busy and form the next batches.
    void this.processQueue();
    return true;
  }

  private async processQueue(): Promise<void> {
    if (this.isProcessing) return;
    this.isProcessing = true;
    const batchSize = resolveDesktopMetadataBatchSize();
    while (this.queuedIds.size > 0) {
      // A copy of the first ids in insertion order, so deleting from the set below does not
      // disturb the walk.
      const ids = [...this.queuedIds].slice(0, batchSize);
      for (const id of ids) {
        this.queuedIds.delete(id);
        this.activeIds.add(id);
      }
      await this.processLibraryGameIds(ids);
      for (const id of ids) this.activeIds.delete(id);
    }
    // No await lies between the last look at the queue and this line, so an id cannot be added in
    // between and left behind.
    this.isProcessing = false;
    this.emitProgressChanged();
  }

  private async processLibraryGameIds(ids: readonly string[]): Promise<void> {
    for (const id of ids) this.attempts.set(id, (this.attempts.get(id) ?? 0) + 1);
    this.activeBatch = { batchSize: ids.length, title: null };
    this.emitProgressChanged();
    // The flag holds for a whole batch: one forced game forces its companions too.
    const forceRefresh = ids.some((id) => this.forcedIds.has(id));
    // A rejection becomes undefined here instead of ending the loop, which would leave
    // isProcessing set and stop all later lookups.
    const results = await this.batchResolver
      .resolveLibraryGameIds(ids, { failedIds: this.failedIds, forceRefresh })
      .catch((error) => this.reportFailure(error.message));
    // After a batch that went through, the same failure is news again and gets a new warning.
    if (results) this.lastFailure = undefined;
    this.activeBatch = { batchSize: 0, title: null };
    for (const id of ids) {
      // Without results, or without an entry for this id, the game is retried as well, but it is
      // not marked as failed: that takes an explicit "retry".
      const result = results?.get(id);
      if (result === "retry") this.failedIds.add(id);
      if (result && result !== "retry") this.finish(id, result);
      else this.enqueueRetry(id);
    }
    this.emitProgressChanged();
  }

  /**
   * Any result but "failed" counts as completed. Games whose retries have run out come here too.
   */
  private finish(id: string, result: LibraryMetadataJobResult): void {
    this.attempts.delete(id);
    this.failedIds.delete(id);
    this.forcedIds.delete(id);
    this.counts[result === "failed" ? "failedCount" : "completedCount"] += 1;
  }

  private reportFailure(reason: string): undefined {
    if (reason !== this.lastFailure) console.warn(`[metadata] games not looked up: ${reason}`);
    this.lastFailure = reason;
  }

  private enqueueRetry(id: string): void {
    // The first attempt has raised the count to 1, which picks index 0 and waits 1,000 ms. After
    // the fourth, index 3 lies past the end and the game is given up.
    const delayMs = metadataResolutionRetryDelaysMs[(this.attempts.get(id) ?? 1) - 1];
    if (delayMs === undefined) {
      this.finish(id, "failed");
      return;
    }
    const timer = setTimeout(() => {
      // The id passes from timer to queue in one step and bypasses enqueueLibraryGameId, so the
      // phase never falls to idle between them and totalCount does not grow.
      this.retryTimers.delete(id);
      this.queuedIds.add(id);
      this.emitProgressChanged();
      void this.processQueue();
    }, delayMs);
    // A pending retry alone does not keep the process running.
    timer.unref();
    this.retryTimers.set(id, timer);
  }

  /**
   * The order is the precedence: a running batch hides queued games, and these hide pending
   * retries.
   */
  private resolvePhase(): LibraryMetadataProgressSnapshot["phase"] {
    if (this.activeBatch.batchSize > 0) return "resolving";
    if (this.queuedIds.size > 0) return "queued";
    return this.retryTimers.size > 0 ? "retrying" : "idle";
  }

  private emitProgressChanged(): void {
    this.progressListeners.notify(this.getProgressSnapshot());
  }
}
