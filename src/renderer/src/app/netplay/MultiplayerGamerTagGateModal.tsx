/*
 * Renders the question for a gamer tag from the state of the gate and sends typing, saving and
 * closing back to it. The component has no state of its own: the modal is open exactly while the
 * gate holds a pending intent, and the pill and the problem text follow from the availability.
 * Closing during a save has no effect, because the gate refuses it.
 */
import { longestGamerTag, validateDesktopGamerTag } from "@retrovane/shared/netplay";
import { BadgeCheck, Gamepad2 } from "lucide-react";
import { useId } from "react";
import { useStore } from "zustand";
import { Button, Input, Modal, Pill } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { gamerTagHint } from "../settings/gamer-tag.ts";
import styles from "./gamer-tag-gate.module.css";
import type { GamerTagAvailability } from "./gamer-tag-gate.ts";

/**
 * `satisfies` makes the compiler demand a pill for every kind of availability, so a new kind can't
 * be forgotten. `as const` keeps the variants as literals.
 */
const pills = {
  available: { label: "Available", variant: "green" },
  checking: { label: "Checking", variant: "violet" },
  error: { label: "Retry", variant: "amber" },
  idle: { label: "Required", variant: "default" },
  invalid: { label: "Invalid", variant: "red" },
  taken: { label: "Taken", variant: "red" },
} as const satisfies Record<GamerTagAvailability["kind"], object>;

/** Asks for the name under which others meet the player. */
export function MultiplayerGamerTagGateModal() {
  const { gamerTagGate } = useApplication();
  const { availability, pendingIntent, saving, text } = useStore(gamerTagGate.store);
  const hintId = useId();
  const { label, variant } = pills[availability.kind];
  // Taken, invalid and error carry a message. For the other kinds this is undefined, which also
  // leaves the input marked as valid.
  const message = "message" in availability ? availability.message : undefined;
  // An error doesn't block the button, because saving checks the availability again and so serves
  // as the retry. An empty text is idle and passes the list, but fails the validation. After
  // typing a valid tag, the button stays disabled through the gate's delay and the request that
  // follows, until the answer is there.
  const canSave =
    !saving &&
    !["checking", "invalid", "taken"].includes(availability.kind) &&
    validateDesktopGamerTag(text).ok;
  return (
    <Modal
      open={pendingIntent !== undefined}
      title="Multiplayer Identity"
      width="min(520px, calc(100vw - 32px))"
      onClose={gamerTagGate.close}
    >
      <form
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a page.
          event.preventDefault();
          // The form's submit event doesn't depend on a click on the button, so its condition is
          // tested here too.
          if (canSave) gamerTagGate.save();
        }}
      >
        <div className={styles.introduction}>
          <Gamepad2 size={28} aria-hidden="true" />
          <div>
            <h2 className={styles.heading}>Choose a gamer tag.</h2>
            <p className={styles.text}>
              This is the name other players see in lobbies, chat, and public multiplayer lists.
            </p>
          </div>
        </div>
        <div className={styles.field}>
          <Input
            autoFocus
            aria-describedby={hintId}
            aria-invalid={message !== undefined}
            aria-label="Gamer tag"
            autoComplete="off"
            disabled={saving}
            maxLength={longestGamerTag}
            placeholder="RetrovanePlayer"
            spellCheck={false}
            value={text}
            onChange={(event) => gamerTagGate.type(event.target.value)}
          />
          <span role="status">
            <Pill variant={variant}>{label}</Pill>
          </span>
        </div>
        <p id={hintId} className={styles.text}>
          {gamerTagHint}
        </p>
        {message && message !== gamerTagHint && (
          <p role="alert" className={styles.problem}>
            {message}
          </p>
        )}
        <div className={styles.actions}>
          <Button size="md" disabled={saving} onClick={gamerTagGate.close}>
            Cancel
          </Button>
          <Button size="md" type="submit" variant="primary" disabled={!canSave}>
            <BadgeCheck size={15} aria-hidden="true" />
            {saving ? "Saving..." : "Save and Continue"}
          </Button>
        </div>
      </form>
    </Modal>
  );
}
