import { ListenerSet } from "../listener-set.ts";

/** Tells whoever shows the library that it looks different now. */
export class DesktopLibraryChanges {
  private readonly listeners = new ListenerSet<void>();

  subscribe(listener: () => void): () => void {
    return this.listeners.add(listener);
  }

  notifyChanged(): void {
    this.listeners.notify();
  }
}
