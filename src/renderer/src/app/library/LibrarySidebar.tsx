/*
 * Stacks the library's filters above a few facts about the app. The filters read their selection
 * from library.store and change it through library; their counts are worked out from the games in
 * the home model. The facts below only show values of the home model and the runner's phase. Each
 * section subscribes for itself, so a change in one needn't redraw the others.
 */
import {
  Clock,
  Folder,
  Gamepad2,
  ImageOff,
  LayoutGrid,
  type LucideIcon,
  Plus,
  ScanLine,
  Wifi,
  WifiOff,
} from "lucide-react";
import { useMemo } from "react";
import { useStore } from "zustand";
import {
  Count,
  Divider,
  NavItem,
  Sidebar,
  SidebarSection,
  SidebarSpacer,
  StatItem,
} from "../../ui-kit/index.ts";
import { PlatformIcon } from "../platform-icons/PlatformIcon.tsx";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./library.module.css";
import { getNavigationFilterCount, getPlatformCount } from "./library-counts.ts";
import type { LibraryNavigationFilterId } from "./sort-and-filter-games.ts";
import {
  selectLibraryGames,
  selectPlatformFilters,
  useDesktopHomeModel,
} from "./useDesktopHomeModel.ts";

/**
 * Listed in the order shown. The ids are typed, so an entry the filter code doesn't know won't
 * compile.
 */
const navigationFilters: [id: LibraryNavigationFilterId, label: string, icon: LucideIcon][] = [
  ["all", "All Games", LayoutGrid],
  ["recent", "Recently Played", Clock],
  ["new", "New Arrivals", Plus],
  ["needsMetadata", "Needs Art", ImageOff],
];

export function LibrarySidebar() {
  return (
    <Sidebar className={styles.sidebar}>
      <NavigationFilters />
      <Divider />
      <ConsoleFilters />
      <Divider />
      <DesktopFacts />
      <Divider />
      <ServiceFacts />
      <SidebarSpacer />
      <RunnerPhase />
    </Sidebar>
  );
}

function NavigationFilters() {
  const { library } = useApplication();
  const activeId = useStore(library.store, (state) => state.activeNavigationFilterId);
  const libraryGames = useDesktopHomeModel(selectLibraryGames);
  // Same order as navigationFilters, since the items below pick their count by index. The list is
  // a constant and needs no place among the dependencies.
  const counts = useMemo(
    () => navigationFilters.map(([id]) => getNavigationFilterCount(id, libraryGames)),
    [libraryGames],
  );
  return (
    <SidebarSection title="Library">
      {navigationFilters.map(([id, label, Icon], index) => (
        <NavItem
          key={id}
          active={id === activeId}
          icon={<Icon size={16} aria-hidden="true" />}
          label={label}
          count={counts[index]}
          onClick={() => library.selectNavigationFilter(id)}
        />
      ))}
    </SidebarSection>
  );
}

function ConsoleFilters() {
  const { library } = useApplication();
  // No selection means all systems, so "All Systems" is active at length 0 and a click on it
  // clears the list. Several consoles can be selected together.
  const selectedIds = useStore(library.store, (state) => state.selectedPlatformIds);
  const libraryGames = useDesktopHomeModel(selectLibraryGames);
  const platforms = useDesktopHomeModel(selectPlatformFilters);
  // Paired with platforms by index, so both must come from the same array. A console with no games
  // stays in the list and can still be clicked; it just gets the unused style. Counts don't depend
  // on the selection.
  const counts = useMemo(
    () => platforms.map(({ id }) => getPlatformCount(id, libraryGames)),
    [libraryGames, platforms],
  );
  return (
    <SidebarSection title="Consoles">
      <NavItem
        active={selectedIds.length === 0}
        icon={<LayoutGrid size={16} aria-hidden="true" />}
        label="All Systems"
        count={libraryGames.length}
        onClick={library.clearPlatformFilters}
      />
      {platforms.map(({ displayName, id }, index) => (
        <NavItem
          key={id}
          className={counts[index] === 0 ? styles.unused : undefined}
          active={selectedIds.includes(id)}
          icon={<PlatformIcon platformId={id} size="nav" label={displayName} />}
          label={displayName}
          title={displayName}
          count={counts[index]}
          onClick={() => library.togglePlatformFilter(id)}
        />
      ))}
    </SidebarSection>
  );
}

function DesktopFacts() {
  const watchFolderCount = useDesktopHomeModel((model) => model.watchFolders.length);
  // Ends in a number on purpose: a filtered array would be a new object on each call and never
  // identical to the last one, while an unchanged count is equal. Controllers that are known but
  // not connected are left out.
  const controllerCount = useDesktopHomeModel(
    ({ connectedControllers }) => connectedControllers.filter((it) => it.isConnected).length,
  );
  return (
    <SidebarSection title="Desktop">
      <Fact icon={Folder} label="Watched" count={watchFolderCount} />
      <Fact icon={Gamepad2} label="Controllers" count={controllerCount} />
    </SidebarSection>
  );
}

/** Whether there are addresses to look games up at. */
function ServiceFacts() {
  const hasMetadata = useDesktopHomeModel((model) => model.metadataConfigured);
  const hasCheats = useDesktopHomeModel((model) => model.cheatsConfigured);
  return (
    <SidebarSection title="Services">
      <Fact
        icon={hasMetadata ? Wifi : WifiOff}
        label="Metadata"
        count={hasMetadata ? "ON" : "OFF"}
      />
      <Fact icon={hasCheats ? ScanLine : WifiOff} label="Cheats" count={hasCheats ? "ON" : "OFF"} />
    </SidebarSection>
  );
}

function Fact(props: { count: number | "OFF" | "ON"; icon: LucideIcon; label: string }) {
  // Renamed with a capital because JSX takes a lowercase tag for an HTML element, not for a
  // component held in a variable.
  const { count, icon: Icon, label } = props;
  return (
    <div className={styles.fact}>
      <Icon size={16} aria-hidden="true" />
      <span>{label}</span>
      <Count>{count}</Count>
    </div>
  );
}

function RunnerPhase() {
  const { runnerStatus } = useApplication();
  // Until the first snapshot arrives there is no phase, and "loading" stands in for it. Selecting
  // just the phase keeps other changes to the snapshot from redrawing this.
  const phase = useStore(runnerStatus.store, (state) => state.runnerStatusSnapshot?.phase);
  return <StatItem value={phase ?? "loading"} label="Runner" />;
}
