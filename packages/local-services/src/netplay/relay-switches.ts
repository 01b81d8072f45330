import { StateDamage } from "./state-damage.ts";

/** What tests change. */
export class RelaySwitches {
  /** How long a message to a player waits, and with it all that follows on the same socket. */
  holdBack: (messageType: string, playerIndex: number) => number = () => 0;
  /** After so long without a message a room's line counts as broken. */
  longestSilenceMs = 15_000;
  /** A player who was cut off has so long to return. */
  placeKeptMs = 2 * 60_000;
  /** A lobby in which so long nobody does anything is closed. */
  lobbyUnusedMs = 30 * 60_000;
  readonly stateDamage = new StateDamage();
}
