import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "puppeteer-core";

/** A standard pad's buttons, in its order. */
// biome-ignore format: reads as a table
const padButtons = [
  "south", "east", "west", "north", "l", "r", "l2", "r2", "select", "start", "l3", "r3",
  "up", "down", "left", "right", "home",
] as const;

export type PadButton = (typeof padButtons)[number];

/** Pads in the hands of a test: the page sees them in place of real ones, until it is reloaded. */
export class ScriptedPads {
  readonly #page: Page;
  readonly #pads: (Pick<Gamepad, "axes" | "connected" | "id" | "index"> | null)[] = [];

  constructor(page: Page) {
    this.#page = page;
  }

  /** The slot is the pad's place among all, from 0; the id is what browsers call it. */
  async plugIn(slot: number, id = "Xbox Wireless Controller (STANDARD GAMEPAD)"): Promise<void> {
    this.#set(slot, [], [], id);
    await this.#show("gamepadconnected");
  }

  async unplug(slot: number): Promise<void> {
    this.#pads[slot] = null;
    await this.#show("gamepaddisconnected");
  }

  /** From now on exactly these buttons are down, and the sticks stand so: left x and y, right x and y. */
  async hold(slot: number, buttons: PadButton[], axes: number[] = []): Promise<void> {
    this.#set(slot, buttons, axes, this.#pads[slot]?.id ?? "");
    await this.#show();
    await this.#page.evaluate(waitForReads);
  }

  /** Presses the buttons together, for as long as a thumb does, and lets go. */
  async press(slot: number, ...buttons: PadButton[]): Promise<void> {
    await this.hold(slot, buttons);
    await delay(100);
    await this.hold(slot, []);
  }

  #set(index: number, held: PadButton[], axes: number[], id: string): void {
    const buttons = padButtons.map((button) => {
      const pressed = held.includes(button);
      return { pressed, touched: pressed, value: Number(pressed) };
    });
    const sticks = [0, 1, 2, 3].map((axis) => axes[axis] ?? 0);
    const pad = { axes: sticks, buttons, connected: true, id, index, mapping: "standard" };
    this.#pads[index] = pad;
  }

  async #show(event?: "gamepadconnected" | "gamepaddisconnected"): Promise<void> {
    await this.#page.evaluate(
      (pads, eventName) => {
        navigator.getGamepads = () => pads as Gamepad[];
        if (eventName) window.dispatchEvent(new Event(eventName));
      },
      this.#pads,
      event,
    );
  }
}

/** Until whoever reads the pads now, which a slow page does seldom, knows how they are held. */
async function waitForReads(): Promise<void> {
  const { getGamepads } = navigator;
  await new Promise<void>((resolve) => {
    let reads = 0;
    navigator.getGamepads = () => {
      reads += 1;
      if (reads === 6) resolve();
      return getGamepads();
    };
  });
  navigator.getGamepads = getGamepads;
}
