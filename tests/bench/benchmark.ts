/** One printed figure; `aim` says what we hope for, nothing fails when it is missed. */
export interface Measurement {
  label: string;
  value: string;
  aim?: string;
}

/** The default export of every `tests/bench/*.bench.ts`. */
export interface Benchmark {
  title: string;
  run(): Promise<Measurement[]>;
}

export function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}

export function ratio(measured: number, baseline: number): string {
  return `${(measured / baseline).toFixed(2)} x`;
}
