/*
 * Answers the page's questions about the application itself: its version, as Electron reports it,
 * and the current configuration of the services.
 */
import { app } from "electron";
import type { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createApplicationHandlers({
  desktopServiceConfigurationSnapshotService,
}: {
  desktopServiceConfigurationSnapshotService: DesktopServiceConfigurationSnapshotService;
}): PageRequestHandlers<"application"> {
  return {
    getAppVersion: () => app.getVersion(),
    // Asked anew for each request, so nothing is kept here that could go stale.
    getDesktopServiceConfigurationSnapshot: () =>
      desktopServiceConfigurationSnapshotService.getSnapshot(),
  };
}
