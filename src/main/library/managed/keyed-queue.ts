/** Runs what is given under one key one after another, and different keys side by side. */
export class KeyedQueue {
  private readonly lastByKey = new Map<string, Promise<unknown>>();

  async run<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
    const earlier = this.lastByKey.get(key);
    const result = earlier ? earlier.then(work, work) : work();
    this.lastByKey.set(key, result);
    try {
      return await result;
    } finally {
      if (this.lastByKey.get(key) === result) this.lastByKey.delete(key);
    }
  }
}
