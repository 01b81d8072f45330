/*
 * Prints what the controls of one pad do on one console, under the settings file given or under
 * empty settings. It finds the player slot that holds the pad, resolves the pad's profile and the
 * console's mapping, and composes the runtime's bindings from the settings. Each binding is then
 * traced back from its raw source to the profile's controls, and for the game also to the
 * console's own labels. Nothing is written back to the settings file.
 */
import { readFileSync } from "node:fs";
import { isDeepStrictEqual } from "node:util";
import {
  assignControllerToPlayerSlot,
  composeRuntimeInputMappingProfile,
  controllerDeviceIdsExactOrStableLegacyMatch,
  type DesktopControllerSettingsSnapshot,
  defaultSystemInputDescriptors,
  type GameplayInputBinding,
  hatButtons,
  type InputBindingSource,
  mapSystemControlToEmulatorAnalogTarget,
  mapSystemControlToEmulatorButtonId,
  migrateDesktopControllerSettingsSnapshot,
  resolveControllerAliasEntry,
  resolveControllerProfile,
  resolveCoreInputMappingProfileForController,
  sourceKey,
} from "../packages/shared/src/input/index.ts";

// What the system makes of a pad: npx tsx scripts/pad.ts "<id text>" snes [settings.json]
const [idText, systemId, settingsPath] = process.argv.slice(2);
const system = defaultSystemInputDescriptors.find((it) => it.systemId === systemId);
if (!idText || !system) {
  const systemIds = defaultSystemInputDescriptors.map((it) => it.systemId).join(", ");
  console.error(`Usage: npx tsx scripts/pad.ts "<id text>" <console> [settings.json]`);
  console.error(`Consoles: ${systemIds}`);
  process.exit(1);
}

const isThisPad = (id: string | null | undefined) =>
  controllerDeviceIdsExactOrStableLegacyMatch(id, idText);

let settings = readSettings(settingsPath);
let slot = findSlot();
// A pad that no player holds is given to the first one, in memory only, so that there is something
// to show.
if (!slot) {
  settings = assignControllerToPlayerSlot(settings, idText, 0);
  slot = findSlot();
}
if (!slot) throw new Error("The pad could not be given to a player.");

const { playerIndex } = slot;
/**
 * The id is taken from the slot, since the stored one may be an older form of the id typed. The
 * backup's profile applies when the pad is not the primary one.
 */
const [controllerId, profileId] = isThisPad(slot.primaryControllerId)
  ? [slot.primaryControllerId, slot.primaryProfileId]
  : [slot.backupControllerId, slot.backupProfileId];
const profile = resolveControllerProfile(settings, profileId, controllerId);
const core = resolveCoreInputMappingProfileForController(
  settings,
  system.systemId,
  controllerId ?? null,
);
const runtime = composeRuntimeInputMappingProfile(settings, system.systemId);

const entry = resolveControllerAliasEntry({ controllerId: idText });
console.log(`Controller  ${entry ? `${entry.name} (${entry.family})` : "not in the database"}`);
console.log(`Profile     ${profile.title}`);
console.log(`Console     ${core.title}, player ${playerIndex + 1}`);
// The functions below read profile, core and playerIndex from this module, so print can run only
// once those are set.
print("Game", runtime.gameplayBindings, describeGameBinding);
print("Held with Menu", runtime.shortcutBindings ?? [], ({ buttonId }) => buttonId);
print("Menu", runtime.menuBindings, ({ actionId }) => actionId);

function readSettings(path: string | undefined): DesktopControllerSettingsSnapshot {
  const stored = path ? JSON.parse(readFileSync(path, "utf8")) : {};
  // The application's settings file holds the controllers' as one of its members.
  return migrateDesktopControllerSettingsSnapshot(stored.controllerSettings ?? stored);
}

function findSlot() {
  return settings.playerAssignments.find(
    (it) => isThisPad(it.primaryControllerId) || isThisPad(it.backupControllerId),
  );
}

function print<Binding extends { playerIndex?: number; source: InputBindingSource }>(
  heading: string,
  bindings: Binding[],
  describe: (binding: Binding) => string,
): void {
  console.log(`\n${heading}`);
  for (const binding of bindings) {
    const controls = listControls(binding.source);
    // A binding without a player counts for this one. A source that no control of the profile has
    // is skipped.
    const isOthers = (binding.playerIndex ?? playerIndex) !== playerIndex;
    if (isOthers || controls.length === 0) continue;
    const columns = [describe(binding).padEnd(32), controls.join(", ").padEnd(32)];
    console.log(`  ${columns.join("")}${describeSource(binding.source)}`);
  }
}

/**
 * Sources are objects and are therefore compared by key; one source can belong to several
 * controls.
 */
function listControls(source: InputBindingSource) {
  return profile.bindings
    .filter((it) => sourceKey(it.source) === sourceKey(source))
    .map(({ controlId }) => controlId);
}

/** The console's own name for what a binding does, and what the runner is told. */
function describeGameBinding({ analogTarget, buttonId, source }: GameplayInputBinding): string {
  const controls = listControls(source);
  // One control may drive several things on the console, so a name is taken only if both the
  // button and the stick target match this binding. Targets are compared by content, as equal ones
  // may be separate objects.
  const names = core.bindings
    .filter(
      (it) =>
        controls.includes(it.controllerControlId) &&
        mapSystemControlToEmulatorButtonId(it.systemControlId) === buttonId &&
        isDeepStrictEqual(mapSystemControlToEmulatorAnalogTarget(it.systemControlId), analogTarget),
    )
    .map(
      (it) =>
        system?.controls.find(({ id }) => id === it.systemControlId)?.label ?? it.systemControlId,
    );
  const target = analogTarget ? `${analogTarget.stickId} stick` : buttonId;
  // Console controls with the same label are named once.
  return `${[...new Set(names)].join(", ")} (${target})`;
}

function describeSource(source: InputBindingSource): string {
  switch (source.kind) {
    case "gamepadButton": {
      // Hat directions are stored as button indexes of their own, so these are looked up first;
      // any other index prints as a plain number.
      const hat = Object.entries(hatButtons).find(([, index]) => index === source.buttonIndex);
      return hat ? `hat ${hat[0]}` : `button ${source.buttonIndex}`;
    }
    case "gamepadAxis":
      // The sign tells the half of the axis: axis 1 with direction -1 prints as "axis 1-".
      return `axis ${source.axisIndex}${source.direction < 0 ? "-" : "+"}`;
    case "gamepadButtonChord":
      return `buttons ${source.buttonIndexes.join(" and ")}`;
    case "keyboardCode":
      return `key ${source.code}`;
  }
}
