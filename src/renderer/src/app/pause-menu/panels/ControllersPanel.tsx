/*
 * Assigns controllers and the keyboard to players and adjusts the left stick while the pause menu
 * is open. The panel derives options and player rows from the connected controllers, the
 * assignment settings and the session's platform, and passes them to one Player for each row.
 * Buttons and sliders write through controllerAssignments, and a change in its store redraws the
 * panel with freshly read settings.
 */
import {
  type ControllerAdvancedInputSettings,
  normalizeSensitivity,
  sensitivityRange,
} from "@retrovane/shared/input";
import { useStore } from "zustand";
import { Button, Slider } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import type { PanelProps } from "../InGamePauseMenu.tsx";
import styles from "../pause-menu.module.css";
import { InGamePanel, PanelRow } from "./InGamePanel.tsx";
import {
  type ControllerAssignmentOption,
  createControllerAssignmentOptions,
  createPlayerRows,
  type PlayerRow,
} from "./player-controllers.ts";
import { TemporaryMapping } from "./TemporaryMapping.tsx";

export function ControllersPanel({ session }: PanelProps) {
  const { controllerAssignments, controllers, pauseMenu, room } = useApplication();
  const { connectedControllers } = useStore(controllers.store);
  // The returned state isn't used; the call subscribes the panel, so that readSettings below runs
  // again after a change.
  useStore(controllerAssignments.store);
  const settings = controllerAssignments.readSettings();
  // Counted from zero, with null when there is none. At 0 the local player is Player 1 already and
  // needs no notice; at 2 the notice says Player 3.
  const localPlayerIndex = useStore(room.store, (it) => it.localPlayerIndex);
  const options = createControllerAssignmentOptions(connectedControllers);
  const players = createPlayerRows(session.platformId, settings, connectedControllers);
  // May exceed the number of players, so it is capped before use: row 5 with four players picks
  // index 3. Without players the index is -1 and TemporaryMapping gets undefined.
  const selectedRow = useStore(pauseMenu.store, (it) => it.panelSelectionIndex);
  return (
    <InGamePanel
      eyebrow="Controllers"
      title="Player assignments"
      description="Pick a player, choose the main controller, and move keyboard backup when needed."
      hints={[
        ["Up / Down", "Player"],
        ["A / Left / Right", "Controller"],
        ["Y", "Keyboard backup"],
        ["B", "Back"],
      ]}
    >
      <StickFeel advanced={settings.advanced} />
      <TemporaryMapping
        selectedPlayer={players[Math.min(selectedRow, players.length - 1)]}
        session={session}
      />
      {localPlayerIndex !== null && localPlayerIndex > 0 && (
        <div className={styles.notice}>
          <strong className={styles.noticeTitle}>Use your Player 1 controller</strong>
          <p className={styles.description}>
            Retrovane routes it as Player {localPlayerIndex + 1} for this multiplayer room.
          </p>
        </div>
      )}
      {players.map((player, index) => (
        <Player key={player.playerIndex} index={index} options={options} player={player} />
      ))}
    </InGamePanel>
  );
}

interface PlayerProps {
  index: number;
  options: readonly ControllerAssignmentOption[];
  player: PlayerRow;
}

function Player({ index, options, player }: PlayerProps) {
  // Taken off their object, so both must work without a this; the same holds for the setter in
  // StickFeel.
  const { assignKeyboardBackup, assignPlayerController } = useApplication().controllerAssignments;
  const { controllerId, hasKeyboard, playerIndex } = player;
  const name = `Player ${playerIndex + 1}`;
  // A controller without a matching option gives undefined and a missing keyboard false; the
  // filter removes both. What remains is joined as in "Pad, Keyboard backup", and an empty list
  // reads No controller.
  const devices = [
    options.find(({ value }) => value === controllerId)?.label,
    hasKeyboard && "Keyboard backup",
  ].filter(Boolean);
  return (
    <PanelRow
      index={index}
      label={name}
      value={devices.join(", ") || "No controller"}
      className={styles.player}
    >
      <span className={styles.playerHeader}>
        <strong>{name}</strong>
        <Button
          size="md"
          active={hasKeyboard}
          aria-pressed={hasKeyboard}
          onClick={() => assignKeyboardBackup(playerIndex, !hasKeyboard)}
        >
          Keyboard backup
        </Button>
      </span>
      {options.length === 0 ? (
        <span className={styles.description}>No connected controllers.</span>
      ) : (
        <span className={styles.controllerOptions}>
          {options.map(({ label, statusLabel, value }) => (
            <Button
              key={value}
              active={value === controllerId}
              aria-pressed={value === controllerId}
              className={styles.controllerOption}
              onClick={() => assignPlayerController(playerIndex, value)}
            >
              <strong>{label}</strong>
              <span>{value === controllerId ? "Current" : statusLabel}</span>
            </Button>
          ))}
        </span>
      )}
    </PanelRow>
  );
}

function StickFeel({ advanced }: { advanced: ControllerAdvancedInputSettings }) {
  const { setControllerAdvancedSettings: set } = useApplication().controllerAssignments;
  // Anything but an explicit false counts as linked, so settings that lack the field start with
  // one slider.
  const isLinked = advanced.leftStickSensitivityLinked !== false;
  const linked = normalizeSensitivity(advanced.leftStickSensitivity, 1);
  // Writes the common value to both axes. The main slider does so even while they are unlinked,
  // and the button does so in both directions: with 1.2 in common and axes at 0.8 and 1.5,
  // pressing it leaves both at 1.2. The separate sliders send one axis and leave the common value
  // alone.
  const both = (value: number) => ({
    leftStickHorizontalSensitivity: value,
    leftStickVerticalSensitivity: value,
  });
  return (
    <div className={styles.card}>
      <div className={styles.playerHeader}>
        <span className={styles.rowText}>
          <strong>Left stick feel</strong>
          <span>Applies immediately to analog movement in this game.</span>
        </span>
        <Button
          size="md"
          active={isLinked}
          aria-pressed={isLinked}
          onClick={() => set({ ...both(linked), leftStickSensitivityLinked: !isLinked })}
        >
          Linked axes
        </Button>
      </div>
      <div className={styles.sliders}>
        <SensitivitySlider
          label="Sensitivity"
          value={linked}
          onChange={(value) => set({ ...both(value), leftStickSensitivity: value })}
        />
        {!isLinked && (
          <>
            <SensitivitySlider
              label="Horizontal"
              value={normalizeSensitivity(advanced.leftStickHorizontalSensitivity, linked)}
              onChange={(value) => set({ leftStickHorizontalSensitivity: value })}
            />
            <SensitivitySlider
              label="Vertical"
              value={normalizeSensitivity(advanced.leftStickVerticalSensitivity, linked)}
              onChange={(value) => set({ leftStickVerticalSensitivity: value })}
            />
          </>
        )}
      </div>
    </div>
  );
}

interface SensitivitySliderProps {
  label: string;
  value: number;
  onChange(value: number): void;
}

function SensitivitySlider({ label, onChange, value }: SensitivitySliderProps) {
  // The output rounds to two decimals and drops trailing zeros: 1.5 gives "1.50", then 1.5, shown
  // as 1.5x. The visible label is hidden from screen readers because the slider carries the same
  // text.
  return (
    <div className={styles.slider}>
      <span aria-hidden="true">{label}</span>
      <Slider
        aria-label={label}
        className={styles.level}
        {...sensitivityRange}
        value={value}
        onValueChange={onChange}
      />
      <output>{Number(value.toFixed(2))}x</output>
    </div>
  );
}
