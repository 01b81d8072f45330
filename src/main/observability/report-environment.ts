import type { EnvironmentVariables } from "@retrovane/shared/observability";
import { app } from "electron";

/** Put there by the build: the name of exactly this build. */
declare const __RELEASE_NAME__: string | undefined;

/** The user's variables, but what this program is can't be set. */
export function createDesktopSentryEnvironment(): EnvironmentVariables {
  return {
    ...process.env,
    RETROVANE_DESKTOP_PACKAGED: app.isPackaged ? "1" : "0",
    RETROVANE_SENTRY_RELEASE:
      typeof __RELEASE_NAME__ === "undefined" ? undefined : __RELEASE_NAME__,
  };
}
