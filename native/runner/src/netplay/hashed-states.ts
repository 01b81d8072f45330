import { createHash } from "node:crypto";
import {
  framesBetweenStateHashes,
  type NetplayCoreIdentity,
  resolveDesktopNetplayControllerRuntimePolicy,
} from "@retrovane/shared/netplay";

const mostStates = 2;

/** The players compare hashes of these states, and go on from the last one if they differ. */
export class HashedStates {
  readonly #firstFrame: number;
  readonly #states = new Map<number, Buffer>();

  constructor(identity: NetplayCoreIdentity) {
    const hashes = resolveDesktopNetplayControllerRuntimePolicy(identity)?.stateHash;
    this.#firstFrame = hashes?.enabled ? hashes.firstReportFrame : Number.POSITIVE_INFINITY;
  }

  isDue(frame: number): boolean {
    return (
      frame >= this.#firstFrame &&
      frame % framesBetweenStateHashes === 0 &&
      !this.#states.has(frame)
    );
  }

  /** Gives the state's hash. */
  add(frame: number, state: Buffer): string {
    this.#states.set(frame, state);
    const [oldest] = this.#states.keys();
    if (oldest !== undefined && this.#states.size > mostStates) this.#states.delete(oldest);
    return createHash("sha256").update(state).digest("hex");
  }

  get(frame: number): Buffer {
    const state = this.#states.get(frame);
    if (!state) throw new Error(`The game's state at frame ${frame} was not kept.`);
    return state;
  }
}
