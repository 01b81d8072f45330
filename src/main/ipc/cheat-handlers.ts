/*
 * Passes the page's cheat requests on to the cheat service, unpacking the identifiers where the
 * service takes them one by one.
 */
import type { DesktopCheatService } from "../cheats/cheat-service.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createCheatHandlers({
  desktopCheatService: cheats,
}: {
  desktopCheatService: DesktopCheatService;
}): PageRequestHandlers<"cheats"> {
  return {
    listCheatSets: ({ gameId }) => cheats.listCheatSets(gameId),
    searchCheats: ({ libraryGameId }) => cheats.searchCheats(libraryGameId),
    // The service takes the game first and the candidate second. If both are plain strings, a swap
    // here would go unnoticed by the compiler.
    importCheatCandidate: ({ candidateId, libraryGameId }) =>
      cheats.importCheatCandidate(libraryGameId, candidateId),
    saveManualCheatSet: (request) => cheats.saveManualCheatSet(request),
    updateCheatSet: (request) => cheats.updateCheatSet(request),
    deleteCheatSet: (request) => cheats.deleteCheatSet(request),
  };
}
