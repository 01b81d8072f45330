/*
 * Lays out the backup sections, which share one store through the application context and take no
 * props.
 */
import { useEffect } from "react";
import { useApplication } from "../root/ApplicationContext.ts";
import { BackupExportSettingsSection } from "./BackupExportSettingsSection.tsx";
import { BackupImportSettingsSection } from "./BackupImportSettingsSection.tsx";
import { BackupProgressSettingsSection } from "./BackupProgressSettingsSection.tsx";
import { CloudBackupSettingsSection } from "./CloudBackupSettingsSection.tsx";

export function BackupsSettingsPage() {
  const { backups } = useApplication();
  // The function that open returns becomes the effect's cleanup, so leaving the page unsubscribes
  // from progress and resets the choices.
  useEffect(() => backups.open(), [backups]);
  return (
    <>
      <BackupExportSettingsSection />
      <BackupImportSettingsSection />
      <CloudBackupSettingsSection />
      <BackupProgressSettingsSection />
    </>
  );
}
