import {
  assignBackupToPlayerSlot,
  assignControllerProfile,
  assignControllerToPlayerSlot,
  automaticControllerProfileId,
  type ControllerDeviceId,
  type ControllerRole,
  controllerDeviceIdsExactOrStableLegacyMatch,
  type DesktopControllerSettingsSnapshot,
  isPadDeviceId,
  listControllerPlaces,
  pairControllers,
  rememberControllers,
} from "@retrovane/shared/input";
import {
  type ControllerDeviceDescriptor,
  numberEqualLabels,
} from "../controllers/controller-descriptor.ts";

/** The keyboard or a pad, with whom it serves and how. */
export interface ConnectedInput {
  accentColor: string;
  batteryLabel: string | null;
  /** Not for a keyboard that only helps out: a place of its own would cost another input its place. */
  canChooseProfile: boolean;
  id: ControllerDeviceId;
  isConnected: boolean;
  label: string;
  /** Null for one that is not to be used. */
  playerIndex: number | null;
  profileId: string;
  role: ControllerRole;
  transportLabel: string;
}

const controllerAccentColors = ["#52d4ff", "#ff8a3d", "#7ef29a", "#f7cf5d"] as const;
const transportLabels = { bluetooth: "Bluetooth", usb: "USB", virtual: "Virtual" };
const noPlace = {
  playerIndex: null,
  profileId: automaticControllerProfileId,
  role: "primary",
} as const;

/** Pads that are there, then the keyboard, then pads that once were. */
export function listConnectedInputs(
  settings: DesktopControllerSettingsSnapshot,
  connected: readonly ControllerDeviceDescriptor[],
): ConnectedInput[] {
  const remembered = rememberControllers(settings, connected);
  const { knownControllers } = remembered;
  const stored = listControllerPlaces(remembered);
  const places = pairControllers(
    knownControllers.map(({ id }) => id),
    stored,
    ({ controllerId }) => controllerId,
  );
  const labels = numberEqualLabels(knownControllers);
  const pads = knownControllers.map((controller, index): ConnectedInput => {
    const { playerIndex, profileId, role } = places.get(controller.id) ?? noPlace;
    return {
      accentColor: controllerAccentColors[index % controllerAccentColors.length] as string,
      batteryLabel: controller.batteryLabel ?? null,
      canChooseProfile: playerIndex !== null,
      id: controller.id,
      isConnected: index < connected.length,
      label: labels[index] ?? controller.label,
      playerIndex,
      profileId,
      role,
      transportLabel: transportLabels[controller.transport],
    };
  });

  // Without a place of its own the keyboard plays for the first player, so that nobody is locked out.
  const hasFirstPlayerPad = stored.some(
    ({ controllerId, playerIndex }) => playerIndex === 0 && isPadDeviceId(controllerId),
  );
  const keyboardPlace = stored.find(({ controllerId }) => controllerId === "keyboard");
  const { playerIndex, profileId, role } = keyboardPlace ?? {
    ...noPlace,
    playerIndex: 0,
    role: hasFirstPlayerPad ? "backup" : "primary",
  };
  const isPlaceTaken = stored.some((it) => it.playerIndex === playerIndex && it.role === role);
  const keyboard: ConnectedInput = {
    accentColor: "#b87aff",
    batteryLabel: null,
    canChooseProfile: Boolean(keyboardPlace) || !isPlaceTaken,
    id: "keyboard",
    isConnected: true,
    label: "Keyboard",
    playerIndex,
    profileId,
    role,
    transportLabel: "Built in",
  };
  return [...pads.slice(0, connected.length), keyboard, ...pads.slice(connected.length)];
}

/** The newest choice takes the place; what was there has none any more, or trades places. */
export function saveConnectedInput(
  settings: DesktopControllerSettingsSnapshot,
  { id, playerIndex, profileId, role }: ConnectedInput,
): DesktopControllerSettingsSnapshot {
  const placed =
    playerIndex !== null && role === "primary"
      ? assignControllerToPlayerSlot(settings, id, playerIndex)
      : assignBackupToPlayerSlot(settings, id, playerIndex);
  return assignControllerProfile(placed, id, profileId);
}

/** With its place and the mappings that it used. */
export function forgetController(
  settings: DesktopControllerSettingsSnapshot,
  controllerId: ControllerDeviceId,
): DesktopControllerSettingsSnapshot {
  const isOther = (id: ControllerDeviceId) =>
    !controllerDeviceIdsExactOrStableLegacyMatch(id, controllerId);
  return {
    ...assignBackupToPlayerSlot(settings, controllerId, null),
    controllerSystemMappingAssignments: settings.controllerSystemMappingAssignments.filter((it) =>
      isOther(it.controllerId),
    ),
    knownControllers: settings.knownControllers.filter(({ id }) => isOther(id)),
  };
}
