import type { NativeController } from "@retrovane/shared/emulation";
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

/** Lists the pads. The runner is asked what it knows of them at most every ten seconds. */
export class BrowserControllerRepository {
  readonly #getNativeControllerMetadata: GetNativeControllerMetadata;
  #known: { controllers: Promise<NativeController[]>; pads: string; readAt: number } | undefined;
  #isNativeUnavailable = false;

  constructor(getNativeControllerMetadata: GetNativeControllerMetadata) {
    this.#getNativeControllerMetadata = getNativeControllerMetadata;
  }

  async loadControllerState(): Promise<ControllerRuntimeStateSnapshot> {
    const gamepads = listDistinctBrowserGamepads(readBrowserGamepads());
    const controllers = gamepads.map(mapGamepadToControllerDeviceDescriptor);
    return {
      connectedControllers: enrichControllersWithNativeMetadata(
        controllers,
        await this.#readNativeControllers(controllers),
      ),
      primaryControllerPresetId: defaultControllerPresetId,
    };
  }

  #readNativeControllers(
    controllers: readonly ControllerDeviceDescriptor[],
  ): Promise<NativeController[]> | NativeController[] {
    if (this.#isNativeUnavailable || !controllers.some(({ isConnected }) => isConnected)) return [];
    const pads = controllers
      .map(({ id, isConnected }) => `${Number(isConnected)}:${id}`)
      .join("\n");
    const isKnown =
      this.#known?.pads === pads && Date.now() - this.#known.readAt < nativeMetadataLifetimeMs;
    if (!this.#known || !isKnown) {
      this.#known = { controllers: this.#askRunner(), pads, readAt: Date.now() };
    }
    return this.#known.controllers;
  }

  async #askRunner(): Promise<NativeController[]> {
    try {
      const { controllers, providerAvailable } = await this.#getNativeControllerMetadata();
      this.#isNativeUnavailable = !providerAvailable;
      return providerAvailable ? controllers : [];
    } catch {
      return []; // asked again when the pads change or ten seconds are over
    }
  }
}
