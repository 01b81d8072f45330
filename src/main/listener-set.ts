/** Listeners called in the order in which they subscribed, each held once. */
export class ListenerSet<Value> {
  private readonly listeners = new Set<(value: Value) => void>();

  add(listener: (value: Value) => void): () => void {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  }

  notify(value: Value): void {
    for (const listener of this.listeners) listener(value);
  }
}
