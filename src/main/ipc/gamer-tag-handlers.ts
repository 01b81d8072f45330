import type { DesktopGamerTagService } from "../account/gamer-tag-service.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createGamerTagHandlers({
  desktopGamerTagService: service,
}: {
  desktopGamerTagService: DesktopGamerTagService;
}): PageRequestHandlers<"gamerTag"> {
  return {
    getDesktopGamerTag: () => service.getGamerTag(),
    checkDesktopGamerTagAvailability: (request) => service.checkAvailability(request),
    saveDesktopGamerTag: (request) => service.saveGamerTag(request),
    clearDesktopGamerTag: () => service.clearGamerTag(),
  };
}
