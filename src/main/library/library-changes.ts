/** Tells whoever shows the library that it looks different now. */
export class DesktopLibraryChanges {
  private readonly listeners = new Set<() => void>();

  /** Listeners are called in the order in which they subscribed. */
  subscribe(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  notifyChanged(): void {
    for (const listener of this.listeners) listener();
  }
}
