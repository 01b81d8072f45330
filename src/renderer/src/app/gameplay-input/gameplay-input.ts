import type {
  EmulatorPointerState,
  RunnerActiveSession,
  SetInputStatePayload,
} from "@retrovane/shared/emulation";
import {
  type ControllerDeviceId,
  controllerPlayerIndexes,
  type DesktopControllerSettingsSnapshot,
  type DesktopInputMappingProfile,
  type TemporaryCoreMappingOverride,
} from "@retrovane/shared/input";
import type { ShowToast } from "../toasts/toast-queue.ts";
import type { Pad } from "./gamepads.ts";
import { HeldKeys } from "./held-keys.ts";
import { GameplayInputDispatchTracker } from "./input-dispatch.ts";
import { InputGate } from "./input-gate.ts";
import { InputLoop } from "./input-loop.ts";
import type { MenuInputState } from "./input-state-reader.ts";
import { MenuChordGuard } from "./menu-chord-guard.ts";
import { MenuGate } from "./menu-gate.ts";
import { MenuHolds } from "./menu-holds.ts";
import type { PadCapture } from "./pad-capture.ts";
import { PlayerSeats } from "./player-seats.ts";
import { MacroPlayback } from "./runtime-macros.ts";
import type { GameplayShortcutHandlers } from "./runtime-shortcuts.ts";
import { Turbo } from "./turbo.ts";

export interface GameplayInputDependencies {
  /** Whether the key was pressed in an open list or dialog. */
  isKeyTaken(event: KeyboardEvent): boolean;
  isPauseMenuVisible(): boolean;
  onPressedMenuActions(menuInput: MenuInputState): void;
  padCapture: PadCapture;
  readPads(): Pad[];
  readPointerState(): EmulatorPointerState | null;
  setEmulatorInputState(payload: SetInputStatePayload): Promise<void>;
  setVoicePushToTalkHeld(isHeld: boolean): void;
  shortcutHandlers: GameplayShortcutHandlers;
  showToast: ShowToast;
}

/** What the loop works for. */
export interface GameplayInputContext {
  /** Null while none are stored: then the mapping profile counts, where there is one. */
  controllerSettings: DesktopControllerSettingsSnapshot | null;
  inputMappingProfile: DesktopInputMappingProfile | null;
  session: RunnerActiveSession;
  temporaryCoreMappings: readonly TemporaryCoreMappingOverride[];
}

/** What lasts as long as the game, however often the loop starts anew. */
export interface SessionInput {
  chordGuard: MenuChordGuard;
  dispatchTracker: GameplayInputDispatchTracker;
  gate: InputGate;
  keys: HeldKeys;
  /** Each as the action and the device. */
  lastMenuPresses: ReadonlySet<string>;
  macroPlayback: MacroPlayback;
  menuGate: MenuGate;
  menuHolds: MenuHolds;
  seats: PlayerSeats;
  turbo: Turbo;
}

/** Hands what the players do to the running game and to its menu. */
export class GameplayInput {
  readonly #dependencies: GameplayInputDependencies;
  readonly #chordGuard = new MenuChordGuard();
  #sessionId: string | undefined;
  #sessionInput: SessionInput;
  #loopKey = "";
  #loop: InputLoop | undefined;

  constructor(dependencies: GameplayInputDependencies) {
    this.#dependencies = dependencies;
    this.#sessionInput = this.#createSessionInput();
  }

  /** To be called at every change; only one that matters starts the loop anew. */
  follow(context: GameplayInputContext | undefined): void {
    const loopKey = context ? createLoopKey(context) : "";
    if (loopKey === this.#loopKey) return;
    this.#loopKey = loopKey;
    this.#loop?.stop();
    this.#loop = undefined;
    if (context?.session.sessionId !== this.#sessionId) {
      this.#sessionId = context?.session.sessionId;
      this.#sessionInput = this.#createSessionInput();
    }
    if (context) this.#loop = new InputLoop(this.#dependencies, context, this.#sessionInput);
  }

  /** The one that is in the player's hands now. */
  getPadOfPlayer(playerIndex: number): ControllerDeviceId | undefined {
    return this.#loop?.seats[playerIndex];
  }

  getPlayerOfPad(id: ControllerDeviceId): number | undefined {
    return controllerPlayerIndexes.find((index) => this.getPadOfPlayer(index) === id);
  }

  #createSessionInput(): SessionInput {
    return {
      chordGuard: this.#chordGuard,
      dispatchTracker: new GameplayInputDispatchTracker(),
      gate: new InputGate(),
      keys: new HeldKeys(),
      lastMenuPresses: new Set(),
      macroPlayback: new MacroPlayback(),
      menuGate: new MenuGate(),
      menuHolds: new MenuHolds(),
      seats: new PlayerSeats(),
      turbo: new Turbo(this.#dependencies.showToast),
    };
  }
}

/** Texts are compared, since equal settings come as new objects with every read. */
function createLoopKey({
  controllerSettings: settings,
  inputMappingProfile,
  session: { coreId, platformId, runState, sessionId },
  temporaryCoreMappings,
}: GameplayInputContext): string {
  return JSON.stringify([
    sessionId,
    runState,
    platformId,
    coreId,
    inputMappingProfile,
    temporaryCoreMappings,
    settings?.advanced,
    settings?.controllerProfiles,
    settings?.knownControllers.map(({ id }) => id),
    settings?.shortcuts,
    settings?.macros,
    settings?.playerAssignments,
    settings?.coreMappingProfiles,
    settings?.controllerSystemMappingAssignments,
    settings?.systemMappingDefaults,
  ]);
}
