import { once } from "node:events";
import { type AddressInfo, connect, createServer, type Socket } from "node:net";
import { createEnvironment } from "../services.ts";
import { LineDirection } from "./line-direction.ts";

/** How a line behaves, each way. */
export interface LineConditions {
  bytesPerSecond?: number;
  delayMs?: number;
  /** In a hole nothing arrives; all of it comes when it is over. */
  holeEveryMs?: number;
  holeMs?: number;
  /** The delay differs by up to so much. */
  jitterMs?: number;
}

/** A line of its own to the services, at an address of its own, that can be as bad as real ones. */
export class Line {
  readonly #server = createServer((near) => this.#carry(near));
  readonly #open = new Set<Socket>();
  #cutUntil = 0;
  #swallowedUntil = 0;
  readonly #start = performance.now();

  constructor(
    private readonly port: number,
    /** May be changed at any time. */
    public conditions: LineConditions = {},
  ) {}

  async start(): Promise<this> {
    this.#server.listen(0, "127.0.0.1");
    await once(this.#server, "listening");
    return this;
  }

  get address(): string {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
  }

  /** The variables that lead an application through this line. */
  get environment(): Record<string, string> {
    return createEnvironment(this.address);
  }

  /** Holds every byte back, both ways. */
  swallow(forMs: number): void {
    this.#swallowedUntil = performance.now() + forMs;
  }

  /** Ends every connection, and takes no new one for a while or until it is mended. */
  cut(how: "close" | "error", forMs = 0): void {
    this.#cutUntil = performance.now() + forMs;
    for (const socket of this.#open) {
      if (how === "error") socket.resetAndDestroy();
      else socket.destroySoon();
    }
  }

  mend(): void {
    this.#cutUntil = 0;
  }

  async stop(): Promise<void> {
    this.#server.close();
    for (const socket of this.#open) socket.destroy();
    await once(this.#server, "close");
  }

  /** When what arrives now may be delivered. */
  findDelivery(): number {
    const { delayMs = 0, jitterMs = 0 } = this.conditions;
    return performance.now() + delayMs + (Math.random() * 2 - 1) * jitterMs;
  }

  /** When the line carries anything again; in the past while it does. */
  get blockedUntil(): number {
    const { holeEveryMs, holeMs = 0 } = this.conditions;
    if (!holeEveryMs) return this.#swallowedUntil;
    const now = performance.now();
    const leftMs = holeEveryMs - ((now - this.#start) % holeEveryMs);
    return Math.max(this.#swallowedUntil, leftMs < holeMs ? now + leftMs : 0);
  }

  #carry(near: Socket): void {
    if (performance.now() < this.#cutUntil) {
      near.resetAndDestroy();
      return;
    }
    const far = connect(this.port, "127.0.0.1");
    for (const [from, to] of [
      [near, far],
      [far, near],
    ] as const) {
      from.setNoDelay(true);
      this.#open.add(from);
      new LineDirection(this, from, to);
      from.on("error", () => {}); // it closes, too
      from.on("close", () => this.#open.delete(from));
    }
  }
}
