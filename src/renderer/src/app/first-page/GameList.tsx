/*
 * Shows the library and starts the game whose row is clicked. Files, folders and drops are added
 * through one helper, which counts the work under way, hands failures to the toasts and refreshes
 * the home model after a success. The rows come from the home store, so it is that refresh, not a
 * request's answer, that changes the list.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { FolderPlus, Gamepad2, Plus } from "lucide-react";
import { type DragEvent, useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import {
  Button,
  Content,
  EmptyState,
  ListRow,
  ListView,
  Topbar,
  TopbarSpacer,
} from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { attempt } from "../toasts/attempt.ts";
import styles from "./first-page.module.css";
import { ReplayToggle } from "./ReplayToggle.tsx";

export function GameList() {
  const { home, services, session, toasts } = useApplication();
  const libraryGames = useStore(
    home.store,
    ({ desktopHomeModel }) => desktopHomeModel?.libraryGames,
  );
  const launchedRow = useRef<HTMLButtonElement>(null);
  // A count, not a flag: if two imports overlap it goes from 0 to 2, and the notice stays when the
  // first one ends and leaves 1.
  const [runningUpdates, setRunningUpdates] = useState(0);
  const change = async (request: () => Promise<unknown>) => {
    setRunningUpdates((count) => count + 1);
    await attempt(toasts.showToast, "That didn't work", async () => {
      await request();
      await home.refreshDesktopHomeModel();
    });
    setRunningUpdates((count) => count - 1);
  };

  // Runs again whenever the surrounding `Activity` shows the list after a game, since hiding it
  // cleans up effects but keeps refs. At the first mount the ref is null and nothing is focused.
  useEffect(() => launchedRow.current?.focus({ preventScroll: true }), []);

  const importDroppedFiles = (event: DragEvent) => {
    event.preventDefault();
    // Read during the event, because the browser empties `dataTransfer` once the handler has
    // returned.
    const importedSourcePaths = [...event.dataTransfer.files].map(services.getPathForFile);
    change(async () => {
      const next = await services.addImportedSourcePaths({ importedSourcePaths });
      // The games as they were rendered when the files were dropped, hence before the import. Ids
      // are compared because a new game may take the place of an old one, which leaves the count
      // the same.
      const knownIds = new Set(libraryGames?.map(({ id }) => id));
      if (next.libraryGames.some(({ id }) => !knownIds.has(id))) return;
      // Thrown so that `attempt` reports it; the refresh is skipped as well.
      throw new Error("There are no new games in it.");
    });
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons in it do the same by keyboard
    <div
      className={styles.library}
      onDragOver={(event) => event.preventDefault()}
      onDrop={importDroppedFiles}
    >
      <Topbar>
        <h1>Library</h1>
        {runningUpdates > 0 && (
          <span role="status" className={styles.busy}>
            Looking for games...
          </span>
        )}
        <TopbarSpacer />
        <ReplayToggle />
        <Button onClick={() => change(services.addWatchFolder)}>
          <FolderPlus size={14} aria-hidden="true" /> Watch a folder
        </Button>
        <Button variant="primary" onClick={() => change(services.addImportedSources)}>
          <Plus size={14} aria-hidden="true" /> Add games
        </Button>
      </Topbar>
      <Content>
        {libraryGames?.length === 0 && (
          <EmptyState
            icon={<Gamepad2 aria-hidden="true" />}
            message="No games yet"
            hint="Add game files, watch a folder, or drop files here."
          />
        )}
        <ListView>
          {libraryGames?.map((game) => (
            <ListRow
              key={game.id}
              thumb={
                game.coverAssetUrl ? (
                  <img src={game.coverAssetUrl} alt="" loading="lazy" />
                ) : (
                  <Gamepad2 size={16} aria-hidden="true" />
                )
              }
              title={game.title}
              console={findPlatform(game)?.shortLabel}
              onClick={(event) => {
                // Remembered before the launch, which hides the list. `currentTarget` is the row
                // even when the click lands on its cover.
                launchedRow.current = event.currentTarget;
                session.playLibraryGame(game.id);
              }}
            />
          ))}
        </ListView>
      </Content>
    </div>
  );
}

function findPlatform(game: LibraryGame) {
  return defaultPlatformDescriptors.find(({ id }) => id === game.systemId);
}
