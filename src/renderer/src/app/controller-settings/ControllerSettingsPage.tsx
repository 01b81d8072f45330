/*
 * Shows the controller settings once they have been read, and until then a waiting message or an
 * error with a retry. The page starts the load, and both components follow the same store, so the
 * result of a load or a new save status redraws them without props. The workspace mounts the panel
 * of the active tab alone. Panels get no props; through the context they can hand up an element,
 * which is then drawn in document.body, outside the panel's own layout.
 */
import { type ReactElement, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { useStore } from "zustand";
import { Button, EmptyState, findScroller, Tab, Tabs } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./controller-settings.module.css";
import { OverlayContext } from "./overlay.ts";
import { ControllerAdvancedPanel } from "./panels/ControllerAdvancedPanel.tsx";
import { ControllerMacrosPanel } from "./panels/ControllerMacrosPanel.tsx";
import { ControllerOverviewPanel } from "./panels/ControllerOverviewPanel.tsx";
import { ControllerProfilesPanel } from "./panels/ControllerProfilesPanel.tsx";
import { ControllerShortcutsPanel } from "./panels/ControllerShortcutsPanel.tsx";

/**
 * The order here is the order on screen. `as const` keeps the ids literal, so that the state of
 * the active tab accepts only these. Each id also ends up in the DOM: "turbo" becomes
 * `controllers-turbo`, by which the panel names its tab.
 */
const tabs = [
  { id: "overview", label: "Overview", Panel: ControllerOverviewPanel },
  { id: "profiles", label: "Button Profiles", Panel: ControllerProfilesPanel },
  { id: "shortcuts", label: "Shortcuts", Panel: ControllerShortcutsPanel },
  { id: "turbo", label: "Turbo / Macros", Panel: ControllerMacrosPanel },
  { id: "advanced", label: "Advanced", Panel: ControllerAdvancedPanel },
] as const;

export function ControllerSettingsPage() {
  const { controllerSettings, controllers } = useApplication();
  const { hasLoadFailed, settings } = useStore(controllerSettings.store);
  const connected = useStore(controllers.store, ({ connectedControllers }) => connectedControllers);

  useEffect(() => {
    controllerSettings.load();
  }, [controllerSettings]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: for each pad that is plugged in meanwhile
  useEffect(() => controllerSettings.rememberNewControllers(), [connected]);

  // Settings that are there win over `hasLoadFailed`, so a failed load does not take the workspace
  // away while the store still holds settings.
  if (settings) return <ControllerSettingsWorkspace />;
  if (!hasLoadFailed) return <EmptyState message="Reading the controller settings…" />;
  return (
    <EmptyState
      message="The controller settings can't be read"
      hint={
        <>
          <p>Nothing is changed until they can.</p>
          <Button size="md" variant="primary" onClick={controllerSettings.load}>
            Try again
          </Button>
        </>
      }
    />
  );
}

function ControllerSettingsWorkspace() {
  const { controllerSettings } = useApplication();
  const saveStatus = useStore(controllerSettings.store, (state) => state.saveStatus);
  const [activeTabId, setActiveTabId] = useState<(typeof tabs)[number]["id"]>("overview");
  // There is one slot: an overlay opened while another is shown replaces it.
  const [overlay, setOverlay] = useState<ReactElement | null>(null);
  const toolbarRef = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each tab begins at its top
  useLayoutEffect(() => {
    // The toolbar stays mounted while panels are swapped, so the scroller found from it would keep
    // the offset of the previous tab. As a layout effect this runs before the browser paints, and
    // the new tab is never seen scrolled.
    const scroller = toolbarRef.current && findScroller(toolbarRef.current);
    if (scroller) scroller.scrollTop = 0;
  }, [activeTabId]);
  // Kept for the life of the workspace, so that a new save status or an opened overlay doesn't
  // redraw each consumer of the context. The empty list is enough because a state setter never
  // changes.
  const overlays = useMemo(() => ({ close: () => setOverlay(null), open: setOverlay }), []);
  return (
    <OverlayContext value={overlays}>
      <div ref={toolbarRef} className={styles.toolbar}>
        <Tabs aria-label="Controller settings">
          {tabs.map(({ id, label }) => (
            <Tab
              key={id}
              id={`controllers-${id}`}
              active={id === activeTabId}
              aria-controls={id === activeTabId ? "controllers-panel" : undefined}
              onClick={() => setActiveTabId(id)}
            >
              {label}
            </Tab>
          ))}
        </Tabs>
        <span role="status" className={styles.saveStatus}>
          {saveStatus}
        </span>
      </div>
      {tabs.map(
        ({ id, Panel }) =>
          id === activeTabId && (
            <div
              key={id}
              id="controllers-panel"
              role="tabpanel"
              aria-labelledby={`controllers-${id}`}
              className={styles.panel}
            >
              <Panel />
            </div>
          ),
      )}
      {overlay && createPortal(overlay, document.body)}
    </OverlayContext>
  );
}
