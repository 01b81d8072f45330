import { DesktopTitleBar } from "../../src/app/title-bar/DesktopTitleBar.tsx";
import { WindowControls } from "../../src/app/title-bar/window-controls.ts";

const state = { isFocused: true, isMaximized: false };

/** A browser's tab is no window: closing leads back to the components. */
const controls = new WindowControls({
  closeWindow: async () => {
    location.hash = "";
  },
  getWindowState: async () => state,
  minimizeWindow: async () => {},
  onWindowStateChanged: () => () => {},
  // Flips the shared state, then returns a copy, so later flips leave earlier results unchanged.
  toggleMaximizeWindow: async () => {
    state.isMaximized = !state.isMaximized;
    return { ...state };
  },
});

export function TitleBar() {
  return <DesktopTitleBar controls={controls} />;
}
