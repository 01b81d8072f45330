import type {
  EmulatorButtonState,
  EmulatorInputState,
  EmulatorPlayerInputState,
} from "@retrovane/shared/emulation";

/** The state with every player's buttons changed; the first player's stand in it twice. */
export function withButtons(
  state: EmulatorInputState,
  change: (button: EmulatorButtonState, playerIndex: number) => boolean,
): EmulatorInputState {
  const players = state.players.map(
    (player): EmulatorPlayerInputState => ({
      ...player,
      buttons: player.buttons.map((button) => ({
        ...button,
        pressed: change(button, player.playerIndex),
      })),
    }),
  );
  return { ...state, buttons: players[0]?.buttons ?? state.buttons, players };
}
