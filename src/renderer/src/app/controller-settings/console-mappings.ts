import {
  type ControllerControlId,
  type ControllerDeviceId,
  type CoreInputMappingProfile,
  type DesktopControllerSettingsSnapshot,
  defaultSystemInputDescriptors,
  findUniqueControllerDeviceIdMatch,
  gamepadAxes,
  gamepadButtons,
  hatButtons,
  type InputBindingSource,
  keyboardBindings,
  listControllerPlaces,
  resolveControllerProfile,
  resolveCoreInputMappingProfileForPlatform,
  resolveStableControllerDeviceId,
  type SystemControlId,
  type SystemInputControl,
  sourceKey,
} from "@retrovane/shared/input";
import type { PlatformId } from "@retrovane/shared/platform";
import { replaceOrAdd } from "./button-profiles.ts";
import { createControllerControlLabel } from "./input-labels.ts";
import type { MappingTarget } from "./mapping-targets.ts";

type Settings = DesktopControllerSettingsSnapshot;

/** The console's controls, each with what drives it in the mapping. A Wii mapping is for one of its controllers. */
export function createSystemMappingTargets({
  bindings,
  systemId,
}: Pick<CoreInputMappingProfile, "bindings" | "systemId">): MappingTarget<SystemControlId>[] {
  const controls = defaultSystemInputDescriptors.find((it) => it.systemId === systemId)?.controls;
  const boundControls = new Map(
    bindings.map(({ controllerControlId, systemControlId }) => [
      systemControlId,
      controllerControlId,
    ]),
  );
  return (controls ?? [])
    .filter(({ id }) => systemId !== "wii" || boundControls.has(id))
    .map((control) => {
      const controlId = boundControls.get(control.id);
      return {
        id: control.id,
        inputLabel: controlId ? createControllerControlLabel(controlId) : "Unmapped",
        isRequired: control.required,
        label: createSystemControlMappingLabel(control),
        prompt: control.prompt,
      };
    });
}

/** The symbol stands before the label, unless the label begins with it. */
export function createSystemControlMappingLabel({
  label,
  symbol,
}: Pick<SystemInputControl, "label" | "symbol">): string {
  const sign = symbol?.trim() ?? "";
  const text = label.toLowerCase();
  const letters = /^[a-z\d]*/i.exec(sign)?.[0] ?? "";
  const isFirstWord = (word: string) =>
    text === word.toLowerCase() || text.startsWith(`${word.toLowerCase()} `);
  const isRepeated =
    isFirstWord(sign) ||
    (letters !== "" && (isFirstWord(letters) || text.startsWith(`${letters.toLowerCase()}-`)));
  return sign === "" || isRepeated ? label : `${sign} ${label}`;
}

/**
 * The control of a pad that an input stands for: as the game reads this controller, else as most pads
 * have it. None for Menu, which never reaches a game.
 */
export function resolveControllerControlId(
  settings: Settings,
  controllerId: ControllerDeviceId,
  source: InputBindingSource,
): ControllerControlId | undefined {
  const place = findUniqueControllerDeviceIdMatch(
    controllerId,
    listControllerPlaces(settings),
    (it) => it.controllerId,
  );
  const { bindings } = resolveControllerProfile(settings, place?.profileId, controllerId);
  const match = bindings.find((binding) => sourceKey(binding.source) === sourceKey(source));
  const controlId = match?.controlId ?? findUsualControlId(source);
  return controlId === "menu" ? undefined : controlId;
}

/** In profiles of earlier versions hats are bound as axes. */
const hatControls: Partial<Record<number, ControllerControlId>> = {
  [hatButtons.down]: "dpadDown",
  [hatButtons.left]: "dpadLeft",
  [hatButtons.right]: "dpadRight",
  [hatButtons.up]: "dpadUp",
};

function findUsualControlId(source: InputBindingSource): ControllerControlId | undefined {
  switch (source.kind) {
    case "gamepadAxis":
      return gamepadAxes[source.axisIndex]?.[source.direction === -1 ? 0 : 1];
    case "gamepadButton":
      return gamepadButtons[source.buttonIndex] ?? hatControls[source.buttonIndex];
    case "gamepadButtonChord":
      return [8, 9].every((index) => source.buttonIndexes.includes(index)) ? "menu" : undefined;
    case "keyboardCode":
      return keyboardBindings.find(([code]) => code === source.code)?.[1];
  }
}

/** Each control of a console is driven by one control of the pad. */
export function bindSystemControl<Mapping extends Pick<CoreInputMappingProfile, "bindings">>(
  mapping: Mapping,
  systemControlId: SystemControlId,
  controllerControlId: ControllerControlId,
): Mapping {
  return {
    ...mapping,
    bindings: [
      ...mapping.bindings.filter((it) => it.systemControlId !== systemControlId),
      { controllerControlId, systemControlId },
    ],
  };
}

/** The mapping that a controller has of its own for a console. */
export function findControllerMapping(
  settings: Settings,
  controllerId: ControllerDeviceId,
  systemId: string,
): CoreInputMappingProfile | undefined {
  const assignment = findUniqueControllerDeviceIdMatch(
    controllerId,
    settings.controllerSystemMappingAssignments.filter((it) => it.systemId === systemId),
    (it) => it.controllerId,
  );
  return settings.coreMappingProfiles.find(({ id }) => id === assignment?.mappingProfileId);
}

/** A copy of what the console uses, for the controller that makes the first change. */
export function createControllerMapping(
  settings: Settings,
  { id, label }: { id: ControllerDeviceId; label: string },
  systemId: PlatformId,
): CoreInputMappingProfile {
  const idPart =
    resolveStableControllerDeviceId(id)
      .toLowerCase()
      .replace(/[^a-z\d]+/g, "-")
      .replace(/^-|-$/g, "")
      .slice(0, 48) || "controller";
  return {
    bindings: resolveCoreInputMappingProfileForPlatform(settings, systemId).bindings,
    builtIn: false,
    id: `custom-${systemId}-${idPart}-${Date.now()}`,
    systemId,
    title: label,
  };
}

/** Stores a mapping and makes the controller use it whenever it plays the console. */
export function saveControllerMapping(
  settings: Settings,
  controllerId: ControllerDeviceId,
  mapping: CoreInputMappingProfile,
): Settings {
  const assignments = settings.controllerSystemMappingAssignments;
  const previous = findUniqueControllerDeviceIdMatch(
    controllerId,
    assignments.filter(({ systemId }) => systemId === mapping.systemId),
    (it) => it.controllerId,
  );
  return {
    ...settings,
    controllerSystemMappingAssignments: [
      ...assignments.filter((it) => it !== previous),
      { controllerId, mappingProfileId: mapping.id, systemId: mapping.systemId },
    ],
    coreMappingProfiles: replaceOrAdd(settings.coreMappingProfiles, mapping),
  };
}

/** Consoles that used it go back to their built-in mapping. */
export function deleteControllerMapping(
  settings: Settings,
  { id, systemId }: CoreInputMappingProfile,
): Settings {
  const coreMappingProfiles = settings.coreMappingProfiles.filter((it) => it.id !== id);
  const fallback = coreMappingProfiles.find((it) => it.systemId === systemId && it.builtIn);
  return {
    ...settings,
    controllerSystemMappingAssignments: settings.controllerSystemMappingAssignments.filter(
      (it) => it.mappingProfileId !== id,
    ),
    coreMappingProfiles,
    systemMappingDefaults: settings.systemMappingDefaults.map((it) =>
      it.mappingProfileId === id && fallback ? { ...it, mappingProfileId: fallback.id } : it,
    ),
  };
}

export function saveDefaultMapping(
  settings: Settings,
  systemId: PlatformId,
  mappingProfileId: string,
): Settings {
  const others = settings.systemMappingDefaults.filter((it) => it.systemId !== systemId);
  return { ...settings, systemMappingDefaults: [...others, { mappingProfileId, systemId }] };
}
