import {
  type BackupProgressSnapshot,
  idleDesktopBackupProgressSnapshot,
} from "@retrovane/shared/backup";

/** The one progress of exports and imports, which the page shows as a bar. */
export class DesktopBackupProgressService {
  private readonly listeners = new Set<(snapshot: BackupProgressSnapshot) => void>();
  private snapshot = idleDesktopBackupProgressSnapshot;

  getSnapshot(): BackupProgressSnapshot {
    return this.snapshot;
  }

  /** The listener hears the current progress at once. */
  subscribe(listener: (snapshot: BackupProgressSnapshot) => void): () => void {
    this.listeners.add(listener);
    listener(this.snapshot);
    return () => this.listeners.delete(listener);
  }

  /** What isn't named stays. */
  update(changed: Partial<BackupProgressSnapshot>): void {
    this.snapshot = { ...this.snapshot, ...changed };
    for (const listener of this.listeners) listener(this.snapshot);
  }
}
