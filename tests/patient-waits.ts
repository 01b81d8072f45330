import { vi } from "vitest";
import { longestWaitMs } from "./longest-wait.ts";

const { waitFor } = vi;
vi.waitFor = (callback, options) =>
  waitFor(callback, typeof options === "number" ? options : { timeout: longestWaitMs, ...options });

// Vitest's waits look here, and would push a faked clock on with each of their attempts.
vi.isFakeTimers = () => false;
