/** One configuration drives crash reporting in the back end and in the page. Rates go from 0 to 1. */
export interface DesktopSentryRuntimeConfig {
  debug: boolean;
  /** Where reports go; null switches reporting off. */
  dsn: string | null;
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
