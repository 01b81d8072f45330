import type { EmulatorButtonId } from "../input/index.ts";

export interface EmulatorButtonState {
  buttonId: EmulatorButtonId;
  pressed: boolean;
}

/** Both axes from -1 to 1; right and down are positive. */
export interface EmulatorStickState {
  x: number;
  y: number;
}

export interface EmulatorAnalogInputState {
  left: EmulatorStickState;
  right: EmulatorStickState;
}

/** Touch position over the picture, each axis from -32768 to 32767. */
export interface EmulatorPointerState {
  pressed: boolean;
  x: number;
  y: number;
}

export interface EmulatorPlayerInputState {
  analog: EmulatorAnalogInputState;
  buttons: EmulatorButtonState[];
  playerIndex: number;
}

/** One sample of all four players; `analog` and `buttons` repeat those of player 0. */
export interface EmulatorInputState {
  analog: EmulatorAnalogInputState;
  buttons: EmulatorButtonState[];
  capturedAt: string;
  players: EmulatorPlayerInputState[];
  pointer: EmulatorPointerState | null;
}

export interface SetInputStatePayload {
  inputSampledAtEpochMs?: number;
  inputState: EmulatorInputState;
  rendererDispatchedAtEpochMs?: number;
  rendererTickDeltaMs?: number;
  sessionId: string | null;
}
