import type { DesktopLibrarySnapshot, LibraryGame } from "@retrovane/shared/library";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { FolderPlus, Gamepad2, Plus } from "lucide-react";
import { type DragEvent, useEffect, useState } from "react";
import { desktop } from "../../desktop.ts";
import {
  Button,
  Content,
  EmptyState,
  ListRow,
  ListView,
  Topbar,
  TopbarSpacer,
} from "../../ui-kit/index.ts";
import styles from "./first-page.module.css";

interface GameListProps {
  /** Runs an action and shows its failure. */
  attempt: (action: () => Promise<unknown>) => Promise<void>;
  onPlay: (game: LibraryGame) => void;
}

export function GameList({ attempt, onPlay }: GameListProps) {
  const [library, setLibrary] = useState<DesktopLibrarySnapshot | null>(null);
  const update = (request: () => Promise<DesktopLibrarySnapshot>) =>
    attempt(async () => setLibrary(await request()));

  // biome-ignore lint/correctness/useExhaustiveDependencies: subscribed once
  useEffect(() => {
    update(desktop.getLibrarySnapshot);
    return desktop.onLibrarySnapshotChanged(() => update(desktop.getLibrarySnapshot));
  }, []);

  const importDroppedFiles = (event: DragEvent) => {
    event.preventDefault();
    const importedSourcePaths = [...event.dataTransfer.files].map(desktop.getPathForFile);
    update(() => desktop.addImportedSourcePaths({ importedSourcePaths }));
  };

  return (
    <Content
      className={styles.library}
      onDragOver={(event) => event.preventDefault()}
      onDrop={importDroppedFiles}
    >
      <Topbar>
        <h1 className={styles.heading}>Library</h1>
        <TopbarSpacer />
        <Button onClick={() => update(desktop.addWatchFolder)}>
          <FolderPlus size={14} aria-hidden="true" /> Watch a folder
        </Button>
        <Button variant="primary" onClick={() => update(desktop.addImportedSources)}>
          <Plus size={14} aria-hidden="true" /> Add games
        </Button>
      </Topbar>
      {library?.libraryGames.length === 0 && (
        <EmptyState
          icon={<Gamepad2 size={28} aria-hidden="true" />}
          message="No games yet"
          hint="Add game files, watch a folder, or drop files here."
        />
      )}
      <ListView>
        {library?.libraryGames.map((game) => (
          <ListRow
            key={game.id}
            title={game.title}
            genre={game.lastPlayedLabel}
            console={findPlatform(game)?.shortLabel}
            onClick={() => onPlay(game)}
          />
        ))}
      </ListView>
    </Content>
  );
}

export function findPlatform(game: LibraryGame) {
  return defaultPlatformDescriptors.find(({ id }) => id === game.systemId);
}
