/*
 * Lets the user decide what goes into a backup and where it is sent, then starts the export. The
 * choices live in the backups store, not in this component: rows read their value from it and hand
 * changes to methods of the backups object. Presets and single switches write to the same
 * categories, so the chosen preset is worked out from the switches instead of being stored beside
 * them. Counts and sizes come from a summary that may be absent, in which case zeros are shown.
 */
import { Archive, Download } from "lucide-react";
import { useStore } from "zustand";
import { Button, FormRow, SegmentedButtonToggle, SettingsSection } from "../../ui-kit/index.ts";
import { formatByteCount } from "../format-byte-count.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { listChoices } from "../settings/list-choices.ts";
import { FactCells } from "../settings/pages/FactCells.tsx";
import { ChoiceRow, SelectRow, SwitchRow } from "../settings/SettingRows.tsx";
import { backupPresetCategories, resolveBackupPresetMode } from "./backup-presets.ts";
import { createPlaceOptions } from "./backup-texts.ts";
import styles from "./backups.module.css";
import { canExport, findDropbox } from "./backups.ts";

/**
 * The type parameter ties these keys to backupPresetCategories, so that a chosen key can be looked
 * up there. "custom" is not one of the choices.
 */
const presets = listChoices<keyof typeof backupPresetCategories>({
  settingsOnly: "Settings Only",
  fullSetup: "Full Setup",
  libraryArchive: "Library Archive",
});

/**
 * One switch row per entry. The category serves as key into the store's categories and as argument
 * of setCategory, which is why the literals are kept with "as const"; whatever else an entry holds
 * is spread into the row, so a new field here becomes a prop there.
 */
const categorySwitches = [
  {
    category: "settings",
    label: "Settings",
    hint: "App defaults, audio/video, controller profiles, shortcuts, and macros.",
  },
  { category: "roms", label: "ROMs", hint: "Managed game files can make backups large." },
  { category: "screenshots", label: "Screenshots" },
  { category: "saveStates", label: "Save States" },
] as const;

/**
 * Reads the store, works out three display values and lays out the rows. It keeps no state of its
 * own.
 */
export function BackupExportSettingsSection() {
  const { backups } = useApplication();
  // Takes the whole state without a selector, because findDropbox and canExport are given all of
  // it. Any change in the store therefore renders this section again.
  const state = useStore(backups.store);
  const { categories, exportDestination, romScopeMode, selectedPlatformIds, summary } = state;
  // An empty list stands in for a missing summary, which also keeps the per-system switches
  // hidden.
  const systems = summary?.systems ?? [];
  // Adds two separate counts into the one number shown: 12 save states and 5 library entries give
  // 17. Each falls back to 0 by itself.
  const saveStateCount =
    (summary?.saveStateCount ?? 0) + (summary?.saveStateLibraryEntryCount ?? 0);
  // With "allSystems" the stored selection is ignored. Given 8 systems and 3 selected ids, the
  // hint says 8 for "allSystems" and 3 otherwise.
  const selectedSystemCount =
    romScopeMode === "allSystems" ? systems.length : selectedPlatformIds.length;
  // The counts and sizes come straight from the summary, so switching a category off changes only
  // the "Settings" fact here. The preset handler passes over "custom" before the lookup, since
  // that value has no categories to apply. Changing the ROM scope sends just the mode, not the
  // selected ids. The system switches need both the "selectedSystems" mode and at least one
  // system. handleExport is passed without its object, so it must not depend on "this".
  return (
    <SettingsSection
      icon={<Archive size={17} />}
      title="Export Backup"
      description="Portable local archives for settings and library content."
    >
      <FactCells
        narrow
        facts={[
          { caption: "Settings", value: categories.settings ? "On" : "Off" },
          { caption: "Games", value: String(summary?.gameCount ?? 0) },
          { caption: "ROMs", value: formatByteCount(summary?.romSizeBytes ?? 0) },
          { caption: "Screenshots", value: String(summary?.screenshotCount ?? 0) },
          { caption: "Save states", value: String(saveStateCount) },
        ]}
      />
      <FormRow
        stacked
        label="Backup preset"
        hint="Full Setup skips ROM files. Library Archive includes managed ROMs."
        control={
          <SegmentedButtonToggle
            ariaLabel="Backup preset"
            options={presets}
            value={resolveBackupPresetMode(categories)}
            onChange={(preset) =>
              preset !== "custom" && backups.choose({ categories: backupPresetCategories[preset] })
            }
          />
        }
      />
      <SelectRow
        label="Export to"
        hint={
          exportDestination === "dropbox"
            ? "Uploads the backup archive to your Dropbox app folder."
            : "Saves a .rvbackup file on this device."
        }
        options={createPlaceOptions(findDropbox(state))}
        value={exportDestination}
        onChange={(place) => backups.choose({ exportDestination: place })}
      />
      {categorySwitches.map(({ category, ...row }) => (
        <SwitchRow
          key={category}
          {...row}
          value={categories[category]}
          onChange={(isIncluded) => backups.setCategory(category, isIncluded)}
        />
      ))}
      <ChoiceRow
        label="ROM scope"
        hint={`${selectedSystemCount} systems selected.`}
        labels={{ allSystems: "All systems", selectedSystems: "Selected systems" }}
        value={romScopeMode}
        onChange={(mode) => backups.choose({ romScopeMode: mode })}
      />
      {romScopeMode === "selectedSystems" && systems.length > 0 && (
        <FormRow
          stacked
          label="Selected systems"
          control={
            <ul className={styles.list}>
              {systems.map(({ gameCount, platformId, romSizeBytes, title }) => (
                <li key={platformId}>
                  <SwitchRow
                    label={title}
                    hint={`${gameCount} games - ${formatByteCount(romSizeBytes)}`}
                    value={selectedPlatformIds.includes(platformId)}
                    onChange={(isSelected) => backups.selectSystem(platformId, isSelected)}
                  />
                </li>
              ))}
            </ul>
          }
        />
      )}
      <FormRow
        control={
          <Button
            disabled={!canExport(state)}
            size="md"
            variant="primary"
            onClick={backups.handleExport}
          >
            <Download size={15} aria-hidden="true" />
            Export
          </Button>
        }
      />
    </SettingsSection>
  );
}
