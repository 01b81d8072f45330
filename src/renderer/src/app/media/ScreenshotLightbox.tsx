/*
 * Shows the selected screenshot in a modal whose visibility follows the isLarge flag in the
 * screenshotViewer store. Closing the modal just clears that flag, which the preview's buttons
 * set. Stepping is handed to the onStep callback, and the picture is drawn by ScreenshotPicture,
 * so the chosen layout looks the same here as in the preview.
 */
import { ArrowLeft, ArrowRight, FolderOpen } from "lucide-react";
import { useMemo } from "react";
import { useStore } from "zustand";
import { Button, IconButton, Modal } from "../../ui-kit/index.ts";
import { formatDateTime } from "../format-date.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { ScreenshotPicture, type ScreenshotViewProps } from "./ScreenshotPreview.tsx";
import { createScreenshotCreatorMetadata } from "./screenshot-creator/creator-metadata.ts";
import styles from "./screenshots.module.css";

/** The selected screenshot as large as the window allows. */
export function ScreenshotLightbox({ gamesById, screenshot, onStep }: ScreenshotViewProps) {
  const { screenshots, screenshotViewer } = useApplication();
  const isLarge = useStore(screenshotViewer.store, (state) => state.isLarge);
  // Memoised because a change of isLarge also renders this component again, while the metadata
  // depends on the screenshot and the games alone. Dependencies are compared by identity, so a new
  // gamesById object recomputes it even for the same screenshot.
  const metadata = useMemo(
    () => createScreenshotCreatorMetadata(screenshot, gamesById),
    [gamesById, screenshot],
  );
  return (
    <Modal
      open={isLarge}
      onClose={() => screenshotViewer.setLarge(false)}
      aria-label="Large screenshot viewer"
      title={
        <>
          {metadata.title}{" "}
          <span className={styles.time}>{formatDateTime(screenshot.capturedAt)}</span>
        </>
      }
      width="min(1500px, 100%)"
      className={styles.lightbox}
      bodyClassName={styles.stage}
      headerActions={
        <Button onClick={() => screenshots.revealScreenshot(screenshot)}>
          <FolderOpen size={14} aria-hidden="true" />
          Show File
        </Button>
      }
    >
      <IconButton aria-label="Previous screenshot" size="lg" onClick={() => onStep(-1)}>
        <ArrowLeft size={18} aria-hidden="true" />
      </IconButton>
      <div className={styles.large}>
        <ScreenshotPicture metadata={metadata} screenshot={screenshot} />
      </div>
      <IconButton aria-label="Next screenshot" size="lg" onClick={() => onStep(1)}>
        <ArrowRight size={18} aria-hidden="true" />
      </IconButton>
    </Modal>
  );
}
