import {
  type ControllerDeviceId,
  controllerPlayerIndexes,
  type DesktopControllerSettingsSnapshot,
  findUniqueControllerDeviceIdMatch,
  isPadDeviceId,
} from "@retrovane/shared/input";
import type { Pad } from "./gamepads.ts";

/** The pad in each player's hands; no pad is in two. */
export type PlayerPads = readonly (Pad | undefined)[];

/** Everybody gets their own pad, then the players without one what is left, in order. */
export function assignPadsToPlayers(
  settings: DesktopControllerSettingsSnapshot | null,
  pads: readonly Pad[],
  playerCount: number,
): PlayerPads {
  const playerPads = controllerPlayerIndexes.map((): Pad | undefined => undefined);
  const free = new Set(pads);
  const assign = (find: (playerIndex: number) => Pad | undefined) => {
    for (const playerIndex of controllerPlayerIndexes.slice(0, playerCount)) {
      const pad = playerPads[playerIndex] ?? find(playerIndex);
      playerPads[playerIndex] = pad;
      if (pad) free.delete(pad);
    }
  };
  const idOf = ({ deviceId }: Pad) => deviceId;
  for (const member of ["primaryControllerId", "backupControllerId"] as const) {
    const assignedId = (playerIndex: number): ControllerDeviceId | null => {
      const id = settings?.playerAssignments.find((it) => it.playerIndex === playerIndex)?.[member];
      return isPadDeviceId(id) ? id : null;
    };
    // A pad that sits in its old slot is surely the right one; of equal pads another may be meant.
    assign((playerIndex) => [...free].find((pad) => idOf(pad) === assignedId(playerIndex)));
    assign((playerIndex) =>
      findUniqueControllerDeviceIdMatch(assignedId(playerIndex), [...free], idOf),
    );
  }
  assign(() => [...free][0]);
  return playerPads;
}
