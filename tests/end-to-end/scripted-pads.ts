import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "puppeteer-core";

/** A standard pad's buttons, in its order. */
// biome-ignore format: reads as a table
const padButtons = [
  "south", "east", "west", "north", "l", "r", "l2", "r2", "select", "start", "l3", "r3",
  "up", "down", "left", "right", "home",
] as const;

export type PadButton = (typeof padButtons)[number];

/** Those of a pad that browsers leave in its own order. Its d-pad is a hat, the last two axes. */
// biome-ignore format: reads as a table
const plainPadButtons: readonly (PadButton | null)[] = [
  "east", "south", null, "north", "west", null, "l", "r", "l2", "r2", "select", "start", "home",
  "l3", "r3",
];

type PadState = Pick<Gamepad, "axes" | "connected" | "id" | "index">;

/** Pads in the hands of a test: the page sees them in place of real ones, until it is reloaded. */
export class ScriptedPads {
  readonly #page: Page;
  readonly #pads: (PadState | null)[] = [];

  constructor(page: Page) {
    this.#page = page;
  }

  /**
   * The slot is the pad's place among all, from 0. The id is what browsers call it: only one that names
   * the standard gamepad has its buttons in that order.
   */
  async plugIn(slot: number, id = "Xbox Wireless Controller (STANDARD GAMEPAD)"): Promise<void> {
    this.#pads[slot] = createPad(slot, id);
    await this.#tell("gamepadconnected");
  }

  async unplug(slot: number): Promise<void> {
    this.#pads[slot] = null;
    await this.#tell("gamepaddisconnected");
  }

  /** From now on exactly these buttons are down, and the sticks stand so: left x and y, right x and y. */
  async hold(slot: number, buttons: PadButton[], axes: number[] = []): Promise<void> {
    await this.#show([this.#change(slot, buttons, axes)]);
  }

  /** Presses the buttons together and lets go, so soon that no slow page takes them for held. */
  async press(slot: number, ...buttons: PadButton[]): Promise<void> {
    await this.#show([this.#change(slot, buttons), this.#change(slot, [])]);
  }

  /** Presses one after the other, as somebody does who reads what the pause menu shows. */
  async pressInMenu(slot: number, ...buttons: PadButton[]): Promise<void> {
    for (const button of buttons) {
      if (button === "south") await delay(250); // sooner it does nothing to what has just appeared
      await this.press(slot, button);
    }
  }

  /** Gives the state of all pads from then on. */
  #change(slot: number, held: PadButton[], axes: number[] = []): (PadState | null)[] {
    this.#pads[slot] = createPad(slot, this.#pads[slot]?.id ?? "", held, axes);
    return [...this.#pads];
  }

  async #tell(event: "gamepadconnected" | "gamepaddisconnected"): Promise<void> {
    await this.#page.evaluate(
      (pads, eventName) => {
        navigator.getGamepads = () => pads as Gamepad[];
        window.dispatchEvent(new Event(eventName));
      },
      this.#pads,
      event,
    );
  }

  /**
   * Each state lasts until everybody who reads the pads now has read it, however seldom they do. The
   * page's clock stands still meanwhile, so that none counts as held for long.
   */
  async #show(states: (PadState | null)[][]): Promise<void> {
    await this.#page.evaluate(async (steps) => {
      const { now } = Date;
      const startedAt = now();
      Date.now = () => startedAt;
      for (const pads of steps) {
        await new Promise<void>((resolve) => {
          let reads = 0;
          navigator.getGamepads = () => {
            reads += 1;
            if (reads === 4) resolve();
            return pads as Gamepad[];
          };
        });
      }
      Date.now = now;
    }, states);
  }
}

function createPad(
  index: number,
  id: string,
  held: PadButton[] = [],
  axes: number[] = [],
): PadState {
  const isStandard = id.includes("STANDARD GAMEPAD");
  const buttons = (isStandard ? padButtons : plainPadButtons).map((button) => {
    const pressed = button !== null && held.includes(button);
    return { pressed, touched: pressed, value: Number(pressed) };
  });
  const sticks = [0, 1, 2, 3].map((axis) => axes[axis] ?? 0);
  const side = (button: PadButton) => Number(held.includes(button));
  const hat = [side("right") - side("left"), side("down") - side("up")];
  const pad = {
    axes: isStandard ? sticks : [...sticks, -1, -1, ...hat],
    buttons,
    connected: true,
    id,
    index,
    mapping: isStandard ? "standard" : "",
  };
  return pad;
}
