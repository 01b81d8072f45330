/*
 * Shows the result of the last update check as a modal, for as long as the updates store says it
 * is open. The release gives the artifacts, from which the one for this computer is picked; the
 * website address fills in where a changelog or a fitting download is missing. Whether the user
 * can close it depends on both the alert and that pick. Links open outside and leave the notice as
 * it is; closing goes through dismissUpdateNotice, which also sets the reminder.
 */
import { Download, ExternalLink, FileText } from "lucide-react";
import { useStore } from "zustand";
import { Badge, Button, Modal, SectionLabel, Surface } from "../../ui-kit/index.ts";
import textStyles from "../../ui-kit/styles/text.module.css";
import { useDesktopHomeModel } from "../library/useDesktopHomeModel.ts";
import styles from "../overlays/notices.module.css";
import { useApplication } from "../root/ApplicationContext.ts";
import { openExternalLink } from "../services/open-external-link.ts";
import {
  formatDesktopUpdateSize,
  selectPreferredDesktopUpdateArtifact,
} from "./preferred-artifact.ts";

/** Tells of a newer version. One that must be installed can't be sent away, if it can be had. */
export function UpdateNotificationModal() {
  const { services, updates } = useApplication();
  const { open, updateCheck } = useStore(updates.store);
  const websiteUrl = useDesktopHomeModel((model) => model.websiteUrl);
  // Status and the alert's severity are separate values: the first picks the heading, the second
  // the badge next to it.
  const { alert, release, status } = updateCheck ?? {};
  // An open notice still needs both an alert and a release; without either, nothing is drawn.
  if (!open || !alert || !release) return null;

  // Without release notes or a website this is empty, and the Changelog button is left out.
  const changelogUrl = release.releaseNotesUrl ?? (websiteUrl && `${websiteUrl}/changelog`);
  const artifact = selectPreferredDesktopUpdateArtifact(release.artifacts, {
    runtimeArch: services.architecture,
    runtimePlatform: services.platform,
  });
  // With no fitting artifact the main button leads to the website under the same label; with no
  // website either, it is left out.
  const downloadUrl = artifact?.downloadUrl ?? websiteUrl;
  // Takes away every way out at once: backdrop, Escape, Close and the reminder button. An alert
  // that can't be dismissed but offers only macOS builds to a Linux computer stays closable, or
  // the user would be stuck with nothing to install.
  const isFixed = !alert.dismissible && artifact !== undefined;
  return (
    <Modal
      open
      title="Retrovane Update"
      headerActions={<Badge variant="new">{release.version}</Badge>}
      width="min(680px, calc(100vw - 32px))"
      disableBackdropClose={isFixed}
      disableEscClose={isFixed}
      hideClose={isFixed}
      onClose={isFixed ? undefined : updates.dismissUpdateNotice}
    >
      <div className={styles.hero}>
        <div className={styles.kicker}>
          <SectionLabel>
            {status === "required" ? "Required Update" : "Update Available"}
          </SectionLabel>
          <Badge variant={alert.severity === "required" ? "fav" : "pro"}>{alert.severity}</Badge>
        </div>
        <h2>{alert.title}</h2>
        <p>{alert.message}</p>
      </div>
      {artifact && (
        <Surface className={styles.artifact}>
          <div>
            <p className={textStyles.oneLine}>{artifact.fileName}</p>
            <p className={styles.artifactDetails}>
              {artifact.platform} / {artifact.arch} / {artifact.kind} /{" "}
              {formatDesktopUpdateSize(artifact.sizeBytes)}
            </p>
          </div>
          <Badge variant="fav">Matched Build</Badge>
        </Surface>
      )}
      <p className={styles.finePrint}>
        Installing an update replaces the app files only. Your library, saves, screenshots and
        controller profiles stay with this desktop install.
      </p>
      <div className={styles.actions}>
        {!isFixed && (
          <Button size="md" onClick={updates.dismissUpdateNotice}>
            {alert.secondaryActionLabel || "Remind Me Later"}
          </Button>
        )}
        {changelogUrl && (
          <Button size="md" onClick={() => openExternalLink(changelogUrl)}>
            <FileText size={15} aria-hidden="true" /> Changelog
          </Button>
        )}
        {websiteUrl && (
          <Button size="md" onClick={() => openExternalLink(websiteUrl)}>
            <ExternalLink size={15} aria-hidden="true" /> All Downloads
          </Button>
        )}
        {downloadUrl && (
          <Button
            size="md"
            variant="primary"
            autoFocus
            onClick={() => openExternalLink(downloadUrl)}
          >
            <Download size={15} aria-hidden="true" /> {alert.primaryActionLabel}
          </Button>
        )}
      </div>
    </Modal>
  );
}
