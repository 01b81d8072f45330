import type { RetrovaneDesktopApi } from "@retrovane/shared/ipc";

declare global {
  interface Window {
    /** Put there by the bridge before the page's own scripts run. */
    readonly retrovaneDesktop: RetrovaneDesktopApi;
  }
}

export const desktop = window.retrovaneDesktop;
