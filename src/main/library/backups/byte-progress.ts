/*
 * Counts bytes for a progress bar and limits how often it is updated. Each addition raises the
 * count, and a report goes to the progress service only once enough time or enough bytes have
 * passed since the last one. Calling `report` directly skips that check and leaves its marks
 * unchanged.
 */
import type { DesktopBackupProgressService } from "./backup-progress-service.ts";

export const progressUpdateIntervalMs = 250;
export const progressUpdateByteInterval = 8 * 1024 * 1024;

/** True when enough has happened since the last report for another one. */
export function shouldEmitProgressUpdate(
  completedCount: number,
  lastCount: number,
  lastTimeMs: number,
): boolean {
  return (
    Date.now() - lastTimeMs >= progressUpdateIntervalMs ||
    completedCount - lastCount >= progressUpdateByteInterval
  );
}

/** Counts the bytes of one phase and reports them, not too often and never more than there are. */
export class ByteProgress {
  private lastCount: number;
  private lastTimeMs = Date.now();

  constructor(
    private readonly progressService: DesktopBackupProgressService | undefined,
    private readonly limit: number,
    private count = 0,
  ) {
    // A count to start from isn't new progress, so it doesn't trigger a report.
    this.lastCount = count;
  }

  get cappedCount(): number {
    // With a limit of 100 and a count of 120, this gives 100.
    return Math.min(this.count, this.limit);
  }

  add(byteLength: number, describe: (count: number) => string): void {
    this.count += byteLength;
    if (!shouldEmitProgressUpdate(this.count, this.lastCount, this.lastTimeMs)) return;
    this.lastCount = this.count;
    this.lastTimeMs = Date.now();
    this.report(describe(this.count));
  }

  report(detail: string): void {
    this.progressService?.update({ completedCount: this.cappedCount, detail });
  }
}

export function formatArchiveBytes(byteLength: number): string {
  const units = [
    { name: "GB", size: 1024 ** 3 },
    { name: "MB", size: 1024 ** 2 },
    { name: "KB", size: 1024 },
  ];
  // Units run from large to small, so the first match is the largest that fits: 1536 gives "1.5
  // KB", 1023 gives "1023 B".
  const unit = units.find(({ size }) => byteLength >= size);
  return unit ? `${(byteLength / unit.size).toFixed(1)} ${unit.name}` : `${byteLength} B`;
}
