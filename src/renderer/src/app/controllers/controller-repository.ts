/*
 * Combines what the browser reports about gamepads with what the native runner knows of them, and
 * adds the player that each pad belongs to. A load reads the browser's pads afresh, but the
 * runner's answer is kept as a promise and reused while the pads stay the same and the answer is
 * recent. Once the runner says that it has no provider, later loads do without it.
 */
import type { NativeController } from "@retrovane/shared/emulation";
import type { ControllerDeviceId } from "@retrovane/shared/input";
import type { RetrovaneDesktopApi } from "@retrovane/shared/ipc";
import { listDistinctBrowserGamepads, readBrowserGamepads } from "../gameplay-input/gamepads.ts";
import {
  type ControllerDeviceDescriptor,
  enrichControllersWithNativeMetadata,
  mapGamepadToControllerDeviceDescriptor,
} from "./controller-descriptor.ts";

const nativeMetadataLifetimeMs = 10_000;
const defaultControllerPresetId = "retrovane-default-handheld";

export interface ControllerRuntimeStateSnapshot {
  connectedControllers: ControllerDeviceDescriptor[];
  primaryControllerPresetId: string;
}

type GetNativeControllerMetadata = RetrovaneDesktopApi["getNativeControllerMetadata"];
type GetPlayerOfPad = (id: ControllerDeviceId) => number | undefined;

/** Lists the pads. The runner is asked what it knows of them at most every ten seconds. */
export class BrowserControllerRepository {
  readonly #getNativeControllerMetadata: GetNativeControllerMetadata;
  readonly #getPlayerOfPad: GetPlayerOfPad;
  #known: { controllers: Promise<NativeController[]>; pads: string; readAt: number } | undefined;
  #isNativeUnavailable = false;

  constructor(
    getNativeControllerMetadata: GetNativeControllerMetadata,
    getPlayerOfPad: GetPlayerOfPad,
  ) {
    this.#getNativeControllerMetadata = getNativeControllerMetadata;
    this.#getPlayerOfPad = getPlayerOfPad;
  }

  async loadControllerState(): Promise<ControllerRuntimeStateSnapshot> {
    const gamepads = listDistinctBrowserGamepads(readBrowserGamepads());
    const controllers = gamepads.map(mapGamepadToControllerDeviceDescriptor);
    const connectedControllers = enrichControllersWithNativeMetadata(
      controllers,
      await this.#readNativeControllers(controllers),
    );
    return {
      connectedControllers: connectedControllers.map((controller) => ({
        ...controller,
        playerIndex: this.#getPlayerOfPad(controller.id),
      })),
      primaryControllerPresetId: defaultControllerPresetId,
    };
  }

  #readNativeControllers(
    controllers: readonly ControllerDeviceDescriptor[],
  ): Promise<NativeController[]> | NativeController[] {
    // Leaves the kept answer alone, so it can still serve if the same pads are back in time.
    if (this.#isNativeUnavailable || !controllers.some(({ isConnected }) => isConnected)) return [];
    // Connection, id and order all count: a connected "0:Pad" gives "1:0:Pad", and "0:0:Pad" once
    // it is disconnected, which makes the runner be asked again.
    const pads = controllers
      .map(({ id, isConnected }) => `${Number(isConnected)}:${id}`)
      .join("\n");
    const isKnown =
      this.#known?.pads === pads && Date.now() - this.#known.readAt < nativeMetadataLifetimeMs;
    if (!this.#known || !isKnown) {
      // Kept before it settles, so that loads which overlap share one request. The lifetime runs
      // from the question, not from the answer.
      this.#known = { controllers: this.#askRunner(), pads, readAt: Date.now() };
    }
    return this.#known.controllers;
  }

  async #askRunner(): Promise<NativeController[]> {
    try {
      const { controllers, providerAvailable } = await this.#getNativeControllerMetadata();
      // Only an answer sets this. A call that fails leaves it as it was, so the runner gets
      // another chance.
      this.#isNativeUnavailable = !providerAvailable;
      return providerAvailable ? controllers : [];
    } catch {
      return []; // asked again when the pads change or ten seconds are over
    }
  }
}
