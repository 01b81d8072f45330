/*
 * Draws the pause menu's disc list and lets the player reread it or pick another disc. The outer
 * component owns the frame and the refresh button, while the inner one turns the disc snapshot
 * into rows or into an explanation of why there are none. Both read the same disc store, and
 * choosing a disc goes through panelActions, which refuses while shared play is active.
 */
import { Disc3, RefreshCw } from "lucide-react";
import { useStore } from "zustand";
import { Badge, Button, EmptyState, SectionLabel } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { createDiscImageLabel } from "../../session/disc-control.ts";
import { Highlighted } from "../HighlightAnnouncer.tsx";
import styles from "../pause-menu.module.css";
import { isInserted, listChangeableDiscs } from "./disc-rows.ts";
import { InGamePanel, PanelRow } from "./InGamePanel.tsx";

export function DiscControlPanel() {
  const { discControl, pauseMenu } = useApplication();
  const isLoading = useStore(discControl.store, (state) => state.discControlLoading);
  // Position 0 of the shared panel selection belongs to the refresh button, so the disc rows below
  // have to start at 1.
  const isRefreshSelected = useStore(pauseMenu.store, (state) => state.panelSelectionIndex === 0);
  return (
    <InGamePanel
      eyebrow="Disc"
      title="Change disc"
      description="Switch discs for multi-disc games without closing the session."
      hints={[
        ["Up / Down", "Row"],
        ["A", "Refresh / Insert"],
        ["B", "Back"],
      ]}
      toolbar={
        <Button
          size="md"
          data-selected={isRefreshSelected}
          disabled={isLoading}
          onClick={discControl.openDiscControlPanel}
        >
          <RefreshCw size={16} aria-hidden="true" />
          Refresh
          {isRefreshSelected && <Highlighted text="Refresh" />}
        </Button>
      }
    >
      <Discs />
    </InGamePanel>
  );
}

function Discs() {
  const { discControl, panelActions } = useApplication();
  const {
    discControlErrorMessage: error,
    discControlLoading: isLoading,
    discControlSnapshot: snapshot,
  } = useStore(discControl.store);
  // Comes back empty for a missing snapshot, for an unsupported core and for a single disc, so all
  // three end in the same message.
  const discs = listChangeableDiscs(snapshot);
  // Order matters: loading hides an older error, and an error hides the plain "nothing to switch"
  // text. Testing the snapshot here also lets the code below use it without another check.
  if (isLoading || error || !snapshot || discs.length === 0) {
    const [message, hint] = isLoading
      ? ["Reading discs", "Checking what the active core exposed."]
      : error
        ? ["Disc control unavailable", error]
        : [
            "No disc switch needed",
            "This game has one disc, or the active core does not expose disc switching.",
          ];
    return <EmptyState icon={<Disc3 aria-hidden="true" />} message={message} hint={hint} />;
  }
  return (
    <>
      <SectionLabel withLine>
        Available Discs <Badge>{discs.length}</Badge>
      </SectionLabel>
      {discs.map((disc, index) => {
        const name = createDiscImageLabel(disc);
        // While the tray is open this is false for each row, so even the disc at the current index
        // can be inserted again.
        const isCurrent = isInserted(snapshot, disc);
        return (
          <PanelRow
            key={disc.imageIndex}
            index={index + 1}
            label={name}
            value={isCurrent ? "Inserted" : "Insert"}
          >
            <span className={styles.discNumber}>{disc.imageIndex + 1}</span>
            <span className={styles.rowText}>
              <strong>{name}</strong>
              <span>{disc.path || "Managed disc image"}</span>
            </span>
            {isCurrent && (
              <Badge variant="pro" size="md">
                Inserted
              </Badge>
            )}
            <Button
              size="md"
              variant={isCurrent ? "default" : "primary"}
              disabled={isCurrent}
              onClick={() => panelActions.selectDiscImage(disc.imageIndex)}
            >
              {isCurrent ? "Active" : "Insert"}
            </Button>
          </PanelRow>
        );
      })}
    </>
  );
}
