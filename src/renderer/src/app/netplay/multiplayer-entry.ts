/*
 * Takes a wish for multiplayer through two checks, first the version and then the gamer tag, and
 * opens or creates the lobby if both pass. A failed version check ends it with a warning.
 */
import type { Lobby } from "../lobby/lobby.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";
import type { DesktopUpdates } from "../updates/desktop-updates.ts";
import type { GamerTagGate, MultiplayerIntent } from "./gamer-tag-gate.ts";

interface MultiplayerEntryDependencies {
  gamerTagGate: GamerTagGate;
  lobby: Lobby;
  showToast: ShowToast;
  updates: DesktopUpdates;
}

/** The way from the library to a lobby: for players with the current version and a name. */
export class MultiplayerEntry {
  readonly #dependencies: MultiplayerEntryDependencies;

  constructor(dependencies: MultiplayerEntryDependencies) {
    this.#dependencies = dependencies;
  }

  openLobby = (): Promise<void> => this.#run({ kind: "openLobby" });

  createLobbyForGame = (libraryGameId: string): Promise<void> =>
    this.#run({ kind: "createLobbyForGame", libraryGameId });

  async #run(intent: MultiplayerIntent): Promise<void> {
    const { gamerTagGate, lobby, showToast, updates } = this.#dependencies;
    // Comes before the tag, so a player who has to update first isn't asked for a name in vain.
    const requirement = await updates.requireCurrentVersionForMultiplayer();
    if (!requirement.allowed) {
      showToast({
        dedupeKey: "desktop-multiplayer-update-required",
        message: requirement.message,
        title: "Update required for multiplayer",
        tone: "warning",
      });
      return;
    }
    // False means that the gate has kept the intent and goes on with it after a tag is saved.
    // Running it here as well would carry it out too early.
    if (await gamerTagGate.requireGamerTagForMultiplayer(intent)) {
      await executeMultiplayerIntent(lobby, intent);
    }
  }
}

/**
 * Needs no instance of the class, so a stored intent can be carried out later with nothing but a
 * lobby.
 */
export async function executeMultiplayerIntent(
  lobby: Lobby,
  intent: MultiplayerIntent,
): Promise<void> {
  if (intent.kind === "openLobby") lobby.openModal();
  else await lobby.createLobbyForGame(intent.libraryGameId);
}
