/*
 * Shows the sample screen named by the address's hash, or the list of components. The hash is the
 * one place where the choice is kept: a click on a sample in the sidebar changes it, the
 * hashchange event tells React, and the page is drawn from it again. Names are looked up among the
 * application's screens first, then among the kit samples; an empty or unknown name ends at the
 * components.
 */
import { Gamepad2, LayoutGrid, Pause, Settings, Users } from "lucide-react";
import type { ReactNode } from "react";
import { useSyncExternalStore } from "react";
import { useSmoothWheelScroll } from "../src/app/smooth-scroll/useSmoothWheelScroll.ts";
import {
  AppBody,
  AppShell,
  Content,
  NavItem,
  Sidebar,
  SidebarSection,
} from "../src/ui-kit/index.ts";
import { LibrarySample } from "./samples/LibrarySample.tsx";
import { LobbySample } from "./samples/LobbySample.tsx";
import { showLobbyRoom, showLobbySetup } from "./samples/lobbies.ts";
import { TitleBar } from "./samples/TitleBar.tsx";
import { componentSections } from "./sections/index.ts";

interface Sample {
  label: string;
  icon: ReactNode;
  screen: ReactNode;
}

const samples: Record<string, Sample> = {
  lobby: { label: "Lobby", icon: <Users size={16} />, screen: <LobbySample /> },
};

/**
 * Takes the place of the sample's idle runner status, so that the application finds a paused game.
 */
const pausedRunner = {
  activeSession: {
    coreId: "gambatte",
    gameId: "game-0",
    platformId: "gb",
    runState: "paused",
    sessionId: "sample",
    title: "Lantern Hollow",
  },
  detail: "",
  phase: "ready",
  supportedPlatformIds: [],
};

/** These are the application's own page. */
const libraries: Record<string, Sample> = {
  library: { label: "Library", icon: <LayoutGrid size={16} />, screen: <LibrarySample /> },
  "ten-thousand-games": {
    label: "10,000 games",
    icon: <Gamepad2 size={16} />,
    screen: <LibrarySample gameCount={10_000} />,
  },
  settings: {
    label: "Settings",
    icon: <Settings size={16} />,
    screen: <LibrarySample prepare={({ settingsDialog }) => settingsDialog.open()} />,
  },
  "lobby-setup": {
    label: "Finding a lobby",
    icon: <Users size={16} />,
    screen: <LibrarySample prepare={showLobbySetup} />,
  },
  "lobby-room": {
    label: "In a lobby",
    icon: <Users size={16} />,
    screen: <LibrarySample prepare={showLobbyRoom} />,
  },
  "pause-menu": {
    label: "Pause menu",
    icon: <Pause size={16} />,
    screen: <LibrarySample runnerStatus={pausedRunner} />,
  },
};

/** `#library` shows a sample screen; without a name all components are shown. */
export function GalleryPage() {
  // Drops the leading #: #lobby gives lobby, and no hash gives an empty string. Strings are
  // compared by value, so the snapshot stays stable between renders, as React requires.
  const place = useSyncExternalStore(subscribeToPlace, () => location.hash.slice(1));
  return libraries[place]?.screen ?? <KitPage place={place} />;
}

function KitPage({ place }: { place: string }) {
  // Stands before the early return, as hooks must run in the same order at each render.
  useSmoothWheelScroll();
  const sample = samples[place];
  if (sample) return sample.screen;

  // The application's screens lead the sidebar because they are spread first. A component's entry
  // looks for an element whose id is its title, and does nothing without one.
  return (
    <AppShell titleBar={<TitleBar />}>
      <AppBody>
        <Sidebar>
          <SidebarSection title="Sample screens">
            {Object.entries({ ...libraries, ...samples }).map(([name, { label, icon }]) => (
              <NavItem key={name} icon={icon} label={label} onClick={() => goTo(name)} />
            ))}
          </SidebarSection>
          <SidebarSection title="Components">
            {componentSections.map(({ title }) => (
              <NavItem
                key={title}
                label={title}
                onClick={() => document.getElementById(title)?.scrollIntoView()}
              />
            ))}
          </SidebarSection>
        </Sidebar>
        <Content>
          {componentSections.map(({ title, Section }) => (
            <Section key={title} />
          ))}
        </Content>
      </AppBody>
    </AppShell>
  );
}

function goTo(place: string): void {
  location.hash = place;
}

/**
 * Kept outside the component: a new function at each render would make React subscribe again each
 * time.
 */
function subscribeToPlace(onChange: () => void): () => void {
  window.addEventListener("hashchange", onChange);
  return () => window.removeEventListener("hashchange", onChange);
}
