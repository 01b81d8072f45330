/*
 * Connects the mouse and focus events of one card or row to the tooltip state in the library view.
 * Showing passes the element itself as the anchor, and hiding names the game.
 */
import type { FocusEvent, MouseEvent } from "react";
import { useApplication } from "../root/ApplicationContext.ts";
import type { LibraryGameHoverTooltipState } from "./library-view.ts";

type Variant = LibraryGameHoverTooltipState["variant"];

/** Lets a card or row show its game's tooltip while it is pointed at or has the focus. */
export function useHoverTooltip(gameId: string, variant: Variant) {
  const { libraryView } = useApplication();
  const show = ({ currentTarget: anchor }: FocusEvent<HTMLElement> | MouseEvent<HTMLElement>) =>
    libraryView.setHoveredLibraryGameTooltip({ anchor, gameId, variant });
  const hide = () => libraryView.clearHoveredLibraryGameTooltip(gameId);
  return {
    onBlur: (event: FocusEvent<HTMLElement>) => {
      // Focus moving between controls inside the card keeps the tooltip. When focus goes nowhere,
      // relatedTarget is null, which counts as outside.
      if (!event.currentTarget.contains(event.relatedTarget)) hide();
    },
    onFocus: (event: FocusEvent<HTMLElement>) => {
      if (!event.target.hasAttribute("data-focus-returned")) show(event);
    },
    onMouseEnter: show,
    onMouseLeave: hide,
  };
}
