/*
 * Keeps the unsent telemetry events in one JSON file in the user data folder. A change is a
 * function from the old queue to the new one; it waits in memory until the single running writer
 * takes it. The writer loads the file, applies the waiting changes in order, writes once and then
 * settles their promises. Reading goes straight to the file and doesn't see changes that still
 * wait.
 */
import path from "node:path";
import { readJsonFileWithBackup, writeJsonFileAtomically } from "@retrovane/node-kit/atomic-file";
import { app } from "electron";
import { finishBeforeEnd } from "../persistence/json-record-file.ts";
import { isRecord } from "../settings/members.ts";

const maxQueuedTelemetryEvents = 500;

export interface DesktopTelemetryEventRecord {
  appVersion: string;
  arch: string;
  eventName: string;
  id: string;
  occurredAt: string;
  payload: Record<string, unknown>;
  platform: string;
  releaseChannel: string;
}

type Queue = DesktopTelemetryEventRecord[];

interface WaitingUpdate {
  change: (queue: Queue) => Queue;
  finish: (error?: unknown) => void;
}

/** The events that aren't sent yet, oldest first. */
export class DesktopTelemetryQueueFile {
  private waiting: WaitingUpdate[] = [];
  private isWriting = false;

  get filePath(): string {
    return path.join(app.getPath("userData"), "retrovane-desktop-telemetry-queue.json");
  }

  /** Never fails: what can't be read counts as empty. */
  read(): Promise<Queue> {
    return this.load().catch(() => []);
  }

  append(record: DesktopTelemetryEventRecord): Promise<void> {
    // The 501st event pushes out the oldest.
    return this.update((queue) => [...queue, record].slice(-maxQueuedTelemetryEvents));
  }

  removeSentEventIds(ids: readonly string[]): Promise<void> {
    // By id, not by position: while a batch was being sent, new events may have pushed some of its
    // events out of the queue.
    return this.update((queue) => queue.filter(({ id }) => !ids.includes(id)));
  }

  /** In the order of the calls. Changes that wait for the disk go into one write. */
  update(change: (queue: Queue) => Queue): Promise<void> {
    const update = new Promise<void>((resolve, reject) => {
      const finish = (error?: unknown) => (error ? reject(error) : resolve());
      this.waiting.push({ change, finish });
    });
    // The writer sets its flag before its first await, so a second call in the same turn finds it
    // set and starts no second writer.
    if (!this.isWriting) finishBeforeEnd(this.writeWaiting());
    return update;
  }

  private async writeWaiting(): Promise<void> {
    this.isWriting = true;
    while (this.waiting.length > 0) {
      // Empties the list at once. Changes that come during the write gather for the next round.
      const updates = this.waiting.splice(0);
      // A failure becomes a value here, so the loop goes on with later changes. Those of one round
      // succeed or fail together.
      const error = await this.apply(updates).catch((failure) => failure);
      for (const { finish } of updates) finish(error);
    }
    // No await lies between the last look at the list and this line, so no change can slip in and
    // be left without a writer.
    this.isWriting = false;
  }

  private async apply(updates: readonly WaitingUpdate[]): Promise<void> {
    // Uses load, not read: a file that can't be read must fail the update, or the write would
    // replace the stored events with the new ones alone.
    const queue = updates.reduce((current, { change }) => change(current), await this.load());
    await writeJsonFileAtomically(this.filePath, queue);
  }

  private async load(): Promise<Queue> {
    const stored = await readJsonFileWithBackup(this.filePath);
    // Broken entries are passed over one by one, and the next write leaves them out of the file.
    return Array.isArray(stored) ? stored.filter(isEventRecord) : [];
  }
}

const textMembers = [
  "appVersion",
  "arch",
  "eventName",
  "id",
  "occurredAt",
  "platform",
  "releaseChannel",
];

/**
 * Looks at the kind of each member only. What the payload contains isn't checked.
 */
function isEventRecord(stored: unknown): stored is DesktopTelemetryEventRecord {
  if (!isRecord(stored) || !isRecord(stored.payload)) return false;
  return textMembers.every((name) => typeof stored[name] === "string");
}
