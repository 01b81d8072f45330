/*
 * Lets the user pick a backup and, once the store holds a preview of it, shows what it contains
 * and how it will be merged. The source rows come first; the preview rows appear below them only
 * while there is a preview. That preview is passed down as a prop, while the user's decisions, the
 * settings mode and the slots to overwrite, are read from the store and written back through the
 * backups object. Nothing is imported until the button at the end calls handleImport.
 */
import type { BackupPreview } from "@retrovane/shared/backup";
import { Upload } from "lucide-react";
import { useStore } from "zustand";
import { Button, FormRow, Pill, SettingsSection, Toggle } from "../../ui-kit/index.ts";
import { formatByteCount } from "../format-byte-count.ts";
import { formatDate } from "../format-date.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { FactCells } from "../settings/pages/FactCells.tsx";
import { ChoiceRow } from "../settings/SettingRows.tsx";
import { BackupSourceRows } from "./BackupSourceRows.tsx";
import { createSettingsRestoreHint, createSettingsWarningLabel } from "./backup-texts.ts";
import styles from "./backups.module.css";

/**
 * Holds the source rows and mounts the rest on demand, so the components below can count on a
 * preview being there.
 */
export function BackupImportSettingsSection() {
  const { backups } = useApplication();
  // Selects the preview alone, so other changes in the store, such as a flipped overwrite switch,
  // don't render this component again.
  const preview = useStore(backups.store, (state) => state.preview);
  return (
    <SettingsSection
      icon={<Upload size={17} />}
      title="Import Backup"
      description="Preview and merge backup archives from local storage or cloud."
    >
      <BackupSourceRows />
      {preview && <PreviewRows preview={preview} />}
    </SettingsSection>
  );
}

/**
 * Label and colour for each settings mode. The keys must cover the modes of the store, because
 * SettingsContents takes label and variant straight from the lookup. The labels repeat those of
 * the "Settings restore" choice and should change together with them.
 */
const settingsPills = {
  merge: { label: "Merge profiles", variant: "green" },
  replace: { label: "Replace", variant: "amber" },
  skip: { label: "Skip", variant: "default" },
} as const;

/**
 * Turns one preview into facts, choices and the import button. Subscribing to single fields keeps
 * it from rendering on unrelated changes in the store.
 */
function PreviewRows({ preview }: { preview: BackupPreview }) {
  const { backups } = useApplication();
  // Blocks the import button here and the overwrite toggles in SlotConflicts.
  const busy = useStore(backups.store, (state) => state.busy);
  const settingsMode = useStore(backups.store, (state) => state.settingsMode);
  const { settings, slotConflicts } = preview;
  // When the backup has no settings, the restore choice is disabled and shows "skip", whatever
  // mode the store holds; the stored mode itself isn't touched. The save state fact adds plain and
  // library entries, so 4 and 3 show as 7. Warnings are joined into one paragraph, and the list of
  // conflicts is left out when there are none. The two violet pills are labels, not buttons.
  return (
    <>
      <FactCells
        narrow
        facts={[
          { caption: "Exported", value: formatDate(preview.createdAt) },
          { caption: "App", value: preview.appVersion },
          { caption: "Systems", value: String(preview.systems.length) },
          { caption: "Games", value: String(preview.gameCount) },
          { caption: "Settings", value: settings.included ? "Included" : "Library only" },
          { caption: "ROMs", value: formatByteCount(preview.romSizeBytes) },
          { caption: "Screenshots", value: String(preview.screenshotCount) },
          {
            caption: "Save States",
            value: String(preview.saveStateCount + preview.saveStateLibraryEntryCount),
          },
          { caption: "Conflicts", value: String(slotConflicts.length) },
        ]}
      />
      <ChoiceRow
        label="Settings restore"
        hint={createSettingsRestoreHint(preview, settingsMode)}
        disabled={!settings.included}
        labels={{ merge: "Merge profiles", replace: "Replace", skip: "Skip" }}
        value={settings.included ? settingsMode : "skip"}
        onChange={(mode) => backups.choose({ settingsMode: mode })}
      />
      {settings.included && <SettingsContents settings={settings} />}
      {settings.warnings.length > 0 && (
        <p className={styles.status}>
          {settings.warnings.map(createSettingsWarningLabel).join(" ")}
        </p>
      )}
      <FormRow
        label="ROM conflicts"
        hint={`${preview.identicalRomCount} identical skipped; ${preview.differentHashGameCount} same-title different-hash games kept separately.`}
        control={<Pill variant="violet">Safe merge</Pill>}
      />
      <FormRow
        label="Save-slot conflicts"
        hint={`${slotConflicts.length} active slots already exist; keep both is the default.`}
        control={<Pill variant="violet">Review</Pill>}
      />
      {slotConflicts.length > 0 && <SlotConflicts conflicts={slotConflicts} />}
      <FormRow
        control={
          <Button disabled={busy} size="md" variant="primary" onClick={backups.handleImport}>
            <Upload size={15} aria-hidden="true" />
            Import
          </Button>
        }
      />
    </>
  );
}

/**
 * Names the parts of the settings in the backup and repeats the chosen mode as a pill. It is
 * mounted only when settings are included, so the mode from the store can be shown as it is,
 * without the fallback to "skip".
 */
function SettingsContents({ settings }: Pick<BackupPreview, "settings">) {
  const { backups } = useApplication();
  const { label, variant } = settingsPills[useStore(backups.store, (state) => state.settingsMode)];
  const { importedSourcePathCount, watchFolderPathCount } = settings;
  // Each entry is either its text or false. The hint filters out the false ones before joining, so
  // app settings and controllers alone give "app defaults, controllers", with no stray commas.
  const contents = [
    settings.appSettingsIncluded && "app defaults",
    settings.audioVideoSettingsIncluded && "audio/video/voice",
    settings.controllerSettingsIncluded && "controllers",
    settings.inputMappingProfileIncluded && "legacy input profile",
  ];
  // The path row appears if either count is above zero and then names both, so 2 watch folders and
  // no imported sources still read as "2" and "0".
  return (
    <>
      <FormRow
        label="Settings contents"
        hint={contents.filter(Boolean).join(", ")}
        control={<Pill variant={variant}>{label}</Pill>}
      />
      {watchFolderPathCount + importedSourcePathCount > 0 && (
        <FormRow
          label="Path metadata"
          hint={`${watchFolderPathCount} watch folders and ${importedSourcePathCount} imported sources are previewed but not applied by a normal settings restore.`}
          control={<Pill variant="amber">Preview only</Pill>}
        />
      )}
    </>
  );
}

/**
 * Lists the save slots that already exist, each with a toggle for overwriting. The key of a
 * conflict is both the React key and the value kept in the store, so it has to be unique within
 * the preview.
 */
function SlotConflicts({ conflicts }: { conflicts: BackupPreview["slotConflicts"] }) {
  const { backups } = useApplication();
  const busy = useStore(backups.store, (state) => state.busy);
  // Holds the keys switched to overwrite. A conflict whose key is absent shows as off, so an empty
  // list means that no slot is marked.
  const overwriteSlotKeys = useStore(backups.store, (state) => state.overwriteSlotKeys);
  // The visible word "Overwrite" is hidden from assistive technology because the toggle's own
  // label already says it, together with the game and the slot. "Default core" replaces a coreId
  // that is null or undefined, but not an empty one.
  return (
    <ul className={styles.conflicts}>
      {conflicts.map(({ coreId, gameTitle, key, slotId }) => (
        <li key={key}>
          <FormRow
            label={gameTitle}
            hint={`${coreId ?? "Default core"} - ${slotId}`}
            control={
              <>
                <span aria-hidden="true">Overwrite</span>
                <Toggle
                  aria-label={`Overwrite ${gameTitle} ${slotId}`}
                  disabled={busy}
                  on={overwriteSlotKeys.includes(key)}
                  onChange={(isOn) => backups.handleOverwriteSlotKeyChanged(key, isOn)}
                />
              </>
            }
          />
        </li>
      ))}
    </ul>
  );
}
