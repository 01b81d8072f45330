/*
 * Joins the stored cheat sets, the remote catalogue and the running game behind one set of calls.
 * A change is first written to the game's file, and the full list that comes back is then passed
 * through the running game's cheats, whose result goes to the caller. Searches and imports also
 * need the game to be in the library and remote lookups to be switched on.
 */
import type { CheatCandidate, CheatSet, ManualCheatSetInput } from "@retrovane/shared/cheats";
import type { LibraryGame } from "@retrovane/shared/library";
import type { DesktopLibrarySnapshotService } from "../library/snapshot/library-snapshot-service.ts";
import type { DesktopAppSettingsService } from "../settings/app-settings.ts";
import type { DesktopRemoteCheatCatalogClient } from "./cheat-catalog-client.ts";
import type { DesktopCheatSetFile } from "./cheat-set-file.ts";
import type { RunningGameCheats } from "./running-cheats.ts";

/** The cheats of the library's games. A running game hears of every change. */
export class DesktopCheatService {
  constructor(
    private readonly file: DesktopCheatSetFile,
    private readonly catalog: DesktopRemoteCheatCatalogClient,
    private readonly runningCheats: RunningGameCheats,
    private readonly library: Pick<DesktopLibrarySnapshotService, "getSnapshot">,
    private readonly appSettings: Pick<DesktopAppSettingsService, "getSettings">,
  ) {}

  async listCheatSets(gameId: string): Promise<CheatSet[]> {
    // The list passes through here because a running game can hold cheats back, so what is shown
    // may differ from what is stored.
    return this.runningCheats.present(gameId, await this.file.listCheatSets(gameId));
  }

  async searchCheats(libraryGameId: string): Promise<{ candidates: CheatCandidate[] }> {
    const game = await this.findLibraryGame(libraryGameId);
    // Checked before the catalogue is asked, so that no request goes out while lookups are
    // disabled. Cheats typed by hand don't depend on this setting.
    await this.ensureRemoteCheatsEnabled();
    return this.catalog.searchCheats(game);
  }

  async importCheatCandidate(libraryGameId: string, candidateId: string): Promise<CheatSet[]> {
    const game = await this.findLibraryGame(libraryGameId);
    await this.ensureRemoteCheatsEnabled();
    const options = await this.catalog.loadCandidate(game, candidateId);
    const cheatSets = await this.file.importCheatSets(game.id, game.systemId, candidateId, options);
    return this.runningCheats.sync(game.id, cheatSets);
  }

  async saveManualCheatSet(request: ManualCheatSetInput): Promise<CheatSet[]> {
    return this.runningCheats.sync(request.gameId, await this.file.addManualCheatSet(request));
  }

  async updateCheatSet(request: {
    cheatSetId: string;
    enabled: boolean;
    gameId: string;
  }): Promise<CheatSet[]> {
    const cheatSets = await this.file.updateCheatSet(request);
    // Must come before the sync: a cheat held back since the game's start would otherwise still be
    // sent as off, even though the user has just switched it on. Other cheats stay held.
    this.runningCheats.release(request.gameId, request.cheatSetId);
    return this.runningCheats.sync(request.gameId, cheatSets);
  }

  async deleteCheatSet(request: { cheatSetId: string; gameId: string }): Promise<CheatSet[]> {
    return this.runningCheats.sync(request.gameId, await this.file.deleteCheatSet(request));
  }

  private async findLibraryGame(libraryGameId: string): Promise<LibraryGame> {
    const { libraryGames } = await this.library.getSnapshot();
    const game = libraryGames.find(({ id }) => id === libraryGameId);
    // An import needs the game's system to choose a variant, so an id unknown to the library ends
    // the call here.
    if (!game) throw new Error(`Library game not found: ${libraryGameId}`);
    return game;
  }

  private async ensureRemoteCheatsEnabled(): Promise<void> {
    const { services } = await this.appSettings.getSettings();
    if (!services.cheatsEnabled) throw new Error("Cheat lookups are disabled in Settings.");
  }
}
