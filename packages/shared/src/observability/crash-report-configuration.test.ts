/*
 * Checks how environment variables become the crash reporting configuration. One test compares the
 * whole result for an empty environment, a table then sets a few variables at a time and looks
 * only at the fields they touch, and a last table covers the address that a build carries.
 * Variables are passed in as plain objects, so the real environment of the test run plays no part.
 */
import { afterEach, expect, it, vi } from "vitest";
import {
  createDesktopSentryRuntimeConfig,
  type DesktopSentryRuntimeConfig,
  type EnvironmentVariables,
} from "./crash-report-configuration.ts";

// The stubbed build constant is global and would otherwise reach later tests.
afterEach(() => vi.unstubAllGlobals());

/** Without the prefix that all names share. */
function configure(variables: Record<string, string>, appVersion?: string) {
  const names = Object.entries(variables).map(([name, value]) => [
    `RETROVANE_SENTRY_${name}`,
    value,
  ]);
  return createDesktopSentryRuntimeConfig(Object.fromEntries(names), appVersion);
}

it("reports nothing unless told where to", () => {
  // Compared in full, so a new field or a changed default must be entered here too.
  expect(configure({}, "1.2.3")).toEqual({
    debug: false,
    dsn: null,
    enabled: false,
    environment: "production",
    logsEnabled: false,
    maxEventsPerFingerprintPerMinute: 3,
    maxEventsPerMinute: 30,
    mode: "free",
    profileSessionSampleRate: 0,
    profilingEnabled: false,
    release: "retrovane-desktop@1.2.3",
    rendererProfilingEnabled: false,
    replaysOnErrorSampleRate: 0,
    replaysSessionSampleRate: 0,
    tracesSampleRate: 0,
  });
});

// The mode is trimmed but must match in case: " custom " lifts the caps, whereas "Custom" stays
// "free" and brings a rate of 0.5 down to 0.01.
it.each<[Record<string, string>, Partial<DesktopSentryRuntimeConfig>]>([
  [{ DSN: "  " }, { dsn: null, enabled: false }],
  [{ DSN: " https://key@host/1 " }, { dsn: "https://key@host/1", enabled: true }],
  [
    { DSN: "any", ENABLED: "2" },
    { dsn: "any", enabled: false },
  ],
  [{ DSN: "any", ENABLED: "Yes" }, { enabled: true }],
  [
    { MODE: "Custom", TRACES_SAMPLE_RATE: "0.5" },
    { mode: "free", tracesSampleRate: 0.01 },
  ],
  [{ TRACES_SAMPLE_RATE: "0.004" }, { tracesSampleRate: 0.004 }],
  [
    { MODE: " custom ", TRACES_SAMPLE_RATE: "1.5" },
    { mode: "custom", tracesSampleRate: 1 },
  ],
  [{ MODE: "custom", TRACES_SAMPLE_RATE: "-2" }, { tracesSampleRate: 0 }],
  [{ MODE: "custom", TRACES_SAMPLE_RATE: "0.5 or so" }, { tracesSampleRate: 0 }],
  [{ MAX_EVENTS_PER_MINUTE: "100" }, { maxEventsPerMinute: 30 }],
  [{ MAX_EVENTS_PER_MINUTE: "10" }, { maxEventsPerMinute: 10 }],
  [{ MAX_EVENTS_PER_MINUTE: "0.9" }, { maxEventsPerMinute: 30 }],
  [{ MAX_EVENTS_PER_MINUTE: "12.9", MODE: "custom" }, { maxEventsPerMinute: 12 }],
  [{ LOGS_ENABLED: "1" }, { logsEnabled: false }],
  [{ LOGS_ENABLED: "1", MODE: "custom" }, { logsEnabled: true }],
])("reads %j", (variables, expected) => {
  expect(configure(variables)).toMatchObject(expected);
});

// The last row has the bundled address at hand too, but without the packaged mark it isn't used.
it.each<[EnvironmentVariables, string | null]>([
  [{ RETROVANE_DESKTOP_PACKAGED: "1" }, "https://bundled@host/1"],
  [{ RETROVANE_DESKTOP_PACKAGED: "1", RETROVANE_SENTRY_USE_BUNDLED_DSN: "false" }, null],
  [{ RETROVANE_DESKTOP_PACKAGED: "1", RETROVANE_SENTRY_DSN: "own" }, "own"],
  [{}, null],
])("with %j, a build that carries an address reports to %s", (environment, dsn) => {
  // The code reads the constant as a bare name, which is looked up on the global object when no
  // build has replaced it.
  vi.stubGlobal("__BUNDLED_SENTRY_DSN__", "https://bundled@host/1");
  expect(createDesktopSentryRuntimeConfig(environment).dsn).toBe(dsn);
});
