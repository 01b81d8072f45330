import {
  type ClipCaptureStatusSnapshot,
  idleClipCaptureStatusSnapshot,
} from "@retrovane/shared/emulation";
import { ListenerSet } from "../../listener-set.ts";

/** The latest clip capture status that the runner reported. */
export class DesktopClipCaptureStatusService {
  private snapshot = idleClipCaptureStatusSnapshot;
  private readonly listeners = new ListenerSet<ClipCaptureStatusSnapshot>();

  getSnapshot(): ClipCaptureStatusSnapshot {
    return this.snapshot;
  }

  subscribe(listener: (snapshot: ClipCaptureStatusSnapshot) => void): () => void {
    return this.listeners.add(listener);
  }

  update(snapshot: ClipCaptureStatusSnapshot): void {
    this.snapshot = snapshot;
    this.listeners.notify(snapshot);
  }
}
