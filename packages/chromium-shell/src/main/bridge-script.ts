import { readFileSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { pageOrigin, startPage } from "../protocol/addresses.ts";
import type { PageStart } from "../protocol/bridge-messages.ts";

const { arch, platform } = process;

/**
 * The script runs before the own page's scripts, in the main frame alone. It finds `process` as a preload
 * script of Electron does; the page finds neither that nor the bridge's address.
 */
export function createBridgeScript(file: string, start: PageStart): string {
  const { RETROVANE_RUNNER_DEBUG_LOGS } = process.env;
  const processInPage = {
    arch,
    platform,
    env: { RETROVANE_RUNNER_DEBUG_LOGS },
    versions: { electron: "chromium-shell" },
  };
  const isOwnPage = `window === top && origin === "${pageOrigin}" && location.href !== "${startPage}"`;
  return `if (${isOwnPage}) ((process, chromiumShell) => {
process.versions.chrome = /Chrome\\/([\\d.]+)/.exec(navigator.userAgent)?.[1];
${readFileSync(file, "utf8")}
})(${JSON.stringify(processInPage)}, ${JSON.stringify(start)});
//# sourceURL=${pathToFileURL(file)}`;
}
