// All that this package may use of its platform: both Node and the page have it.

declare function setTimeout(callback: () => void, delayMs: number): unknown;
declare function clearTimeout(timer: unknown): void;

declare const crypto: { randomUUID(): string };

declare class URLSearchParams {
  constructor(values: Record<string, string>);
}
