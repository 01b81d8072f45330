import {
  type BackupProgressSnapshot,
  idleDesktopBackupProgressSnapshot,
} from "@retrovane/shared/backup";
import { ListenerSet } from "../../listener-set.ts";

/** The one progress of exports and imports, which the page shows as a bar. */
export class DesktopBackupProgressService {
  private readonly listeners = new ListenerSet<BackupProgressSnapshot>();
  private snapshot = idleDesktopBackupProgressSnapshot;

  getSnapshot(): BackupProgressSnapshot {
    return this.snapshot;
  }

  /** The listener hears the current progress at once. */
  subscribe(listener: (snapshot: BackupProgressSnapshot) => void): () => void {
    const unsubscribe = this.listeners.add(listener);
    listener(this.snapshot);
    return unsubscribe;
  }

  /** What isn't named stays. */
  update(changed: Partial<BackupProgressSnapshot>): void {
    this.snapshot = { ...this.snapshot, ...changed };
    this.listeners.notify(this.snapshot);
  }
}
