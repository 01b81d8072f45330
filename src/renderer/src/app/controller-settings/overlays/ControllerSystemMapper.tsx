/*
 * Maps a console's controls for one controller, using the capture dialog to ask for them in turn.
 * An input is first resolved to a pad control through the settings, and that control is then bound
 * to the console's. The first accepted input settles which controller is meant, and from then on
 * the dialog listens to that one. The mapping is stored after each accepted input and also kept in
 * state as the base for the next.
 */
import {
  type ControllerDeviceId,
  type CoreInputMappingProfile,
  resolveCoreInputMappingProfileForPlatform,
  type SystemControlId,
} from "@retrovane/shared/input";
import type { PlatformId } from "@retrovane/shared/platform";
import { useState } from "react";
import { useApplication } from "../../root/ApplicationContext.ts";
import type { CapturedInput } from "../capture/new-inputs.ts";
import {
  bindSystemControl,
  createControllerMapping,
  createSystemMappingTargets,
  findControllerMapping,
  resolveControllerControlId,
  saveControllerMapping,
} from "../console-mappings.ts";
import { useOverlay } from "../overlay.ts";
import { useConnectedInputs, useControllerSettings } from "../useControllerSettings.ts";
import { ControllerMappingCaptureOverlay } from "./ControllerMappingCaptureOverlay.tsx";

interface ControllerSystemMapperProps {
  /** Of the mapping that is changed; without one, the controller that is used first is meant. */
  controllerId?: ControllerDeviceId | undefined;
  mapping?: CoreInputMappingProfile;
  systemId: PlatformId;
  systemLabel: string;
}

/** Maps the controls of a pad to those of a console, for the controller that is pressed. */
export function ControllerSystemMapper({
  systemId,
  systemLabel,
  ...initial
}: ControllerSystemMapperProps) {
  const { controllerSettings } = useApplication();
  const overlay = useOverlay();
  const settings = useControllerSettings();
  const inputs = useConnectedInputs();
  const [controllerId, setControllerId] = useState(initial.controllerId);
  const [mapping, setMapping] = useState(initial.mapping);
  // Before anything is captured, the targets show the bindings the platform resolves to in the
  // settings.
  const { bindings } = mapping ?? resolveCoreInputMappingProfileForPlatform(settings, systemId);

  const capture = (systemControlId: SystemControlId, input: CapturedInput): boolean => {
    const controlId = resolveControllerControlId(settings, input.controllerId, input.source);
    // Refused before any state changes, so an unmapped button does not decide which controller is
    // meant.
    if (!controlId) return false;
    // A controller that is already set wins over the one that sent the input.
    const owner = controllerId ?? input.controllerId;
    const label = inputs.find(({ id }) => id === owner)?.label ?? mapping?.title ?? systemLabel;
    // The owner's own custom mapping is the first choice as a base. A built-in one is passed over
    // in favour of the mapping held here, and failing that a new one is created.
    const own = findControllerMapping(settings, owner, systemId);
    const base =
      (own?.builtIn ? undefined : own) ??
      mapping ??
      createControllerMapping(settings, { id: owner, label }, systemId);
    const bound = bindSystemControl({ ...base, title: label }, systemControlId, controlId);
    // Saved under the owner, then remembered in state: the next capture and the targets build on
    // this result.
    controllerSettings.change((stored) => saveControllerMapping(stored, owner, bound));
    setControllerId(owner);
    setMapping(bound);
    return true;
  };

  return (
    <ControllerMappingCaptureOverlay
      title={mapping?.title ?? `${systemLabel} Custom`}
      targets={createSystemMappingTargets({ bindings, systemId })}
      controllerId={controllerId}
      onCaptureInput={capture}
      onClose={overlay.close}
    />
  );
}
