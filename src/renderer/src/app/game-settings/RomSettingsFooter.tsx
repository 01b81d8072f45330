import { Save, Trash2 } from "lucide-react";
import { Button } from "../../ui-kit/index.ts";
import styles from "./rom-settings.module.css";
import { type RomSettingsProps, useRomSettings } from "./useRomSettings.ts";

export function RomSettingsFooter({ settings }: RomSettingsProps) {
  const saving = useRomSettings(settings, (state) => state.saving);
  const busy = useRomSettings(settings, (state) => state.saving || state.deleting);
  return (
    <div className={styles.footer}>
      <Button size="md" disabled={busy} onClick={() => settings.setConfirmDeleteOpen(true)}>
        <Trash2 size={14} aria-hidden="true" /> Delete ROM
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
