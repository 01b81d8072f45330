/*
 * Turns environment variables into the one configuration for crash reporting. A small reader trims
 * and parses each variable and gives a fallback for what is blank or unreadable. The mode then
 * decides how far a value counts: "custom" takes it as read, while any other mode caps it or
 * ignores it. The address is resolved on its own, and without one the result is never enabled.
 */
import { isWordForOn } from "../environment/index.ts";
import type { KnownFolders } from "./cut-paths.ts";

/** One configuration drives crash reporting in the back end and in the page. Rates go from 0 to 1. */
export interface DesktopSentryRuntimeConfig {
  debug: boolean;
  /** Where reports go; null switches reporting off. */
  dsn: string | null;
  /**
   * True only when there is an address as well; the switch alone isn't enough.
   */
  enabled: boolean;
  environment: string;
  logsEnabled: boolean;
  maxEventsPerFingerprintPerMinute: number;
  maxEventsPerMinute: number;
  /** "free" keeps every rate and limit low. */
  mode: "free" | "custom";
  profileSessionSampleRate: number;
  profilingEnabled: boolean;
  release: string;
  rendererProfilingEnabled: boolean;
  replaysOnErrorSampleRate: number;
  replaysSessionSampleRate: number;
  tracesSampleRate: number;
}

/** What the page gets, so that it takes the same paths out of its reports. */
export interface DesktopSentryPageConfig extends DesktopSentryRuntimeConfig {
  knownFolders: KnownFolders;
}

export type EnvironmentVariables = Readonly<Record<string, string | undefined>>;

/** Put there by the build, which may carry no address. */
declare const __BUNDLED_SENTRY_DSN__: string | undefined;

export function createDesktopSentryRuntimeConfig(
  environment: EnvironmentVariables,
  appVersion?: string,
): DesktopSentryRuntimeConfig {
  const read = new VariableReader(environment);
  const isCustom = read.text("RETROVANE_SENTRY_MODE") === "custom";
  const dsn = resolveDesktopSentryDsn(environment);
  // Only goes into the release name, and only when no release was set.
  const version = appVersion ?? read.text("npm_package_version") ?? "dev";

  const customSwitch = (name: string) => isCustom && read.switch(name, false);
  const customRate = (name: string) => (isCustom ? read.rate(name) : 0);
  // Outside custom mode a rate may be lowered but not raised: 0.004 stays under a cap of 0.01, 0.5
  // becomes 0.01, and an unset rate is 0.
  const cappedRate = (name: string, cap: number) =>
    isCustom ? read.rate(name) : Math.min(read.rate(name), cap);
  // The cap doubles as the default outside custom mode: with a cap of 30, "100" and an unset
  // variable both give 30, and "10" gives 10. Custom mode has its own default and no upper bound.
  const limit = (name: string, custom: number, cap: number) =>
    isCustom ? read.wholeNumber(name, custom) : Math.min(read.wholeNumber(name, cap), cap);

  return {
    debug: read.switch("RETROVANE_SENTRY_DEBUG", false),
    dsn,
    enabled: dsn !== null && read.switch("RETROVANE_SENTRY_ENABLED", true),
    environment:
      read.text("RETROVANE_SENTRY_ENVIRONMENT") ??
      (environment.NODE_ENV === "development" ? "development" : "production"),
    logsEnabled: customSwitch("RETROVANE_SENTRY_LOGS_ENABLED"),
    maxEventsPerFingerprintPerMinute: limit(
      "RETROVANE_SENTRY_MAX_EVENTS_PER_FINGERPRINT_PER_MINUTE",
      10,
      3,
    ),
    maxEventsPerMinute: limit("RETROVANE_SENTRY_MAX_EVENTS_PER_MINUTE", 120, 30),
    mode: isCustom ? "custom" : "free",
    profileSessionSampleRate: customRate("RETROVANE_SENTRY_PROFILE_SESSION_SAMPLE_RATE"),
    profilingEnabled: customSwitch("RETROVANE_SENTRY_PROFILING_ENABLED"),
    release: read.text("RETROVANE_SENTRY_RELEASE") ?? `retrovane-desktop@${version}`,
    rendererProfilingEnabled: customSwitch("RETROVANE_SENTRY_RENDERER_PROFILING_ENABLED"),
    replaysOnErrorSampleRate: cappedRate("RETROVANE_SENTRY_REPLAY_ON_ERROR_SAMPLE_RATE", 0.01),
    replaysSessionSampleRate: cappedRate("RETROVANE_SENTRY_REPLAY_SESSION_SAMPLE_RATE", 0.001),
    tracesSampleRate: cappedRate("RETROVANE_SENTRY_TRACES_SAMPLE_RATE", 0.01),
  };
}

/** An address that was set wins; only packaged builds fall back to the one that they carry. */
export function resolveDesktopSentryDsn(environment: EnvironmentVariables): string | null {
  const read = new VariableReader(environment);
  const dsn = read.text("RETROVANE_SENTRY_DSN");
  if (dsn) return dsn;
  // The two defaults differ: a build counts as unpackaged until told otherwise, but a packaged one
  // uses its address unless that is switched off.
  const mayUseBundled =
    read.switch("RETROVANE_DESKTOP_PACKAGED", false) &&
    read.switch("RETROVANE_SENTRY_USE_BUNDLED_DSN", true);
  // Where the build defines no such constant, reading it directly would throw; typeof doesn't.
  if (!mayUseBundled || typeof __BUNDLED_SENTRY_DSN__ === "undefined") return null;
  return __BUNDLED_SENTRY_DSN__ || null;
}

/** What can't be read counts as absent. */
class VariableReader {
  constructor(private readonly environment: EnvironmentVariables) {}

  /**
   * Blank text becomes undefined, so callers can chain defaults with ?? and treat blank as unset.
   */
  text(name: string): string | undefined {
    return this.environment[name]?.trim() || undefined;
  }

  /**
   * The fallback is for absent text only. A word that doesn't mean "on" gives false, even where
   * the fallback is true.
   */
  switch(name: string, fallback: boolean): boolean {
    const text = this.text(name);
    return text === undefined ? fallback : isWordForOn(text);
  }

  /**
   * Held between 0 and 1: "1.5" gives 1, "-2" gives 0, and so does unreadable text.
   */
  rate(name: string): number {
    return Math.min(Math.max(this.number(name, 0), 0), 1);
  }

  wholeNumber(name: string, fallback: number): number {
    // Rounded down before the test for zero, so "0.9" becomes 0 and takes the fallback, while
    // "12.9" gives 12.
    const value = Math.floor(this.number(name, fallback));
    return value > 0 ? value : fallback;
  }

  private number(name: string, fallback: number): number {
    // Number wants the whole text to be a number: "0.5 or so" gives NaN and falls back, where
    // parseFloat would have read 0.5.
    const value = Number(this.text(name) ?? fallback);
    return Number.isFinite(value) ? value : fallback;
  }
}
