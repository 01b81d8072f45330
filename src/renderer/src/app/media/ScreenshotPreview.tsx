/*
 * Shows the selected screenshot with its details and actions, and holds the picture component that
 * the lightbox shares. The layout lives in the screenshotViewer store, so one toggle changes the
 * preview, the lightbox and the badge in the export menu together. Metadata is derived once in the
 * preview and passed down, which gives the picture and the exported file the same title. Exports
 * go through the screenshots library; a thumbnail is first rendered to PNG bytes here, in the
 * renderer.
 */
import type { ScreenshotLibraryEntry } from "@retrovane/shared/emulation";
import {
  ArrowLeft,
  ArrowRight,
  Download,
  FolderOpen,
  Image as ImageIcon,
  Maximize2,
  RectangleHorizontal,
} from "lucide-react";
import { useMemo, useState } from "react";
import { useStore } from "zustand";
import {
  Badge,
  Button,
  MenuItem,
  Popover,
  SectionLabel,
  SegmentedButtonToggle,
} from "../../ui-kit/index.ts";
import { formatDateTime } from "../format-date.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { DeleteButton } from "./DeleteButton.tsx";
import { formatMediaSize, type GamesById } from "./media-entries.ts";
import libraryStyles from "./media-library.module.css";
import {
  createScreenshotCreatorMetadata,
  type ScreenshotCreatorMetadata,
} from "./screenshot-creator/creator-metadata.ts";
import { renderScreenshotCreatorImageToPng } from "./screenshot-creator/render-creator-image.ts";
import { ScreenshotCreatorPreview } from "./screenshot-creator/ScreenshotCreatorPreview.tsx";
import styles from "./screenshots.module.css";

/**
 * The const assertion keeps each value as the literal "image" or "thumbnail" instead of widening
 * it to string. These literals are what ScreenshotPicture and ExportMenu compare the stored layout
 * with.
 */
const layouts = [
  { icon: <ImageIcon size={13} aria-hidden="true" />, label: "Image", value: "image" },
  {
    icon: <RectangleHorizontal size={13} aria-hidden="true" />,
    label: "Thumbnail",
    value: "thumbnail",
  },
] as const;

export interface ScreenshotViewProps {
  gamesById: GamesById;
  screenshot: ScreenshotLibraryEntry;
  /**
   * Moves the selection by one: -1 for the previous screenshot, 1 for the next. The buttons stay
   * enabled at both ends of the list, so the supplier of this callback decides what a step past
   * the end does.
   */
  onStep: (direction: -1 | 1) => void;
}

/**
 * Renders for one given screenshot and holds no selection of its own: a step goes out through
 * onStep and comes back as a new screenshot prop. Enlarging sets a flag in the store, which the
 * lightbox follows.
 */
export function ScreenshotPreview({ gamesById, screenshot, onStep }: ScreenshotViewProps) {
  const { screenshotBrowser, screenshots, screenshotViewer } = useApplication();
  const layout = useStore(screenshotViewer.store, (state) => state.layout);
  const metadata = useMemo(
    () => createScreenshotCreatorMetadata(screenshot, gamesById),
    [gamesById, screenshot],
  );
  return (
    <section aria-label="Selected shot" className={libraryStyles.preview}>
      <button
        type="button"
        aria-label={`View ${metadata.title} large`}
        className={`${libraryStyles.picture} ${styles.frame}`}
        onClick={() => screenshotViewer.setLarge(true)}
      >
        <ScreenshotPicture metadata={metadata} screenshot={screenshot} />
        <span className={styles.enlarge}>
          <Maximize2 size={13} aria-hidden="true" />
          View Large
        </span>
      </button>
      <div className={styles.head}>
        <SectionLabel>Selected Shot</SectionLabel>
        <SegmentedButtonToggle
          ariaLabel="Screenshot creator layout"
          options={layouts}
          value={layout}
          onChange={screenshotViewer.setLayout}
        />
      </div>
      <h3>{metadata.title}</h3>
      <p className={libraryStyles.details}>{formatDateTime(screenshot.capturedAt)}</p>
      <div className={libraryStyles.actions}>
        <div className={libraryStyles.actionGroup}>
          <Badge>{formatMediaSize(screenshot.sizeBytes)}</Badge>
          <Button size="md" onClick={() => onStep(-1)}>
            <ArrowLeft size={14} aria-hidden="true" />
            Previous
          </Button>
          <Button size="md" onClick={() => onStep(1)}>
            Next
            <ArrowRight size={14} aria-hidden="true" />
          </Button>
          <Button size="md" variant="primary" onClick={() => screenshotViewer.setLarge(true)}>
            <Maximize2 size={14} aria-hidden="true" />
            View Large
          </Button>
        </div>
        <div className={libraryStyles.actionGroup}>
          <Button size="md" onClick={() => screenshots.revealScreenshot(screenshot)}>
            <FolderOpen size={14} aria-hidden="true" />
            Show File
          </Button>
          <ExportMenu metadata={metadata} screenshot={screenshot} />
          <DeleteButton browser={screenshotBrowser} entry={screenshot} />
        </div>
      </div>
    </section>
  );
}

interface ScreenshotPictureProps {
  metadata: ScreenshotCreatorMetadata;
  screenshot: ScreenshotLibraryEntry;
}

/** As it is, or as the thumbnail that an export would write. */
export function ScreenshotPicture({ metadata, screenshot }: ScreenshotPictureProps) {
  const { screenshotViewer } = useApplication();
  // Read from the store rather than taken as a prop, so that the preview and the lightbox can't
  // disagree about the layout. Any value other than "thumbnail" falls back to the plain image.
  const layout = useStore(screenshotViewer.store, (state) => state.layout);
  const { imageUrl } = screenshot;
  return layout === "thumbnail" ? (
    <ScreenshotCreatorPreview alt={metadata.title} imageUrl={imageUrl} metadata={metadata} />
  ) : (
    <img src={imageUrl} alt={metadata.title} />
  );
}

/**
 * Offers both exports whatever layout is being previewed; the layout merely decides which item
 * carries the Preview badge. With the layout at "image", choosing Thumbnail still renders and
 * saves a thumbnail.
 */
function ExportMenu({ metadata, screenshot }: ScreenshotPictureProps) {
  const { screenshots, screenshotViewer } = useApplication();
  const layout = useStore(screenshotViewer.store, (state) => state.layout);
  const [isOpen, setIsOpen] = useState(false);
  // Disables the trigger and changes its label while a thumbnail is rendered, so the menu can't be
  // opened from it to begin a second rendering.
  const [isRendering, setIsRendering] = useState(false);
  // Passes neither a kind nor bytes, unlike the thumbnail export, because nothing has to be
  // rendered for the plain image.
  const exportImage = () => {
    setIsOpen(false);
    screenshots.exportScreenshot(screenshot, metadata.title);
  };
  // Closes the menu before the slow work, then turns the rendered PNG blob into a Uint8Array for
  // the export. The catch covers both steps, so a failure in rendering or in reading the blob
  // becomes null and the lines after the await still run, including the one that enables the
  // button again.
  const exportThumbnail = async () => {
    setIsOpen(false);
    setIsRendering(true);
    // Without bytes the export says what is wrong.
    const bytes = await renderScreenshotCreatorImageToPng(
      screenshot.imageUrl,
      "thumbnail",
      metadata,
    )
      .then(async (png) => new Uint8Array(await png.arrayBuffer()))
      .catch(() => null);
    // Called even with null bytes, so that a failed rendering isn't silent. The call isn't
    // awaited: isRendering covers the making of the bytes, not the saving of the file.
    screenshots.exportScreenshot(screenshot, metadata.title, "creatorThumbnail", bytes);
    setIsRendering(false);
  };
  return (
    <Popover
      open={isOpen}
      onOpenChange={setIsOpen}
      placement="top-start"
      width={272}
      trigger={
        <Button active={isOpen} disabled={isRendering} size="md">
          <Download size={14} aria-hidden="true" />
          {isRendering ? "Rendering" : "Export"}
        </Button>
      }
    >
      <MenuItem
        description="Save the plain screenshot image"
        icon={<ImageIcon size={14} />}
        label="Image"
        right={layout === "image" && <Badge variant="new">Preview</Badge>}
        size="sm"
        onClick={exportImage}
      />
      <MenuItem
        description="Save the 16:9 creator thumbnail"
        icon={<RectangleHorizontal size={14} />}
        label="Thumbnail"
        right={layout === "thumbnail" && <Badge variant="new">Preview</Badge>}
        size="sm"
        onClick={exportThumbnail}
      />
    </Popover>
  );
}
