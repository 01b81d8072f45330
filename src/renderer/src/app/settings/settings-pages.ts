/*
 * Holds one table that ties the id of each settings page to its texts, icons and component,
 * grouped under section titles. The lookup searches the same table, so an entry added there is
 * both listed and found. The compiler checks that an entry's id belongs to `AppSettingsPageId`,
 * but not that every id has an entry, which is why the lookup may return undefined. Components are
 * stored as they are, not as elements, so nothing renders until a caller uses one.
 */
import type { LucideIcon } from "lucide-react";
import {
  Archive,
  Box,
  Clapperboard,
  Cloud,
  Database,
  Gamepad2,
  Gauge,
  Info,
  KeyRound,
  MessageCircle,
  Network,
  Volume2,
} from "lucide-react";
import type { ComponentType } from "react";
import { BackupsSettingsPage } from "../backups/BackupsSettingsPage.tsx";
import { ControllerSettingsPage } from "../controller-settings/ControllerSettingsPage.tsx";
import { AboutSettingsPage } from "./pages/AboutSettingsPage.tsx";
import { AudioVideoSettingsPage } from "./pages/AudioVideoSettingsPage.tsx";
import { BiosSettingsPage } from "./pages/BiosSettingsPage.tsx";
import { ClipsSettingsPage } from "./pages/ClipsSettingsPage.tsx";
import { FeedbackSettingsPage } from "./pages/FeedbackSettingsPage.tsx";
import { GameplaySettingsPage } from "./pages/GameplaySettingsPage.tsx";
import { LibrarySettingsPage } from "./pages/LibrarySettingsPage.tsx";
import { NetplaySettingsPage } from "./pages/NetplaySettingsPage.tsx";
import { ServiceSettingsPage } from "./pages/ServiceSettingsPage.tsx";
import type { AppSettingsPageId } from "./settings-dialog.ts";

export interface AppSettingsPage {
  /**
   * Has to be unique across all sections, not just within its own, because the lookup takes the
   * first match.
   */
  id: AppSettingsPageId;
  /**
   * For display only, and free to differ from the id: "netplay" is shown as "Multiplayer". Code
   * that needs to tell pages apart compares ids.
   */
  title: string;
  subtitle: string;
  /**
   * Stands for the page wherever `headerIcon` doesn't replace it; "services" has `Cloud` here and
   * `Database` in its header.
   */
  icon: LucideIcon;
  /** In the page's header, where it differs from the sidebar. */
  headerIcon?: LucideIcon;
  /**
   * Typed without props, so a page gets its state by itself, such as through a hook or a context.
   */
  Page: ComponentType;
}

/** The pages in the order of the sidebar. */
export const appSettingsNavigationSections: readonly {
  title: string;
  pages: readonly AppSettingsPage[];
}[] = [
  {
    title: "Desktop",
    pages: [
      {
        id: "library",
        title: "Library",
        subtitle: "Managed ROM vault, imports, watch folder, artwork, and metadata defaults.",
        icon: Box,
        Page: LibrarySettingsPage,
      },
      {
        id: "backups",
        title: "Backups",
        subtitle: "Portable library archives for ROMs, metadata, screenshots, and saves.",
        icon: Archive,
        Page: BackupsSettingsPage,
      },
      {
        id: "clips",
        title: "Clips",
        subtitle: "Replay buffer, manual recording, MP4 quality, and creator capture defaults.",
        icon: Clapperboard,
        Page: ClipsSettingsPage,
      },
      {
        id: "netplay",
        title: "Multiplayer",
        subtitle: "Play online with a friend using a short invite code.",
        icon: Network,
        Page: NetplaySettingsPage,
      },
      {
        id: "gameplay",
        title: "Gameplay Defaults",
        subtitle: "Session startup, autosaves, resume behavior, speed, cheats, and launch mode.",
        icon: Gauge,
        Page: GameplaySettingsPage,
      },
      {
        id: "controllers",
        title: "Controllers",
        subtitle: "Controller profiles, player slots, button mapping, and shortcuts.",
        icon: Gamepad2,
        Page: ControllerSettingsPage,
      },
      {
        id: "audioVideo",
        title: "Audio & Video",
        subtitle: "Native audio pipeline, scaling, frame pacing, and display behavior.",
        icon: Volume2,
        Page: AudioVideoSettingsPage,
      },
      {
        id: "bios",
        title: "BIOS",
        subtitle: "User-provided firmware files required by some emulator cores.",
        icon: KeyRound,
        Page: BiosSettingsPage,
      },
    ],
  },
  {
    title: "Services",
    pages: [
      {
        id: "services",
        title: "Metadata & Cheats",
        subtitle: "Retrovane Cloud metadata, artwork, and cheat lookup defaults.",
        icon: Cloud,
        headerIcon: Database,
        Page: ServiceSettingsPage,
      },
      {
        id: "feedback",
        title: "Feedback",
        subtitle: "Send bugs, artwork issues, cheat reports, and suggestions.",
        icon: MessageCircle,
        Page: FeedbackSettingsPage,
      },
      {
        id: "about",
        title: "About",
        subtitle: "Version, contact, legal links, and release information.",
        icon: Info,
        Page: AboutSettingsPage,
      },
    ],
  },
];

/**
 * Flattens the sections in their order and takes the first page with this id: "about" comes
 * eleventh, after the eight desktop pages and two of the services. The flattened array is new on
 * each call, but the page returned is the table's own object, so its identity stays the same
 * between renders.
 */
export function findAppSettingsPage(id: AppSettingsPageId): AppSettingsPage | undefined {
  return appSettingsNavigationSections.flatMap(({ pages }) => pages).find((page) => page.id === id);
}
