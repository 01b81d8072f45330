import type { RetrovaneDesktopApi } from "@retrovane/shared/ipc";

declare global {
  interface Window {
    /** Put there by the bridge before the page's own scripts run. */
    readonly retrovaneDesktop: RetrovaneDesktopApi;
  }
}

/** The back end as the page calls it: a request that fails tells the handler's own sentence. */
export function withPlainFailures(bridge: RetrovaneDesktopApi): RetrovaneDesktopApi {
  const members = Object.entries(bridge).map(([name, member]) => {
    if (typeof member !== "function") return [name, member];
    const call = (...args: unknown[]) => {
      const result = member(...args);
      return result instanceof Promise ? result.catch(failPlainly) : result;
    };
    return [name, call];
  });
  return Object.fromEntries(members);
}

/** A sentence for the user. */
export function describeFailure(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

function failPlainly(error: unknown): never {
  const message = describeFailure(error);
  const bridgePrefix = /^Error invoking remote method '[^']*':\s*(\w*Error:\s*)?/;
  throw new Error(message.replace(bridgePrefix, "").trim(), { cause: error });
}
