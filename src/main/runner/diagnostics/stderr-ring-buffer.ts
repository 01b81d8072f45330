/**
 * Keeps the tail of the runner's error output in memory: a chunk is cut into trimmed, non-empty
 * lines, and the oldest beyond the limit fall away.
 */
export const runnerStderrBufferLineLimit = 20;

/** The last lines that the runner wrote to its standard error, oldest first. */
export class RunnerStderrRingBuffer {
  private lines: string[] = [];

  clear(): void {
    this.lines = [];
  }

  getLastLine(): string | undefined {
    return this.lines.at(-1);
  }

  getLines(): string[] {
    return [...this.lines];
  }

  pushChunk(text: string, debugLoggingEnabled: boolean): void {
    const newLines = text
      .split(/\r?\n/)
      .map((line) => line.trim())
      .filter((line) => line !== "");
    // With 19 lines kept and 3 new ones, the first 2 drop out.
    this.lines = [...this.lines, ...newLines].slice(-runnerStderrBufferLineLimit);
    if (debugLoggingEnabled) {
      for (const line of newLines) console.warn(`[retrovane-runner] stderr: ${line}`);
    }
  }
}
