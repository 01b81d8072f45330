/*
 * Shows how the current backup task is doing and how the last one ended. It only reads the backups
 * store: the progress snapshot drives the bar, while the message and the export path each add a
 * line when they are set. An effect keeps the section in view from the start of a task until its
 * message arrives.
 */
import { FolderOpen, LoaderCircle } from "lucide-react";
import { useEffect, useRef } from "react";
import { useStore } from "zustand";
import { Button, FormRow, ProgressBar, SettingsSection } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import {
  createBackupProgressLabel,
  getBackupProgressPercent,
  isBackupTaskRunning,
} from "./backup-texts.ts";
import styles from "./backups.module.css";

export function BackupProgressSettingsSection() {
  const { backups } = useApplication();
  const lastExportFilePath = useStore(backups.store, (state) => state.lastExportFilePath);
  const message = useStore(backups.store, (state) => state.message);
  const progressSnapshot = useStore(backups.store, (state) => state.progressSnapshot);
  const sectionRef = useRef<HTMLDivElement>(null);
  // A ref rather than state, since following a task only affects scrolling and must not cause
  // another render.
  const isFollowed = useRef(false);
  const runs = isBackupTaskRunning(progressSnapshot);
  useEffect(() => {
    if (runs) isFollowed.current = true;
    // With "nearest" the browser doesn't scroll if the section is already in full view. This comes
    // before the flag is cleared, so the arrival of the message still scrolls once more; after
    // that the user may scroll freely until the next task starts.
    if (isFollowed.current) sectionRef.current?.scrollIntoView({ block: "nearest" });
    if (message) isFollowed.current = false;
  }, [message, runs]);
  return (
    <div ref={sectionRef}>
      <SettingsSection
        icon={<LoaderCircle size={17} />}
        title="Progress"
        description="Current backup task state."
      >
        <div className={styles.progress}>
          <ProgressBar
            label={createBackupProgressLabel(progressSnapshot)}
            showValue
            tone={progressSnapshot.phase === "error" ? "red" : "violet"}
            value={getBackupProgressPercent(progressSnapshot)}
          />
          {progressSnapshot.detail && <p className={styles.path}>{progressSnapshot.detail}</p>}
        </div>
        {message && (
          <p role="status" className={styles.status}>
            {message}
          </p>
        )}
        {lastExportFilePath && (
          <FormRow
            label={<span className={styles.path}>{lastExportFilePath}</span>}
            control={
              <Button size="md" onClick={backups.handleRevealLastExport}>
                <FolderOpen size={15} aria-hidden="true" />
                Reveal
              </Button>
            }
          />
        )}
      </SettingsSection>
    </div>
  );
}
