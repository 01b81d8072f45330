/*
 * Runs the application against a scripted desktop that answers with sample games and a given
 * runner status. The games are turned into library entries and the desktop is scripted with them;
 * then the application is created, started and prepared, before App first renders with it through
 * the context.
 */
import { defaultGameGenreDescriptors, type LibraryGame } from "@retrovane/shared/library";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { useState } from "react";
import { firstRunModalSeenStorageKey } from "../../src/app/overlays/desktop-modals.ts";
import { App } from "../../src/app/root/App.tsx";
import { ApplicationContext } from "../../src/app/root/ApplicationContext.ts";
import { type Application, createApplication } from "../../src/app/root/create-application.ts";
import { startApplication } from "../../src/app/root/start-application.ts";
import { createScriptedDesktop, idleRunner } from "../../src/app/root/testing/scripted-desktop.ts";
import { manyGames, type SampleGame, sampleGames } from "./games.ts";

interface LibrarySampleProps {
  gameCount?: number;
  runnerStatus?: object;
  /** What the user has done. */
  prepare?: (application: Application) => void;
}

/** The application's own page, with games that are not there. */
export function LibrarySample({
  gameCount = sampleGames.length,
  prepare,
  runnerStatus = idleRunner,
}: LibrarySampleProps) {
  // An initializer function, so that a new render keeps the application instead of building
  // another. The props are therefore read at the first render alone.
  const [application] = useState(() => {
    // Set before App renders, so that the first-run dialog counts as seen.
    localStorage.setItem(firstRunModalSeenStorageKey, "true");
    const library = { libraryGames: manyGames(gameCount).map(toLibraryGame), watchFolders: [] };
    const { desktop } = createScriptedDesktop({
      getLibrarySnapshot: async () => library,
      getRunnerStatusSnapshot: async () => runnerStatus,
      // Never settles, so a game started here neither finishes loading nor fails.
      loadRom: () => new Promise(() => {}),
    });
    const created = createApplication(desktop);
    startApplication(created);
    // Comes after the start, because prepare acts on a started application, for example by opening
    // its settings.
    prepare?.(created);
    return created;
  });
  return (
    <ApplicationContext value={application}>
      <App />
    </ApplicationContext>
  );
}

function toLibraryGame({ cover, genre, id, played, system, title }: SampleGame): LibraryGame {
  // An unknown system finds no platform and falls back to gb below; an unknown genre gives an
  // empty list of tags.
  const platform = defaultPlatformDescriptors.find(({ shortLabel }) => shortLabel === system);
  const genres = defaultGameGenreDescriptors.filter(({ label }) => label === genre);
  const fileName = `${title}.rom`;
  return {
    accentColor: "#9b5cff",
    coverAssetUrl: cover,
    description: "",
    discSet: null,
    fileName,
    genreTags: genres.map((it) => it.id),
    id,
    lastPlayedLabel: played ? "Played today" : "Not played on desktop yet",
    launchPreferences: { graphicsProfile: null },
    playMetrics: { lastPlayedAt: null, playCount: played ? 1 : 0, secondsPlayed: 0 },
    remoteMetadata: null,
    remoteMetadataCache: null,
    source: { filePath: `/games/${fileName}`, kind: "file" },
    systemId: platform?.id ?? "gb",
    title,
  };
}
