/*
 * Summarises the known inputs and shows a card for each of them, including those that are offline.
 * The two counts are taken from connected inputs, while the card list is unfiltered, so it can be
 * longer than the connected count.
 */
import { StatItem } from "../../../ui-kit/index.ts";
import styles from "../controller-settings.module.css";
import { useConnectedInputs } from "../useControllerSettings.ts";
import { ControllerConnectedInputCard } from "./ControllerConnectedInputCard.tsx";
import { PanelTitle } from "./ControllerHelpPopover.tsx";

export function ControllerOverviewPanel() {
  const inputs = useConnectedInputs();
  const connected = inputs.filter(({ isConnected }) => isConnected);
  // Narrows the connected list, so an offline controller that still has a player is not counted.
  // The test is against null because player index 0 is valid.
  const assigned = connected.filter(({ playerIndex }) => playerIndex !== null);
  return (
    <>
      <section className={styles.summary}>
        <div className={styles.lines}>
          <h3>Connected inputs</h3>
          <p>Assign each keyboard or controller to a player before launching a game.</p>
        </div>
        <StatItem label="Connected" value={connected.length} />
        <StatItem label="Assigned" value={assigned.length} />
        <StatItem label="Keyboard" value="On" />
      </section>
      <PanelTitle title="Available Inputs" />
      <div className={styles.cards}>
        {inputs.map((input) => (
          <ControllerConnectedInputCard key={input.id} input={input} />
        ))}
      </div>
      <p className={styles.note}>
        <strong>Keyboard can be a backup</strong> Set a controller as main input and the keyboard as
        fallback when needed.
      </p>
    </>
  );
}
