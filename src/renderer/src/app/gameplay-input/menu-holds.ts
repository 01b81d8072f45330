import type { EmulatorButtonId } from "@retrovane/shared/input";
import type { Pad } from "./gamepads.ts";
import type { HeldInput, InputStateReader, MenuInputOrigin } from "./input-state-reader.ts";
import { NewPresses } from "./new-presses.ts";

type Buttons = ReadonlySet<EmulatorButtonId>;

interface MenuChanges {
  pressedBy: MenuInputOrigin[];
  /** Only those who pressed nothing else meanwhile, and whom nobody else forestalled. */
  releasedBy: MenuInputOrigin[];
  /** What Player 1 pressed for a shortcut. */
  shortcuts: Buttons[];
}

/** Follows Menu on each device, and what is pressed after it on the same one. */
export class MenuHolds {
  /** Those who hold Menu, or let go of it at this tick. */
  playerIndexes: ReadonlySet<number> = new Set();
  readonly #holds = new Map<string, MenuHold>();

  /** Of all shortcuts that Player 1 holds now. */
  get shortcutButtons(): Buttons {
    return new Set([...this.#holds.values()].flatMap((hold) => [...hold.shortcutButtons]));
  }

  /** To be called at each tick with those who hold Menu. */
  advance(
    origins: readonly MenuInputOrigin[],
    held: HeldInput,
    reader: InputStateReader,
    isMenuVisible: boolean,
  ): MenuChanges {
    const pressedBy = origins.filter(({ controllerId }) => !this.#holds.has(controllerId));
    for (const origin of pressedBy) {
      this.#holds.set(origin.controllerId, new MenuHold(origin, held, isMenuVisible));
    }
    this.playerIndexes = new Set([...this.#holds.values()].map(({ origin }) => origin.playerIndex));
    const ended = [...this.#holds.values()].filter(
      ({ origin }) => !origins.some(({ controllerId }) => controllerId === origin.controllerId),
    );
    for (const { origin } of ended) this.#holds.delete(origin.controllerId);
    const isConnected = (controllerId: string) =>
      controllerId === "keyboard" || held.pads.some((pad) => pad?.deviceId === controllerId);
    const releasedBy = ended
      .filter(({ isUsed, wasMenuVisible }) => !isUsed && wasMenuVisible === isMenuVisible)
      .map(({ origin }) => origin)
      // Many pads are switched off by holding Menu: that may pause the game, but not let it go on.
      .filter(({ controllerId }) => !isMenuVisible || isConnected(controllerId));

    const shortcuts = [...this.#holds.values()].map((hold) => hold.advance(held, reader));
    return { pressedBy, releasedBy, shortcuts: shortcuts.filter(({ size }) => size > 0) };
  }

  /** The device's Menu did something else: its release means nothing. */
  use(controllerId: string): void {
    const hold = this.#holds.get(controllerId);
    if (hold) hold.isUsed = true;
  }
}

class MenuHold {
  readonly origin: MenuInputOrigin;
  readonly wasMenuVisible: boolean;
  isUsed = false;
  shortcutButtons: Buttons = new Set();
  #lastShortcut = "";
  readonly #padPresses: NewPresses | undefined;
  #earlierKeys: readonly string[];

  constructor(origin: MenuInputOrigin, { keys, pads }: HeldInput, isMenuVisible: boolean) {
    const pad = pads.find((it) => it?.deviceId === origin.controllerId);
    this.origin = origin;
    this.wasMenuVisible = isMenuVisible;
    this.#padPresses = pad && new NewPresses(pad);
    this.#earlierKeys = [...keys];
  }

  /** Gives what is pressed for a shortcut at this tick, but not twice the same in a row. */
  advance(held: HeldInput, reader: InputStateReader): Buttons {
    const { playerIndex } = this.origin;
    const pressed = this.#pickNewPresses(held);
    const buttons = reader.readShortcutButtons(pressed, playerIndex);
    const { actions } = reader.readMenu(pressed);
    this.isUsed ||= buttons.size > 0 || actions.some((action) => action.pressed);
    if (playerIndex !== 0) return new Set();

    const added = [...buttons].filter((buttonId) => !this.shortcutButtons.has(buttonId));
    this.shortcutButtons = buttons;
    const shortcut = added.join();
    if (shortcut === "" || shortcut === this.#lastShortcut) return new Set();
    this.#lastShortcut = shortcut;
    return new Set(added);
  }

  #pickNewPresses({ keys, pads }: HeldInput): HeldInput {
    const padPresses = this.#padPresses;
    if (padPresses) {
      const isOwn = ({ deviceId }: Pad) => deviceId === this.origin.controllerId;
      return {
        keys: new Set(),
        pads: pads.map((pad) => (pad && isOwn(pad) ? padPresses.pick(pad) : undefined)),
      };
    }
    this.#earlierKeys = this.#earlierKeys.filter((code) => keys.has(code));
    const newKeys = [...keys].filter((code) => !this.#earlierKeys.includes(code));
    return { keys: new Set(newKeys), pads: [] };
  }
}
