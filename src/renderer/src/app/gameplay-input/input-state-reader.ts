/*
 * Combines the held keys and pads of one moment with a mapping profile and the controller
 * settings, and gives the emulator's sticks and buttons, the buttons held for shortcuts, and the
 * menu actions with those who pressed them. A pad belongs to the player whose index is its place
 * in `pads`. The reader keeps no state between reads, so they can come in any order. Nearly all of
 * them end in `#isHeld`, which leaves out a pad's ignored buttons; only the chord that toggles the
 * menu goes around it.
 */
import type { EmulatorAnalogInputState, EmulatorInputState } from "@retrovane/shared/emulation";
import {
  controllerPlayerIndexes,
  type DesktopControllerSettingsSnapshot,
  type DesktopInputMappingProfile,
  defaultAxisDeadzone,
  defaultPressThreshold,
  type EmulatorAnalogTarget,
  type EmulatorButtonId,
  type GameplayInputBinding,
  type InputBindingSource,
  type MenuActionId,
  type MenuInputBinding,
  menuActionIds,
  normalizeSensitivity,
  sourceKey,
} from "@retrovane/shared/input";
import { clamp } from "../../ui-kit/index.ts";
import { readShapedGamepadAxisAnalogContribution } from "./analog-shaping.ts";
import { createCenteredSticks, createEmulatorInputState } from "./emulator-input-state.ts";
import type { Pad } from "./gamepads.ts";

/** Who pressed a menu action: a pad, or "keyboard". */
export interface MenuInputOrigin {
  controllerId: string;
  playerIndex: number;
}

/**
 * `pressed` is true exactly when `origins` has an entry, and a device appears once per player
 * however many of its bindings are held.
 */
export interface MenuActionState {
  actionId: MenuActionId;
  origins: MenuInputOrigin[];
  pressed: boolean;
}

export interface MenuInputState {
  actions: MenuActionState[];
  capturedAt: string;
}

type HeldKeys = ReadonlySet<string>;

/** What the players hold at one moment: keys, and each one's pad. */
export interface HeldInput {
  keys: HeldKeys;
  /**
   * The index is the player; a gap is a player without a pad.
   */
  pads: readonly (Pad | undefined)[];
}

/** Turns pads and held keys into what the game and the menu take. */
export class InputStateReader {
  readonly #profile: DesktopInputMappingProfile;
  /** The keyboard's first: where two push a stick equally far, it counts. */
  readonly #gameplayBindings: readonly GameplayInputBinding[];
  readonly #settings: DesktopControllerSettingsSnapshot | null;
  readonly #deadzone: number;
  /** From here on a stick is pressed. */
  readonly pressThreshold: number;
  readonly #keyboardPlayerIndexes: readonly number[];

  constructor(
    profile: DesktopInputMappingProfile,
    settings: DesktopControllerSettingsSnapshot | null,
  ) {
    this.#profile = profile;
    // Sorts a copy, so the profile keeps its order. The sort is stable: within the keyboard's
    // bindings and within the others, the profile's order stays.
    this.#gameplayBindings = profile.gameplayBindings.toSorted(
      (a, b) => Number(isOfKeyboard(b)) - Number(isOfKeyboard(a)),
    );
    this.#settings = settings;
    this.#deadzone = settings?.advanced.deadzone ?? defaultAxisDeadzone;
    const threshold = settings?.advanced.axisThreshold ?? defaultPressThreshold;
    // A press never starts inside the deadzone: with a deadzone of 0.3 and a threshold of 0.2, a
    // direction counts from 0.3 on.
    this.pressThreshold = Math.max(this.#deadzone, threshold);
    this.#keyboardPlayerIndexes = resolveKeyboardPlayerIndexes(settings);
  }

  get maxControllers(): number {
    return this.#profile.maxControllers;
  }

  isKeyboardCodeMapped(code: string): boolean {
    const { gameplayBindings, menuBindings } = this.#profile;
    return [...gameplayBindings, ...menuBindings].some(
      ({ source }) => source.kind === "keyboardCode" && source.code === code,
    );
  }

  /** The button groups that open the menu when they are held together on the player's pad. */
  listMenuChords(padPlayer: number): number[][] {
    // A binding without a player takes `padPlayer` as its default and so fits whoever is asked
    // about.
    return this.#profile.menuBindings.flatMap(({ actionId, playerIndex = padPlayer, source }) =>
      actionId === "toggleMenu" && source.kind === "gamepadButtonChord" && playerIndex === padPlayer
        ? [source.buttonIndexes]
        : [],
    );
  }

  readGameplay({ keys, pads }: HeldInput): EmulatorInputState {
    const players = controllerPlayerIndexes.map(() => ({
      analog: createCenteredSticks(),
      pressed: new Set<EmulatorButtonId>(),
    }));
    // Two passes per player, and the order matters: the first moves the sticks and notes which
    // sources did so, the second skips those sources when it presses buttons. A noted source is
    // skipped in all of this player's bindings, also in those without an analog target.
    players.forEach((player, playerIndex) => {
      const pad = pads[playerIndex];
      const hasKeyboard = this.#keyboardPlayerIndexes.includes(playerIndex);
      const consumed = new Set<string>();
      // A source that moves a stick doesn't press its button as well, unless the binding says so.
      for (const { analogTarget, playerIndex: boundPlayer, source } of this.#gameplayBindings) {
        if (!analogTarget) continue;
        const isFromKeyboard = source.kind === "keyboardCode";
        // A keyboard binding's own player is not looked at: its keys go to each player who has the
        // keyboard, so two such players both get them.
        if (isFromKeyboard ? !hasKeyboard : boundPlayer !== playerIndex) continue;
        const contribution = this.#readAnalog(source, analogTarget, pad, keys);
        // Nothing came from this source, so it isn't noted as consumed and may still press its
        // button below.
        if (contribution === undefined) continue;
        this.#moveStick(player.analog, analogTarget, contribution);
        if (!analogTarget.preserveButton) consumed.add(sourceKey(source));
      }
      for (const { buttonId, playerIndex: boundPlayer, source } of this.#gameplayBindings) {
        const isFromKeyboard = source.kind === "keyboardCode";
        if (isFromKeyboard ? !hasKeyboard : boundPlayer !== playerIndex) continue;
        if (!this.#isHeld(source, pad, keys) || consumed.has(sourceKey(source))) continue;
        player.pressed.add(buttonId);
      }
    });
    return createEmulatorInputState(players);
  }

  /** What a player holds, as shortcuts name it. */
  readShortcutButtons({ keys, pads }: HeldInput, player: number): Set<EmulatorButtonId> {
    const { gameplayBindings, shortcutBindings = gameplayBindings } = this.#profile;
    const hasKeyboard = this.#keyboardPlayerIndexes.includes(player);
    // Here a keyboard binding has to name the player as well, unlike in `readGameplay`.
    const held = shortcutBindings.filter(
      ({ playerIndex, source }) =>
        playerIndex === player &&
        (hasKeyboard || source.kind !== "keyboardCode") &&
        this.#isHeld(source, pads[player], keys),
    );
    // Menu itself is left out because `MenuHold` takes any button found here as a sign that Menu
    // served a shortcut, and then its release no longer counts.
    return new Set(held.map(({ buttonId }) => buttonId).filter((id) => id !== "menu"));
  }

  readMenu(held: HeldInput): MenuInputState {
    const actions = menuActionIds.map((actionId): MenuActionState => {
      const origins = this.#profile.menuBindings
        .filter((binding) => binding.actionId === actionId)
        .flatMap((binding) => this.#readMenuOrigins(binding, held));
      // Two bindings of one action can be held on the same pad, such as a button and a stick
      // direction for "up". Only the first origin of each device and player stays.
      const distinct = origins.filter(
        (origin, index) =>
          index ===
          origins.findIndex(
            ({ controllerId, playerIndex }) =>
              controllerId === origin.controllerId && playerIndex === origin.playerIndex,
          ),
      );
      return { actionId, origins: distinct, pressed: distinct.length > 0 };
    });
    return { actions, capturedAt: new Date().toISOString() };
  }

  #readMenuOrigins(binding: MenuInputBinding, { keys, pads }: HeldInput): MenuInputOrigin[] {
    const { actionId, controllerId = "keyboard", playerIndex, source } = binding;
    if (source.kind === "keyboardCode") {
      // The list of keyboard players is never empty, so without a player in the binding its first
      // entry decides.
      const keyboardPlayer = playerIndex ?? this.#keyboardPlayerIndexes[0] ?? 0;
      return keys.has(source.code) ? [{ controllerId, playerIndex: keyboardPlayer }] : [];
    }
    // A binding of one player serves the pad that this player holds now.
    return pads.flatMap((pad, padPlayer) => {
      if (!pad || (playerIndex !== undefined && playerIndex !== padPlayer)) return [];
      // The menu chord is read from the raw buttons, since `MenuChordGuard` ignores them as soon
      // as they are held together. Through `#isHeld` the chord would never count.
      const isMenuChord = actionId === "toggleMenu" && source.kind === "gamepadButtonChord";
      const isHeld = isMenuChord
        ? isChordHeld(source.buttonIndexes, pad)
        : this.#isHeld(source, pad, keys);
      return isHeld ? [{ controllerId: pad.deviceId, playerIndex: padPlayer }] : [];
    });
  }

  #readAnalog(
    source: InputBindingSource,
    target: EmulatorAnalogTarget,
    pad: Pad | undefined,
    heldKeys: HeldKeys,
  ): number | undefined {
    if (source.kind === "gamepadAxis") {
      return (
        pad && readShapedGamepadAxisAnalogContribution(source, target, pad.axes, this.#deadzone)
      );
    }
    // A key or button pushes the stick by a fixed amount: direction -1 with a magnitude of 0.5
    // gives -0.5, and without a magnitude the full -1.
    return this.#isHeld(source, pad, heldKeys)
      ? target.direction * (target.digitalMagnitude ?? 1)
      : undefined;
  }

  /** Of several bindings on one axis the strongest counts. */
  #moveStick(
    analog: EmulatorAnalogInputState,
    target: EmulatorAnalogTarget,
    contribution: number,
  ): void {
    const stick = analog[target.stickId];
    const value = clamp(contribution * this.#readSensitivity(target), -1, 1);
    // Strictly greater, so at a tie the earlier binding stays, which is why the keyboard's come
    // first. After a key's -1, a stick's 0.6 changes nothing. The comparison comes after
    // sensitivity and clamping: 0.8 at a sensitivity of 1.5 counts as 1, not 1.2.
    if (Math.abs(value) > Math.abs(stick[target.axis])) stick[target.axis] = value;
  }

  #readSensitivity({ axis, stickId }: EmulatorAnalogTarget): number {
    const advanced = this.#settings?.advanced;
    if (!advanced || stickId === "right") return 1;
    const linked = normalizeSensitivity(advanced.leftStickSensitivity, 1);
    // Only an explicit false separates the two axes; a missing flag leaves both on the shared
    // value.
    if (advanced.leftStickSensitivityLinked !== false) return linked;
    const own =
      axis === "x"
        ? advanced.leftStickHorizontalSensitivity
        : advanced.leftStickVerticalSensitivity;
    return normalizeSensitivity(own, linked);
  }

  #isHeld(source: InputBindingSource, pad: Pad | undefined, heldKeys: HeldKeys): boolean {
    if (source.kind === "keyboardCode") return heldKeys.has(source.code);
    if (!pad) return false;
    const isPressed = (index: number) =>
      pad.buttons[index] === true && !pad.ignoredButtons.has(index);
    if (source.kind === "gamepadButton") return isPressed(source.buttonIndex);
    if (source.kind === "gamepadButtonChord") {
      // `every` is true for an empty list, so without the length check a chord of no buttons would
      // always be held.
      return source.buttonIndexes.length > 0 && source.buttonIndexes.every(isPressed);
    }
    // The direction turns the wanted side positive: an axis at -0.7 gives 0.7 for direction -1 and
    // -0.7 for direction 1, so only the first can reach the threshold. An axis the pad lacks
    // counts as centred.
    return (pad.axes[source.axisIndex] ?? 0) * source.direction >= this.pressThreshold;
  }
}

/** Also while its buttons count as nothing else. */
export function isChordHeld(buttonIndexes: readonly number[], { buttons }: Pad): boolean {
  return buttonIndexes.length > 0 && buttonIndexes.every((index) => buttons[index]);
}

function isOfKeyboard({ source }: GameplayInputBinding): boolean {
  return source.kind === "keyboardCode";
}

/**
 * The keyboard counts as a player's device whether it is the primary or the backup one. If nobody
 * has it, or there are no settings, it goes to player 0.
 */
function resolveKeyboardPlayerIndexes(settings: DesktopControllerSettingsSnapshot | null) {
  const assigned = (settings?.playerAssignments ?? [])
    .filter(({ backupControllerId, primaryControllerId }) =>
      [backupControllerId, primaryControllerId].includes("keyboard"),
    )
    .map(({ playerIndex }) => playerIndex);
  return assigned.length > 0 ? assigned : [0];
}
