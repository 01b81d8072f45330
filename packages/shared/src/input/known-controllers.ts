import { isPadDeviceId, pairControllers } from "./controller-device-id.ts";
import type {
  ControllerDeviceId,
  DesktopControllerSettingsSnapshot,
  KnownController,
} from "./controller-settings.ts";
import { assignControllerToPlayerSlot, listControllerPlaces } from "./player-slots.ts";
import { controllerPlayerIndexes } from "./vocabulary.ts";

const idOf = ({ id }: { id: ControllerDeviceId }) => id;

interface ConnectedController extends KnownController {
  /** Whom it serves in the running game. */
  playerIndex?: number | undefined;
}

/**
 * Writes down which pads there are, each under the id that it has now. One that was never seen
 * becomes the main input of the player who holds it, or else of the first who has no pad; a known one
 * without a place stays out.
 */
export function rememberControllers(
  settings: DesktopControllerSettingsSnapshot,
  connected: readonly ConnectedController[],
): DesktopControllerSettingsSnapshot {
  const ids = connected.map(idOf);
  const known = pairControllers(ids, settings.knownControllers, idOf);
  const places = pairControllers(ids, listControllerPlaces(settings), (it) => it.controllerId);
  const currentIds = new Map([...places].map(([id, { controllerId }]) => [controllerId, id]));
  const toCurrentId = (id: ControllerDeviceId | null | undefined) =>
    (id && currentIds.get(id)) ?? id;
  const others = settings.knownControllers.filter((it) => ![...known.values()].includes(it));

  const remembered: DesktopControllerSettingsSnapshot = {
    ...settings,
    knownControllers: [
      ...connected.map(({ batteryLabel, id, label, layout, transport }) => ({
        batteryLabel,
        id,
        label,
        layout,
        transport,
      })),
      ...others,
    ],
    playerAssignments: settings.playerAssignments.map((slot) => ({
      ...slot,
      backupControllerId: toCurrentId(slot.backupControllerId),
      primaryControllerId: toCurrentId(slot.primaryControllerId),
    })),
  };
  return connected
    .filter(({ id }) => !known.has(id) && !places.has(id))
    .reduce((assigned, { id, playerIndex: holder }) => {
      const playerIndex = findPlayerWithoutPad(assigned, holder);
      return playerIndex === undefined
        ? assigned
        : assignControllerToPlayerSlot(assigned, id, playerIndex);
    }, remembered);
}

function findPlayerWithoutPad(
  settings: DesktopControllerSettingsSnapshot,
  preferred: number = controllerPlayerIndexes[0],
): number | undefined {
  const places = listControllerPlaces(settings).filter(({ controllerId }) =>
    isPadDeviceId(controllerId),
  );
  return [preferred, ...controllerPlayerIndexes].find(
    (index) => !places.some((it) => it.playerIndex === index),
  );
}
