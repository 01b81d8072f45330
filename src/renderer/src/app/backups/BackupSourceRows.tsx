/*
 * Lets the user pick where a backup is imported from and which backup it is. The chosen source
 * decides which of two rows is shown, and both rows lead to the same preview handler, which reads
 * the source and the cloud path from the store. Nothing is held in component state, so a change
 * made elsewhere, such as a lost Dropbox connection, shows here at once.
 */
import { Eye, FolderOpen, Trash2 } from "lucide-react";
import { useStore } from "zustand";
import { Button, FormRow, Select } from "../../ui-kit/index.ts";
import { formatByteCount } from "../format-byte-count.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { SelectRow } from "../settings/SettingRows.tsx";
import { createCloudBackupListHint, createPlaceOptions } from "./backup-texts.ts";
import styles from "./backups.module.css";
import { findDropbox } from "./backups.ts";

/** Where the backup comes from, and which one it is. */
export function BackupSourceRows() {
  const { backups } = useApplication();
  const importSource = useStore(backups.store, (state) => state.importSource);
  // The selector returns an object held in the snapshot, not a new one, so this renders again only
  // when the snapshot brings another provider object.
  const provider = useStore(backups.store, findDropbox);
  return (
    <>
      <SelectRow
        label="Import from"
        hint={
          importSource === "dropbox"
            ? "Preview a backup stored in your Dropbox app folder."
            : "Choose a .rvbackup file from this device."
        }
        options={createPlaceOptions(provider)}
        value={importSource}
        onChange={backups.handleImportSourceChanged}
      />
      {importSource === "dropbox" ? <CloudBackupRow /> : <BackupFileRow />}
    </>
  );
}

/**
 * Shows the path of the previewed backup, not of a file merely picked: until a preview succeeds
 * there is no path, and choosing a file and previewing it are one step.
 */
function BackupFileRow() {
  const { backups } = useApplication();
  const busy = useStore(backups.store, (state) => state.busy);
  const preview = useStore(backups.store, (state) => state.preview);
  return (
    <FormRow
      label="Backup file"
      hint={<span className={styles.path}>{preview?.backupFilePath ?? "No backup selected."}</span>}
      control={
        <Button disabled={busy} size="md" onClick={backups.handlePreview}>
          <FolderOpen size={15} aria-hidden="true" />
          Choose
        </Button>
      }
    />
  );
}

function CloudBackupRow() {
  const { backups } = useApplication();
  const busy = useStore(backups.store, (state) => state.busy);
  // Picks the flag out of the state, so the hint changes when a download starts or ends and not
  // with each progress update.
  const isDownloading = useStore(backups.store, ({ awaited }) => awaited === "download");
  // Null when nothing is selected, which disables both buttons. The check in the Delete handler
  // also narrows the type to a string.
  const selectedPath = useStore(backups.store, (state) => state.selectedCloudBackupPath);
  const provider = useStore(backups.store, findDropbox);
  // The empty fallback is made outside the selector on purpose: a new array returned from a
  // selector would count as a change on each read.
  const cloudBackups = provider?.remoteBackups ?? [];
  return (
    <FormRow
      stacked
      label="Cloud backup"
      hint={
        isDownloading ? "Downloading the backup from Dropbox." : createCloudBackupListHint(provider)
      }
      control={
        <>
          <Select
            aria-label="Cloud backup"
            disabled={busy || cloudBackups.length === 0}
            options={cloudBackups.map(({ name, remotePath, sizeBytes }) => ({
              label: `${name} - ${formatByteCount(sizeBytes)}`,
              value: remotePath,
            }))}
            placeholder="No cloud backups"
            size="md"
            value={selectedPath}
            width={420}
            onChange={backups.handleSelectedCloudBackupPathChanged}
          />
          <Button disabled={busy || !selectedPath} size="md" onClick={backups.handlePreview}>
            <Eye size={15} aria-hidden="true" />
            Preview
          </Button>
          <Button
            disabled={busy || !selectedPath}
            size="md"
            onClick={() => selectedPath && backups.handleDeleteCloudBackup(selectedPath)}
          >
            <Trash2 size={15} aria-hidden="true" />
            Delete
          </Button>
        </>
      }
    />
  );
}
