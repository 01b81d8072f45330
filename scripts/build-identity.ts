import { randomBytes } from "node:crypto";
import { readFileSync } from "node:fs";
import path from "node:path";
import { sentryVitePlugin } from "@sentry/bundler-plugins/vite";

const packageFile = path.join(import.meta.dirname, "..", "package.json");

/** What crash reports tell about the build, and what packaged programs do without any setting. */
export function createBuildConstants(): Record<string, string> {
  const { version } = JSON.parse(readFileSync(packageFile, "utf8"));
  const buildId = randomBytes(6).toString("hex");
  return {
    __BUNDLED_DROPBOX_APP_KEY__: JSON.stringify(
      process.env.RETROVANE_BUNDLED_DROPBOX_APP_KEY ?? "",
    ),
    __BUNDLED_SENTRY_DSN__: JSON.stringify(process.env.RETROVANE_BUNDLED_SENTRY_DSN ?? ""),
    __RELEASE_NAME__: JSON.stringify(`retrovane-desktop@${version}+${buildId}`),
  };
}

/** Puts into each script and its map an id by which a reported stack finds the sources. */
export function identifyScripts() {
  return sentryVitePlugin({
    release: { create: false, finalize: false, inject: false },
    silent: true,
    sourcemaps: { delete: false, injectDebugIds: true, upload: false },
    telemetry: false,
  });
}
