/*
 * Offers importing, refreshing metadata and stopping a launch, and shows notices on the work going
 * on. Each part subscribes by itself to what it needs from library.store, session.store,
 * runnerStatus.store or the home model, and most return null when they don't apply, so the panel
 * just places them. The stop button and the runner notice share usePendingLaunchGameTitle and so
 * agree on when a launch is pending.
 */
import { shouldRefreshLibraryGameMetadata } from "@retrovane/shared/library";
import { RefreshCw, Square, Upload } from "lucide-react";
import { useMemo } from "react";
import { useStore } from "zustand";
import { Badge, Button, SectionLabel } from "../../ui-kit/index.ts";
import { selectActiveSession } from "../player/frames/runner-status.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./import-panel.module.css";
import {
  getLibraryStatusDetail,
  getLibraryStatusLabel,
  getMetadataProgressText,
  getMetadataProgressValue,
} from "./library-status-presentation.ts";
import { selectLibraryGames, useDesktopHomeModel } from "./useDesktopHomeModel.ts";

/** Adds games, and tells what the library and the player are doing. */
export function LibraryImportPanel() {
  const { library } = useApplication();
  const isImporting = useStore(library.store, (state) => state.importActive);
  return (
    <section className={styles.panel} aria-labelledby="add-games">
      <div className={styles.head}>
        <div className={styles.heading}>
          <SectionLabel>ROM Vault</SectionLabel>
          <h2 id="add-games">Add games to your library</h2>
        </div>
        <RefreshMetadataButton />
        <Button
          size="md"
          variant="primary"
          disabled={isImporting}
          onClick={library.addImportedSources}
        >
          <Upload size={15} aria-hidden="true" /> Add Games
        </Button>
        <StopGameButton />
      </div>
      <div className={styles.notices}>
        <RunnerNotice />
        <WorkNotice />
      </div>
    </section>
  );
}

function RefreshMetadataButton() {
  const { library } = useApplication();
  // Reduced to a boolean in the selector: progress that advances within a phase doesn't redraw the
  // button.
  const isBusy = useStore(
    library.store,
    ({ importActive, metadataProgress }) => importActive || metadataProgress.phase !== "idle",
  );
  const isConfigured = useDesktopHomeModel((model) => model.metadataConfigured);
  const libraryGames = useDesktopHomeModel(selectLibraryGames);
  // Goes through the library until one game qualifies, and does so again only for a new games
  // array.
  const isAnyMissing = useMemo(
    () => libraryGames.some((game) => shouldRefreshLibraryGameMetadata(game)),
    [libraryGames],
  );
  // Hidden if there is nothing to look up or nowhere to look; work under way merely disables it,
  // so it keeps its place.
  if (!isConfigured || !isAnyMissing) return null;
  return (
    <Button size="md" disabled={isBusy} onClick={library.refreshMissingLibraryGameMetadata}>
      <RefreshCw size={14} aria-hidden="true" /> Refresh Metadata
    </Button>
  );
}

function StopGameButton() {
  const { session } = useApplication();
  if (usePendingLaunchGameTitle() === undefined) return null;
  return (
    <Button size="md" onClick={session.stopPendingLaunch}>
      <Square size={13} aria-hidden="true" /> Stop Game
    </Button>
  );
}

/** Only for work whose end can be waited for. */
function WorkNotice() {
  const { library } = useApplication();
  const isImporting = useStore(library.store, (state) => state.importActive);
  const progress = useStore(library.store, (state) => state.metadataProgress);
  // An import takes precedence: if metadata is being fetched at the same time, text, badge and bar
  // all speak of the import.
  if (!isImporting && progress.phase === "idle") return null;
  const text = isImporting
    ? "Importing to the managed library. Large archives can take several minutes; keep Retrovane open."
    : getMetadataProgressText(progress);
  // An import has no known progress, so its bar is a piece of fixed width with the sweep style;
  // metadata fills the track by its percentage. The track is hidden from screen readers, which get
  // the text.
  return (
    <div className={styles.notice} role="status">
      <Badge variant={isImporting ? "new" : "muted"}>
        {isImporting ? "Importing" : "Metadata"}
      </Badge>
      <span className={styles.detail} title={text}>
        {text}
      </span>
      <div className={styles.track} aria-hidden="true">
        <div
          className={isImporting ? styles.sweep : styles.fill}
          style={{ width: isImporting ? "42%" : `${getMetadataProgressValue(progress)}%` }}
        />
      </div>
    </div>
  );
}

function RunnerNotice() {
  const { runnerStatus, services, session } = useApplication();
  const status = useStore(runnerStatus.store, (state) => state.runnerStatusSnapshot);
  const launchError = useStore(session.store, (state) => state.launchErrorMessage);
  const pendingTitle = usePendingLaunchGameTitle();
  const label = getLibraryStatusLabel(status, launchError);
  // The color depends on the label's exact wording. Whoever rewords "Attention" or "Ready" in
  // getLibraryStatusLabel has to change it here too, or the badge falls back to muted.
  const variant = label === "Attention" ? "fav" : label === "Ready" ? "new" : "muted";
  // A pending launch replaces the detail alone; label and color still come from the runner's
  // status and the launch error.
  const detail =
    pendingTitle === undefined
      ? getLibraryStatusDetail(status, launchError, services.platform)
      : `Starting ${pendingTitle}.`;
  return (
    <div className={styles.notice} role="status">
      <Badge variant={variant}>{label}</Badge>
      <span>{detail}</span>
    </div>
  );
}

/** Of a launch that doesn't show its game yet. */
function usePendingLaunchGameTitle(): string | undefined {
  const { runnerStatus, session } = useApplication();
  const gameId = useStore(session.store, (state) => state.pendingLaunchGameId);
  const isPlaying = useStore(runnerStatus.store, (state) => Boolean(selectActiveSession(state)));
  const game = useDesktopHomeModel(selectLibraryGames).find(({ id }) => id === gameId);
  // An active session ends the pending state even while the id is still set. For an id that isn't
  // in the library the title is "Game", so the launch can still be stopped.
  return gameId === undefined || isPlaying ? undefined : (game?.title ?? "Game");
}
