/*
 * Checks which values of the variable let a message through: "1" and " On ", despite its spaces
 * and capital, log once, while "off" logs nothing.
 */
import { afterEach, expect, it, vi } from "vitest";
import { logMetadataDebug } from "./debug-log.ts";

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

it.each([
  [" On ", 1],
  ["1", 1],
  ["off", 0],
])("with %j from an environment file, it logs %i times", (value, times) => {
  const info = vi.spyOn(console, "info").mockReturnValue();
  vi.stubEnv("RETROVANE_METADATA_DEBUG_LOGS", value);
  logMetadataDebug("info", "resolve completed", {});
  expect(info).toHaveBeenCalledTimes(times);
});
