/*
 * Holds the actions that end or leave the settings dialog: delete, launch a lobby, cancel and
 * save. Delete only opens the confirmation, and a running save or deletion turns all four off.
 */
import { Save, Trash2, Users } from "lucide-react";
import { Button } from "../../ui-kit/index.ts";
import { selectPlatformFilters, useDesktopHomeModel } from "../library/useDesktopHomeModel.ts";
import { resolveLibraryGameSupport } from "../lobby/lobby-game-policy.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./rom-settings.module.css";
import { type RomSettingsProps, useRomSettings } from "./useRomSettings.ts";

export function RomSettingsFooter({ settings }: RomSettingsProps) {
  const saving = useRomSettings(settings, (state) => state.saving);
  // Kept apart from `saving`, which only picks the label of the save button.
  const busy = useRomSettings(settings, (state) => state.saving || state.deleting);
  const { multiplayer } = useApplication();
  const game = useRomSettings(settings, (state) => state.game);
  // Judged from the game and the platform filters. When a lobby isn't supported the button is off,
  // and its tooltip gives the reason if there is one.
  const lobbySupport = resolveLibraryGameSupport(game, useDesktopHomeModel(selectPlatformFilters));
  return (
    <div className={styles.footer}>
      <Button size="md" disabled={busy} onClick={() => settings.setConfirmDeleteOpen(true)}>
        <Trash2 size={14} aria-hidden="true" /> Delete ROM
      </Button>
      <Button
        size="md"
        disabled={busy || !lobbySupport.supported}
        title={lobbySupport.reason ?? "Start a multiplayer lobby"}
        onClick={() => {
          // No save is called here: the settings close first, and the lobby then gets the id this
          // render already holds.
          settings.close();
          multiplayer.createLobbyForGame(game.id);
        }}
      >
        <Users size={14} aria-hidden="true" /> Launch Lobby
      </Button>
      <span className={styles.spacer} />
      <Button size="md" disabled={busy} onClick={settings.close}>
        Cancel
      </Button>
      <Button size="md" variant="primary" disabled={busy} onClick={settings.save}>
        <Save size={14} aria-hidden="true" /> {saving ? "Saving..." : "Save Changes"}
      </Button>
    </div>
  );
}
