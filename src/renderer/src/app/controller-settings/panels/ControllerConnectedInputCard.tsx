/*
 * Shows one keyboard or controller as a card where the user assigns a player, role and profile,
 * tests or identifies the device, and forgets it once it is offline. Edits are merged into the
 * given input and saved through the settings updater. Running a test feeds a shared feedback text:
 * the keyboard reports through input capture, while pads are polled on a timer. That text takes
 * the place of the waiting or ready message until the test button clears it.
 */
import {
  automaticControllerProfileId,
  type ControllerRole,
  controllerPlayerIndexes,
} from "@retrovane/shared/input";
import { BatteryMedium, Bluetooth, Gamepad2, Radio, ScanLine, Trash2 } from "lucide-react";
import { type ComponentProps, useEffect, useState } from "react";
import { Badge, Button, Select, StatusDot } from "../../../ui-kit/index.ts";
import { readConnectedPads } from "../../gameplay-input/gamepads.ts";
import { inputPollingIntervalMs } from "../../gameplay-input/input-loop.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { listChoices } from "../../settings/list-choices.ts";
import { findPads, isEscape, listHeldInputs } from "../capture/new-inputs.ts";
import { useInputCapture, usePadCapture } from "../capture/useInputCapture.ts";
import { type ConnectedInput, forgetController, saveConnectedInput } from "../connected-inputs.ts";
import styles from "../controller-settings.module.css";
import { createCapturedControllerInputLabel } from "../input-labels.ts";
import { useControllerSettings } from "../useControllerSettings.ts";

/**
 * The select works with strings, so "no player" needs a word of its own. It is turned into null on
 * saving and back into this word on display.
 */
const unassigned = "unassigned";
/**
 * Player indexes count from zero while labels count from one: index 0 becomes the label "Player 1"
 * with the value "0", which the change handler turns back with Number.
 */
const playerOptions = controllerPlayerIndexes.map((index) => ({
  label: `Player ${index + 1}`,
  value: `${index}`,
}));
const assignmentModeOptions = listChoices<ControllerRole>({
  primary: "Main input",
  backup: "Backup",
});
/**
 * Caps how many held inputs a pad test names, which keeps the feedback line short.
 */
const shownHeldInputCount = 3;

export function ControllerConnectedInputCard({ input }: { input: ConnectedInput }) {
  const { controllerSettings } = useApplication();
  const { controllerProfiles } = useControllerSettings();
  const [isTesting, setIsTesting] = useState(false);
  const [feedback, setFeedback] = useState<string | null>(null);
  const { batteryLabel, id, isConnected, label, playerIndex, profileId, role, transportLabel } =
    input;
  const isKeyboard = id === "keyboard";
  // A test needs both the user's request and a live connection. Losing the connection stops it
  // without clearing isTesting, so it carries on if the device returns while this card is still
  // mounted.
  const isTestRunning = isTesting && isConnected;
  useInputTest(id, isTestRunning, setFeedback, () => setIsTesting(false));

  // Saves the whole input with the changes laid over it, so fields not named in the change go
  // along with their rendered values.
  const change = (changes: Partial<ConnectedInput>) =>
    controllerSettings.change((settings) => saveConnectedInput(settings, { ...input, ...changes }));
  // Compares with null because index 0 is a real player and would fail a plain truth test.
  const playerLabel = playerIndex === null ? "Unassigned" : `Player ${playerIndex + 1}`;
  const profile = controllerProfiles.find((it) => it.id === profileId);
  // Order matters here: a missing player wins over any profile, since the device is then not used
  // in games. The automatic id is tested next, before the looked-up title, and a profile id that
  // matches no stored profile reads as "No profile".
  const readyText =
    playerIndex === null
      ? "Not used in games. Choose a player to play with it."
      : profileId === automaticControllerProfileId
        ? `Auto uses ${label}'s detected layout for ${playerLabel}`
        : `${profile?.title ?? "No profile"} ready for ${playerLabel}`;

  return (
    <section
      aria-label={label}
      className={styles.inputCard}
      style={{ borderLeftColor: input.accentColor }}
    >
      <div className={styles.cardHeader}>
        <div className={styles.lines}>
          <small>{transportLabel}</small>
          <h4>{label}</h4>
        </div>
        <StatusDot status={isConnected ? "playing" : "offline"} />
      </div>
      <div className={styles.badges}>
        <Badge variant={isConnected ? "new" : "muted"}>
          {isKeyboard ? "Ready" : isConnected ? "Connected" : "Offline"}
        </Badge>
        <Badge>{playerLabel}</Badge>
        <Badge>
          {transportLabel === "Bluetooth" && <Bluetooth size={11} aria-hidden="true" />}
          {transportLabel}
        </Badge>
        {batteryLabel !== null && (
          <Badge>
            <BatteryMedium size={12} aria-hidden="true" />
            {batteryLabel}
          </Badge>
        )}
      </div>
      <div className={styles.fields}>
        <LabelledSelect
          label="Assign to"
          aria-label={`${label} player assignment`}
          // Nobody is locked out of their games: the keyboard always plays for somebody.
          options={[
            { disabled: isKeyboard, label: "Do not use", value: unassigned },
            ...playerOptions,
          ]}
          value={playerIndex === null ? unassigned : `${playerIndex}`}
          onChange={(value) => change({ playerIndex: value === unassigned ? null : Number(value) })}
        />
        <LabelledSelect
          label="Use as"
          aria-label={`${label} input role`}
          disabled={playerIndex === null}
          options={assignmentModeOptions}
          value={role}
          onChange={(value) => change({ role: value as ControllerRole })}
        />
        <LabelledSelect
          label="Profile"
          aria-label={`${label} profile`}
          disabled={!input.canChooseProfile}
          options={[
            { label: "Auto (detected layout)", value: automaticControllerProfileId },
            ...controllerProfiles.map(({ id: value, title }) => ({ label: title, value })),
          ]}
          value={profileId}
          onChange={(value) => change({ profileId: value })}
        />
      </div>
      <p className={styles.feedback} aria-live={isTestRunning ? "polite" : undefined}>
        <ScanLine size={14} aria-hidden="true" />
        {feedback ?? (isTestRunning ? `Waiting for input from ${label}` : readyText)}
      </p>
      <div className={styles.buttons}>
        <Button
          size="md"
          variant="primary"
          disabled={!isConnected}
          onClick={() => {
            // Clears the old text first, so a new test starts with the waiting message and an
            // ended one returns to the ready message.
            setFeedback(null);
            setIsTesting(!isTestRunning);
          }}
        >
          <Gamepad2 size={14} aria-hidden="true" />
          {isTestRunning ? "End Test" : "Test Input"}
        </Button>
        <Button
          size="md"
          disabled={!isConnected}
          onClick={() => setFeedback(`${label} is highlighted for setup.`)}
        >
          <Radio size={14} aria-hidden="true" />
          Identify
        </Button>
        {!isKeyboard && (
          <Button
            size="md"
            className={styles.danger}
            disabled={isConnected}
            onClick={() => controllerSettings.change((settings) => forgetController(settings, id))}
          >
            <Trash2 size={14} aria-hidden="true" />
            Forget
          </Button>
        )}
      </div>
    </section>
  );
}

function LabelledSelect({
  label,
  ...select
}: { label: string } & ComponentProps<typeof Select<string>>) {
  return (
    <div className={styles.field}>
      <span aria-hidden="true">{label}</span>
      <Select size="md" width="100%" {...select} />
    </div>
  );
}

/** Names what is held on the pad, or the key that was pressed last. */
function useInputTest(
  controllerId: string,
  isActive: boolean,
  show: (feedback: string) => void,
  end: () => void,
): void {
  // Both ways of listening are set up on every render, because hooks may not be called
  // conditionally. This flag decides which of them is active.
  const isKeyboard = controllerId === "keyboard";
  usePadCapture(isActive);
  useInputCapture({
    controllerId,
    isActive: isActive && isKeyboard,
    // Escape ends the test and is not reported as a pressed key. The last reported key stays on
    // the card, since ending this way leaves the feedback alone.
    onInput: (input) => {
      if (isEscape(input)) end();
      else show(`Pressed ${createCapturedControllerInputLabel(input.source)}`);
    },
    takesEscape: true,
  });
  // The timer restarts when a dependency changes, so show must keep its identity between renders.
  // The card passes a React state setter, which does; an inline function would rebuild the timer
  // on each render.
  useEffect(() => {
    if (!isActive || isKeyboard) return;
    const timer = setInterval(() => {
      // Reads the pads afresh on each tick, so the test follows what is held now and not a
      // snapshot from when it began.
      const held = listHeldInputs(findPads(readConnectedPads(), controllerId));
      // With five inputs held, the first three are named and joined, in the form "A + B + C".
      const labels = held
        .slice(0, shownHeldInputCount)
        .map(({ source }) => createCapturedControllerInputLabel(source));
      // Nothing held leaves the previous text in place, so the user can still read it after
      // letting go.
      if (labels.length > 0) show(labels.join(" + "));
    }, inputPollingIntervalMs);
    // Stops polling when the test ends, the controller changes or the card unmounts.
    return () => clearInterval(timer);
  }, [controllerId, isActive, isKeyboard, show]);
}
