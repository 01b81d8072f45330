/*
 * Hands out random tokens and remembers in memory which person and room each stands for. Finding a
 * token doesn't use it up, so it can be shown again until it expires.
 */
import { randomBytes } from "node:crypto";
import type { MovableClock } from "../frame/movable-clock.ts";

interface VoicePass {
  identity: string;
  roomName: string;
}

const lifetimeMs = 60 * 60 * 1000;

/** Lets people into voice rooms, each under one name and for an hour. */
export class VoiceTokens {
  readonly #passes = new Map<string, VoicePass & { expiresAtMs: number }>();

  constructor(private readonly clock: MovableClock) {}

  issue(pass: VoicePass): { expiresAt: string; token: string } {
    const now = this.clock.now();
    // Expired passes are swept out whenever a new one is issued, so no timer is needed.
    for (const [token, { expiresAtMs }] of this.#passes) {
      if (expiresAtMs <= now) this.#passes.delete(token);
    }
    const token = randomBytes(24).toString("base64url");
    const expiresAtMs = now + lifetimeMs;
    this.#passes.set(token, { ...pass, expiresAtMs });
    return { expiresAt: new Date(expiresAtMs).toISOString(), token };
  }

  find(token: string): VoicePass | undefined {
    const pass = this.#passes.get(token);
    // A pass issued at 0 is found at 3,599,999 ms and refused at 3,600,000.
    return pass && pass.expiresAtMs > this.clock.now() ? pass : undefined;
  }
}
