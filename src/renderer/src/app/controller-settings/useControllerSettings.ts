/*
 * React hooks that read the controller settings and the connected pads from the application's
 * stores and render again when these change. useConnectedInputs builds on useControllerSettings,
 * so it too throws while the settings are null.
 */
import type { DesktopControllerSettingsSnapshot } from "@retrovane/shared/input";
import { useMemo } from "react";
import { useStore } from "zustand";
import { useApplication } from "../root/ApplicationContext.ts";
import { type ConnectedInput, listConnectedInputs } from "./connected-inputs.ts";

/** For what is shown only once the settings were read. */
export function useControllerSettings(): DesktopControllerSettingsSnapshot {
  const settings = useStore(useApplication().controllerSettings.store, (state) => state.settings);
  if (!settings) throw new Error("The controller settings weren't read yet.");
  return settings;
}

export function useConnectedInputs(): ConnectedInput[] {
  const settings = useControllerSettings();
  const controllers = useStore(
    useApplication().controllers.store,
    ({ connectedControllers }) => connectedControllers,
  );
  // Keeps the same array between renders until the settings or the pads change.
  return useMemo(() => listConnectedInputs(settings, controllers), [settings, controllers]);
}
