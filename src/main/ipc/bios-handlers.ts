/*
 * Passes the page's BIOS requests on to the manager, which does the work; the handlers only unpack
 * the identifiers.
 */
import type { DesktopBiosManagerService } from "../bios/bios-manager.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";
import { findIpcSenderWindow } from "./request-sender.ts";

export function createBiosHandlers({
  desktopBiosManagerService: manager,
}: {
  desktopBiosManagerService: DesktopBiosManagerService;
}): PageRequestHandlers<"bios"> {
  return {
    getBiosManagerSnapshot: () => manager.getSnapshot(),
    // Importing and replacing start from a requirement and also hand over the window that asked,
    // found from the event. The other changes name an existing record and need no window.
    importBiosFile: ({ requirementId }, event) =>
      manager.importBiosFile(requirementId, findIpcSenderWindow(event)),
    replaceBiosFile: ({ requirementId }, event) =>
      manager.replaceBiosFile(requirementId, findIpcSenderWindow(event)),
    removeBiosFile: ({ recordId }) => manager.removeBiosFile(recordId),
    setActiveBiosFile: ({ recordId }) => manager.setActiveBiosFile(recordId),
    revealBiosFile: ({ recordId }) => manager.revealBiosFile(recordId),
  };
}
