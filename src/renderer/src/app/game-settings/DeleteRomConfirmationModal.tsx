/*
 * Asks for confirmation before a game is deleted, showing its title and file name and, for a disc
 * set, how many discs go with it. Whether it is open lives in `settings`, so Cancel and closing
 * only set that flag to false, while the delete button hands over to `deleteGame`.
 */
import { Badge, Button, Modal } from "../../ui-kit/index.ts";
import styles from "./rom-settings.module.css";
import { type RomSettingsProps, useRomSettings } from "./useRomSettings.ts";

export function DeleteRomConfirmationModal({ settings }: RomSettingsProps) {
  const open = useRomSettings(settings, (state) => state.confirmDeleteOpen);
  // While a deletion runs both buttons are off, so it can't be started twice from here.
  const deleting = useRomSettings(settings, (state) => state.deleting);
  const { discSet, fileName, title } = useRomSettings(settings, (state) => state.game);
  return (
    <Modal
      open={open}
      title="Delete ROM"
      width={440}
      headerActions={<Badge variant="fav">Danger</Badge>}
      onClose={() => settings.setConfirmDeleteOpen(false)}
    >
      <p className={styles.text}>
        This deletes the library's copy of the game with its save states, screenshots and cheats.
        {discSet && ` All ${discSet.discCount} discs of the set are deleted.`} Only a copy outside
        the library stays, if there still is one.
      </p>
      <div className={styles.summary}>
        <strong>{title}</strong>
        <span className={styles.detail}>{fileName}</span>
      </div>
      <div className={styles.actions}>
        <Button size="md" disabled={deleting} onClick={() => settings.setConfirmDeleteOpen(false)}>
          Cancel
        </Button>
        <Button size="md" disabled={deleting} onClick={settings.deleteGame}>
          {deleting ? "Deleting..." : "Delete ROM"}
        </Button>
      </div>
    </Modal>
  );
}
