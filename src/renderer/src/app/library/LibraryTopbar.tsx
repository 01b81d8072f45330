/*
 * Holds the library's search field and the buttons for switching the view, importing, and opening
 * other libraries, the lobby and the settings. View mode, import state and search text are read
 * from library.store and changed through library, so other parts of the library can share them.
 * The buttons call the matching part of the application and keep nothing themselves.
 */
import {
  Archive,
  Camera,
  Clapperboard,
  LayoutGrid,
  List,
  Settings,
  Upload,
  Users,
} from "lucide-react";
import { useMemo } from "react";
import { useStore } from "zustand";
import {
  IconButton,
  Search,
  Tooltip,
  Topbar,
  TopbarSpacer,
  ViewToggle,
} from "../../ui-kit/index.ts";
import { TextLogo } from "../logo/TextLogo.tsx";
import { useApplication } from "../root/ApplicationContext.ts";
import { createLibrarySearchResults } from "./create-library-search-results.tsx";
import styles from "./library.module.css";
import {
  selectLibraryGames,
  useDesktopHomeModel,
  usePlatformLabels,
} from "./useDesktopHomeModel.ts";

/**
 * With "as const" the values stay the literals "gallery" and "list" instead of widening to string,
 * so they can be checked against the view mode.
 */
const views = [
  { icon: <LayoutGrid size={15} aria-hidden="true" />, label: "Gallery view", value: "gallery" },
  { icon: <List size={15} aria-hidden="true" />, label: "List view", value: "list" },
] as const;

/**
 * Each name is a key of the application object: "clips" leads to
 * application.clips.listing.openLibrary. A new entry needs a part with the same listing, and "as
 * const" lets the compiler check that.
 */
const libraries = [
  {
    icon: <Camera size={16} aria-hidden="true" />,
    label: "Screenshot library",
    name: "screenshots",
  },
  { icon: <Clapperboard size={16} aria-hidden="true" />, label: "Clip library", name: "clips" },
  {
    icon: <Archive size={16} aria-hidden="true" />,
    label: "Save state library",
    name: "saveStateLibrary",
  },
] as const;

export function LibraryTopbar() {
  const application = useApplication();
  // Several methods of these objects are passed on as bare handlers, so they must work without
  // being called on their object. settingsDialog.open is wrapped instead, which keeps the click
  // event from reaching it as an argument.
  const { library, multiplayer, settingsDialog } = application;
  const viewMode = useStore(library.store, (state) => state.viewMode);
  const isImporting = useStore(library.store, (state) => state.importActive);
  // Only the tooltip's text changes during an import; the button's accessible name stays the same
  // and its disabled state tells the rest.
  const importLabel = isImporting ? "Import in progress" : "Import games";
  return (
    <Topbar>
      <TextLogo />
      <LibrarySearch />
      <TopbarSpacer />
      <ViewToggle
        aria-label="View"
        options={views}
        value={viewMode}
        onChange={library.selectViewMode}
      />
      <Tooltip content={importLabel} placement="bottom">
        <IconButton
          size="lg"
          aria-label="Import games"
          disabled={isImporting}
          onClick={library.addImportedSources}
        >
          <Upload size={16} aria-hidden="true" />
        </IconButton>
      </Tooltip>
      {libraries.map(({ icon, label, name }) => (
        <Tooltip key={name} content={label} placement="bottom">
          <IconButton size="lg" aria-label={label} onClick={application[name].listing.openLibrary}>
            {icon}
          </IconButton>
        </Tooltip>
      ))}
      <Tooltip content="Multiplayer" placement="bottom">
        <IconButton size="lg" aria-label="Multiplayer" onClick={multiplayer.openLobby}>
          <Users size={16} aria-hidden="true" />
        </IconButton>
      </Tooltip>
      <Tooltip content="Settings" placement="bottom">
        <IconButton size="lg" aria-label="Settings" onClick={() => settingsDialog.open()}>
          <Settings size={16} aria-hidden="true" />
        </IconButton>
      </Tooltip>
    </Topbar>
  );
}

/**
 * Kept apart from the bar because it follows the search text: a keystroke redraws the search, not
 * the buttons.
 */
function LibrarySearch() {
  const { library, libraryView } = useApplication();
  const searchQuery = useStore(library.store, (state) => state.searchQuery);
  const libraryGames = useDesktopHomeModel(selectLibraryGames);
  const platformLabels = usePlatformLabels();
  // Searches again for each new query, but not for redraws that leave games, labels and query as
  // they were. The ids of the results are game ids, which is why choosing one can launch it
  // directly.
  const results = useMemo(
    () => createLibrarySearchResults(libraryGames, searchQuery, platformLabels),
    [libraryGames, platformLabels, searchQuery],
  );
  return (
    <Search
      wrapperClassName={styles.search}
      aria-label="Search library"
      placeholder="Search library..."
      resultsLabel="Library"
      emptyText="No local games match that search."
      results={results}
      value={searchQuery}
      onChange={(event) => library.setSearchQuery(event.target.value)}
      onResultSelect={({ id }) => libraryView.playLibraryGame(id)}
    />
  );
}
