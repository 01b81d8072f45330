/*
 * Answers requests about the gamer tag. Reading and checking go straight to the tag service, while
 * saving and clearing also bring presence in line with the new tag before the page is answered.
 */
import type { DesktopGamerTagSnapshot } from "@retrovane/shared/netplay";
import type { DesktopGamerTagService } from "../account/gamer-tag-service.ts";
import type { DesktopPresenceService } from "../account/presence-service.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createGamerTagHandlers({
  desktopGamerTagService: service,
  desktopPresenceService: presence,
}: {
  desktopGamerTagService: DesktopGamerTagService;
  desktopPresenceService: Pick<DesktopPresenceService, "syncWithGamerTag">;
}): PageRequestHandlers<"gamerTag"> {
  // Hands back the snapshot it got, so it can wrap an answer. Whatever the sync returns isn't
  // awaited.
  const showPresence = (snapshot: DesktopGamerTagSnapshot) => {
    presence.syncWithGamerTag(snapshot.gamerTag);
    return snapshot;
  };
  return {
    getDesktopGamerTag: () => service.getGamerTag(),
    checkDesktopGamerTagAvailability: (request) => service.checkAvailability(request),
    // A save that rejects never reaches presence.
    saveDesktopGamerTag: async (request) => showPresence(await service.saveGamerTag(request)),
    clearDesktopGamerTag: async () => showPresence(await service.clearGamerTag()),
  };
}
