/*
 * Shows the state of the Dropbox connection and offers the one action that fits it, connecting or
 * disconnecting. Pill, hint and button all derive from the same provider entry in the store, so
 * they can't disagree.
 */
import { Cloud } from "lucide-react";
import { useStore } from "zustand";
import { Button, FormRow, Pill, SettingsSection } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { createDropboxHint, createStatusPill } from "./backup-texts.ts";
import styles from "./backups.module.css";
import { findDropbox } from "./backups.ts";
import { DropboxLogo } from "./DropboxLogo.tsx";

export function CloudBackupSettingsSection() {
  const { backups } = useApplication();
  const busy = useStore(backups.store, (state) => state.busy);
  // While the connection waits for consent, this hint replaces the usual one, which would still
  // describe the state before the attempt.
  const isAsked = useStore(backups.store, ({ awaited }) => awaited === "consent");
  const provider = useStore(backups.store, findDropbox);
  // The provider is undefined until the snapshot has loaded. The pill then reads "Not configured"
  // and Connect stays disabled, just as when the app key is missing.
  const { label, variant } = createStatusPill(provider);
  return (
    <SettingsSection
      icon={<Cloud size={17} />}
      title="Cloud Backups"
      description="Optional cloud storage for portable backup archives."
    >
      <FormRow
        label={
          <span className={styles.provider}>
            <DropboxLogo />
            Dropbox
          </span>
        }
        hint={isAsked ? "Allow the access in your browser." : createDropboxHint(provider)}
        control={
          <>
            <Pill variant={variant}>{label}</Pill>
            {provider?.connected ? (
              <Button disabled={busy} size="md" onClick={backups.handleDisconnectDropbox}>
                Disconnect
              </Button>
            ) : (
              <Button
                disabled={busy || !provider?.configured}
                size="md"
                variant="primary"
                onClick={backups.handleConnectDropbox}
              >
                <DropboxLogo />
                Connect
              </Button>
            )}
          </>
        }
      />
    </SettingsSection>
  );
}
