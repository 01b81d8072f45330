/*
 * Lays out the pause menu as a rail of items beside one panel, and maps item and panel ids to
 * their icons and components. The pauseMenu store decides what is shown: without an active panel
 * the main panel stands beside the rail and an item is highlighted; with one, the rail gives up
 * its highlight. Keys reach the menu through the handlers from useMenuKeys, clicks through the
 * items themselves, and a question about overwriting a save state takes the rest out of use while
 * it is pending.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import {
  Camera,
  Disc3,
  Gamepad2,
  Gauge,
  LogOut,
  type LucideIcon,
  Monitor,
  Play,
  Save,
  ScanLine,
  Volume2,
} from "lucide-react";
import { type ComponentType, useEffect } from "react";
import { useStore } from "zustand";
import { leaveTitleBar, MenuItem, PixelStrip } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { HighlightAnnouncer, Highlighted } from "./HighlightAnnouncer.tsx";
import { InGamePauseMenuMainPanel } from "./InGamePauseMenuMainPanel.tsx";
import { AudioPanel } from "./panels/AudioPanel.tsx";
import { CheatsPanel } from "./panels/CheatsPanel.tsx";
import { ControllersPanel } from "./panels/ControllersPanel.tsx";
import { DiscControlPanel } from "./panels/DiscControlPanel.tsx";
import { OverwriteSaveStateConfirmation } from "./panels/OverwriteSaveStateConfirmation.tsx";
import { PlaybackSpeedPanel } from "./panels/PlaybackSpeedPanel.tsx";
import { SaveStatesPanel } from "./panels/SaveStatesPanel.tsx";
import { VideoPanel } from "./panels/VideoPanel.tsx";
import styles from "./pause-menu.module.css";
import type { PauseMenuItemId, PauseMenuPanelId } from "./pause-menu-items.ts";
import { useMenuKeys } from "./useMenuKeys.ts";
import { usePrintedLetters } from "./usePrintedLetters.ts";
import { useSelectionInView } from "./useSelectionInView.ts";

const icons: Record<PauseMenuItemId, LucideIcon> = {
  audio: Volume2,
  cheats: ScanLine,
  close: LogOut,
  controllers: Gamepad2,
  disc: Disc3,
  "playback-speed": Gauge,
  resume: Play,
  "save-states": Save,
  screenshot: Camera,
  video: Monitor,
};

export interface PanelProps {
  session: RunnerActiveSession;
}

/**
 * Panel ids are spelled apart from item ids: saveStates and speed here, save-states and
 * playback-speed above.
 */
const panels: Record<PauseMenuPanelId, ComponentType<PanelProps>> = {
  audio: AudioPanel,
  cheats: CheatsPanel,
  controllers: ControllersPanel,
  disc: DiscControlPanel,
  saveStates: SaveStatesPanel,
  speed: PlaybackSpeedPanel,
  video: VideoPanel,
};

const keyHints = ["A / Enter selects", "B goes back", "Menu / Esc closes"];

/** Not marked as modal: that would take the keys from the loop that drives it. */
export function InGamePauseMenu({ session }: PanelProps) {
  const { pauseMenu, pauseMenuActions, saveStates } = useApplication();
  const panelId = useStore(pauseMenu.store, ({ activePanelId }) => activePanelId);
  const overwrittenSlotId = useStore(saveStates.store, (state) => state.pendingOverwriteSlotId);
  // The effect returns leaveTitleBar rather than calling it, so React runs it as the cleanup when
  // the menu is unmounted.
  useEffect(() => leaveTitleBar, []);
  // Each panel is a component type of its own, so switching unmounts the old panel, and what must
  // outlast that belongs in a store.
  const Panel = panelId ? panels[panelId] : InGamePauseMenuMainPanel;
  return (
    <div
      role="dialog"
      aria-label="In-game menu"
      className={styles.menu}
      onClickCapture={(event) => {
        // The browser counts successive clicks in detail: the first has 1, the second of a double
        // click 2, and one made by the keyboard 0. Stopped in the capture phase, a second click
        // that comes too soon doesn't reach a button that has meanwhile appeared under the
        // pointer.
        const isDoubleClick = event.detail > 1;
        if (isDoubleClick && pauseMenuActions.isTooSoon()) event.stopPropagation();
      }}
      {...useMenuKeys()}
    >
      <PixelStrip />
      <HighlightAnnouncer>
        <div className={styles.columns} inert={overwrittenSlotId !== undefined}>
          <MenuRail session={session} />
          <Panel session={session} />
        </div>
      </HighlightAnnouncer>
      {overwrittenSlotId && <OverwriteSaveStateConfirmation slotId={overwrittenSlotId} />}
    </div>
  );
}

function MenuRail({ session: { coreId, platformId, title } }: PanelProps) {
  const { pauseMenu, pauseMenuActions, room } = useApplication();
  // The phase itself isn't used. The subscription redraws the rail when it changes, as listItems
  // is called during the render and isn't followed by React.
  useStore(room.store, ({ phase }) => phase);
  const items = pauseMenuActions.listItems();
  // An open panel gives -1, which matches no item and leaves the announcer without text. Otherwise
  // the index is held to the list: a stored 7 with six items selects 5.
  const selectedIndex = useStore(pauseMenu.store, ({ activePanelId, selectionIndex }) =>
    activePanelId ? -1 : Math.min(selectionIndex, items.length - 1),
  );
  const itemsRef = useSelectionInView(selectedIndex);
  const toPrintedLetters = usePrintedLetters();
  return (
    <div className={styles.rail}>
      <div className={styles.game}>
        <span className={styles.eyebrow}>Paused</span>
        <span className={styles.gameTitle}>{title}</span>
        <span className={styles.gameSystem}>
          {platformId.toUpperCase()} / {coreId}
        </span>
      </div>
      <Highlighted text={items[selectedIndex]?.label} />
      <nav ref={itemsRef} className={styles.items} aria-label="Pause menu actions">
        {items.map(({ id, label }, index) => {
          const Icon = icons[id];
          return (
            <MenuItem
              key={id}
              className={styles.item}
              icon={<Icon size={18} aria-hidden="true" />}
              label={label}
              selected={index === selectedIndex}
              data-selected={index === selectedIndex}
              tone={id === "close" ? "danger" : "default"}
              onClick={() => {
                // Set before the action runs, so the highlight moves to the clicked item instead
                // of staying where the keys left it.
                pauseMenu.setSelectionIndex(index);
                pauseMenuActions.selectPauseMenuItem(id);
              }}
            />
          );
        })}
      </nav>
      <ul className={styles.keyHints}>
        {keyHints.map(toPrintedLetters).map((hint) => (
          <li key={hint}>{hint}</li>
        ))}
      </ul>
    </div>
  );
}
