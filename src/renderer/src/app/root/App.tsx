/*
 * Chooses between two states of the window: until the home model exists the body shows the loading
 * shell, afterwards the library together with the overlays. The title bar and the gameplay tools
 * are there in both.
 */
import { useStore } from "zustand";
import { AppBody, AppShell } from "../../ui-kit/index.ts";
import { DesktopLoadingShell } from "../home/DesktopLoadingShell.tsx";
import { DesktopLibrarySurface } from "../library/DesktopLibrarySurface.tsx";
import { DesktopAppOverlays } from "../overlays/DesktopAppOverlays.tsx";
import { DesktopGameplayToolsPortal } from "../pause-menu/DesktopGameplayToolsPortal.tsx";
import { useSmoothWheelScroll } from "../smooth-scroll/useSmoothWheelScroll.ts";
import { DesktopTitleBar } from "../title-bar/DesktopTitleBar.tsx";
import { useApplication } from "./ApplicationContext.ts";

/** Lays out the window. */
export function App() {
  useSmoothWheelScroll();
  const { beforeWindowClose, home, windowControls } = useApplication();
  // Selecting a boolean instead of the model keeps the whole layout from rendering again each time
  // the model is refreshed.
  const hasLibrary = useStore(home.store, ({ desktopHomeModel }) => Boolean(desktopHomeModel));
  return (
    <AppShell
      titleBar={<DesktopTitleBar controls={windowControls} onBeforeClose={beforeWindowClose} />}
    >
      <AppBody>{hasLibrary ? <DesktopLibrarySurface /> : <DesktopLoadingShell />}</AppBody>
      <DesktopGameplayToolsPortal />
      {hasLibrary && <DesktopAppOverlays />}
    </AppShell>
  );
}
