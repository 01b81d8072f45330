/*
 * Opens a small menu on a card or row to play a game, set up a lobby for it or edit its settings.
 * Which menu is open is kept in libraryView.store, not in the component, and the items that lead
 * elsewhere close the menu through it before they go on. While the pointer or the focus enters the
 * menu, the game's tooltip is cleared.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import { Play, Settings, Users } from "lucide-react";
import type { SyntheticEvent } from "react";
import { useStore } from "zustand";
import { Badge, IconButton, MenuItem, Popover } from "../../ui-kit/index.ts";
import { resolveLibraryGameSupport } from "../lobby/lobby-game-policy.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./card-actions-menu.module.css";
import { selectPlatformFilters, useDesktopHomeModel } from "./useDesktopHomeModel.ts";

/**
 * React events bubble along the component tree, even out of a portal, so a click in the popup
 * would otherwise climb to the handlers around the menu.
 */
const stopPropagation = (event: SyntheticEvent) => event.stopPropagation();

/** What can be done with a game. What happens in it never reaches the card or row around it. */
export function RomCardActionsMenu({ game }: { game: LibraryGame }) {
  const { libraryView, romSettings } = useApplication();
  // The store holds a single game id, so at most one menu is open: opening it for another game
  // closes this one.
  const open = useStore(libraryView.store, (state) => state.openCardMenuGameId === game.id);
  const changeOpen = (next: boolean) => libraryView.changeOpenCardMenu(game.id, next);
  const hideTooltip = libraryView.clearAnyHoveredLibraryGameTooltip;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keeps events from what lies around it
    // biome-ignore lint/a11y/useKeyWithClickEvents: keeps events from what lies around it
    <div
      className={styles.menu}
      data-open={open}
      onClick={stopPropagation}
      onFocus={(event) => {
        // Focus bubbles in React and has to be stopped before the tooltip is hidden for good;
        // mouseenter doesn't bubble and needs no such stop.
        event.stopPropagation();
        hideTooltip();
      }}
      onMouseEnter={hideTooltip}
    >
      <Popover
        open={open}
        onOpenChange={changeOpen}
        placement="bottom-start"
        width={236}
        trigger={
          <IconButton size="sm" active={open} aria-label={`Open ROM actions for ${game.title}`}>
            <span className={styles.dots} />
          </IconButton>
        }
      >
        <MenuItem
          size="sm"
          icon={<Play size={15} aria-hidden="true" />}
          label="Play"
          description="Launch with the assigned core"
          onClick={() => libraryView.playLibraryGame(game.id)}
        />
        <LaunchLobbyItem game={game} />
        <MenuItem
          size="sm"
          icon={<Settings size={15} aria-hidden="true" />}
          label="ROM Settings"
          meta={<Badge variant="new">Edit</Badge>}
          description="Metadata, artwork, genres"
          onClick={() => {
            // Closed first, so the menu isn't left open behind the settings.
            changeOpen(false);
            romSettings.open(game.id);
          }}
        />
      </Popover>
    </div>
  );
}

/** Asks what the game supports only in the menu that is open. */
function LaunchLobbyItem({ game }: { game: LibraryGame }) {
  const { libraryView, multiplayer } = useApplication();
  const { reason, supported } = resolveLibraryGameSupport(
    game,
    useDesktopHomeModel(selectPlatformFilters),
  );
  // A reason, where there is one, replaces the general hint. It is also the title, so the full
  // text can be read on hover. Whether the item can be clicked depends on supported alone.
  const hint = reason ?? "Set up a multiplayer room";
  return (
    <MenuItem
      size="sm"
      icon={<Users size={15} aria-hidden="true" />}
      label="Launch Lobby"
      description={<span className={styles.wholeHint}>{hint}</span>}
      title={hint}
      disabled={!supported}
      onClick={() => {
        libraryView.changeOpenCardMenu(game.id, false);
        multiplayer.createLobbyForGame(game.id);
      }}
    />
  );
}
