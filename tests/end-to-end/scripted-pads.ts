import type { Page } from "puppeteer-core";

/** A standard pad's buttons, in its order. */
// biome-ignore format: reads as a table
const padButtons = [
  "south", "east", "west", "north", "l", "r", "l2", "r2", "select", "start", "l3", "r3",
  "up", "down", "left", "right", "home",
] as const;

export type PadButton = (typeof padButtons)[number];

type PadState = Pick<Gamepad, "axes" | "connected" | "id" | "index">;

/** Pads in the hands of a test: the page sees them in place of real ones, until it is reloaded. */
export class ScriptedPads {
  readonly #page: Page;
  readonly #pads: (PadState | null)[] = [];

  constructor(page: Page) {
    this.#page = page;
  }

  /** The slot is the pad's place among all, from 0; the id is what browsers call it. */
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

  /** Each state lasts until everybody who reads the pads now has read it, however seldom they do. */
  async #show(states: (PadState | null)[][]): Promise<void> {
    await this.#page.evaluate(async (steps) => {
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
    }, states);
  }
}

function createPad(
  index: number,
  id: string,
  held: PadButton[] = [],
  axes: number[] = [],
): PadState {
  const buttons = padButtons.map((button) => {
    const pressed = held.includes(button);
    return { pressed, touched: pressed, value: Number(pressed) };
  });
  const sticks = [0, 1, 2, 3].map((axis) => axes[axis] ?? 0);
  const pad = { axes: sticks, buttons, connected: true, id, index, mapping: "standard" };
  return pad;
}
