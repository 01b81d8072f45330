/*
 * Asks before a macro, profile or shortcut is removed. The dialog deletes nothing itself: it shows
 * the label and kind it is given and leaves the removal to the caller's callback. Cancel and the
 * frame's own close control go straight to the overlay's close, so the callback runs from the
 * Delete button alone.
 */
import { Trash2, TriangleAlert } from "lucide-react";
import { Badge, Button } from "../../../ui-kit/index.ts";
import styles from "../controller-settings.module.css";
import { useOverlay } from "../overlay.ts";
import { ControllerSettingsOverlay, OverlayButtons } from "./ControllerSettingsOverlay.tsx";

interface ControllerDeleteConfirmationOverlayProps {
  itemLabel: string;
  kindLabel: "Macro" | "Profile" | "Shortcut";
  onConfirm(): void;
}

export function ControllerDeleteConfirmationOverlay({
  itemLabel,
  kindLabel,
  onConfirm,
}: ControllerDeleteConfirmationOverlayProps) {
  const overlay = useOverlay();
  return (
    <ControllerSettingsOverlay
      title={`Delete ${kindLabel}`}
      subtitle="This removes it from the current controller settings draft."
      badge={<Badge variant="fav">Confirm</Badge>}
      onClose={overlay.close}
    >
      <div className={styles.confirmation}>
        <TriangleAlert size={22} aria-hidden="true" />
        <div className={styles.lines}>
          <strong>{itemLabel}</strong>
          <p>
            Built-in defaults are protected. Custom controller settings can be added again later.
          </p>
        </div>
      </div>
      <OverlayButtons>
        <Button size="md" onClick={overlay.close}>
          Cancel
        </Button>
        <Button
          size="md"
          className={styles.danger}
          onClick={() => {
            // The removal comes before the close, so if the callback throws, the dialog stays open
            // instead of vanishing as if the item were gone.
            onConfirm();
            overlay.close();
          }}
        >
          <Trash2 size={14} aria-hidden="true" />
          Delete
        </Button>
      </OverlayButtons>
    </ControllerSettingsOverlay>
  );
}
