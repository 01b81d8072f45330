import { app } from "electron";
import type { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import { handleRequests } from "./handle-requests.ts";

export function registerDesktopAccountIpcHandlers({
  desktopServiceConfigurationSnapshotService,
}: {
  desktopServiceConfigurationSnapshotService: DesktopServiceConfigurationSnapshotService;
}): void {
  handleRequests("application", {
    getAppVersion: () => app.getVersion(),
    getDesktopServiceConfigurationSnapshot: () =>
      desktopServiceConfigurationSnapshotService.getSnapshot(),
  });
}
