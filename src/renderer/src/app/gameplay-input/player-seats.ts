import {
  type ControllerDeviceId,
  type ControllerPlace,
  controllerPlayerIndexes,
  type DesktopControllerSettingsSnapshot,
  findUniqueControllerDeviceIdMatch,
  isPadDeviceId,
  listControllerPlaces,
  pairControllers,
} from "@retrovane/shared/input";

/** The pad in each player's hands; no pad is in two. */
export type SeatedPads = readonly (ControllerDeviceId | undefined)[];

interface Guest {
  id: ControllerDeviceId;
  seat: number;
}

/**
 * Decides who holds which pad while a game runs. A pad with a place serves its player, one that was
 * never seen the first player without a pad, one that is known but has no place nobody. The game goes
 * on when a pad is lost, and whoever takes Player 1 over then keeps it.
 */
export class PlayerSeats {
  /** Pads without a place, the first to come first. Each comes back to its seat, where a later one makes room. */
  readonly #guests: Guest[] = [];
  /** Player 1, if that is a guest: makes room for nobody. */
  #player1Guest: Guest | undefined;
  /** Serves Player 1 until the own pad, which was away when the game began, is back. */
  #standIn: ControllerDeviceId | undefined;
  #hadPlayer1Pad = false;

  seatPads(
    settings: DesktopControllerSettingsSnapshot,
    padIds: readonly ControllerDeviceId[],
  ): SeatedPads {
    const places = pairControllers(padIds, listControllerPlaces(settings), (it) => it.controllerId);
    const known = pairControllers(padIds, settings.knownControllers, ({ id }) => id);
    const isInUse = (id: ControllerDeviceId) => places.has(id) || !known.has(id);
    const seats = seatOwnPads(places);

    const awaitsOwnPad = !seats[0] && hasStoredPad(settings, 0);
    const candidates = awaitsOwnPad ? padIds.filter(isInUse) : [];
    const standIn = this.#hadPlayer1Pad
      ? findUniqueControllerDeviceIdMatch(this.#standIn, candidates, (id) => id)
      : candidates[0];
    if (standIn) {
      const ownSeat = seats.indexOf(standIn);
      if (ownSeat !== -1) seats[ownSeat] = undefined;
      seats[0] = standIn;
    }
    if (standIn || !awaitsOwnPad) this.#standIn = standIn;

    const free = padIds.filter((id) => !places.has(id) && isInUse(id) && !seats.includes(id));
    for (const [id, guest] of pairControllers(free, this.#guests, (it) => it.id)) guest.id = id;
    if (this.#player1Guest && free.includes(this.#player1Guest.id)) {
      if (seats[0]) free.push(seats[0]);
      seats[0] = this.#player1Guest.id;
    }
    for (const { id, seat } of this.#guests) if (free.includes(id)) seats[seat] ??= id;
    for (const id of free.filter((it) => !seats.includes(it))) {
      const seat = seats.indexOf(undefined);
      if (seat === -1) break;
      seats[seat] = id;
      const guest = this.#guests.find((it) => it.id === id);
      if (guest) guest.seat = seat;
      else this.#guests.push({ id, seat });
    }
    if (seats[0]) this.#player1Guest = this.#guests.find(({ id }) => id === seats[0]);
    this.#hadPlayer1Pad ||= seats[0] !== undefined;
    return seats;
  }
}

function seatOwnPads(places: ReadonlyMap<ControllerDeviceId, ControllerPlace>) {
  const seats = controllerPlayerIndexes.map((): ControllerDeviceId | undefined => undefined);
  for (const role of ["primary", "backup"] as const) {
    for (const [id, place] of places) {
      if (place.role === role) seats[place.playerIndex] ??= id;
    }
  }
  return seats;
}

function hasStoredPad(settings: DesktopControllerSettingsSnapshot, playerIndex: number): boolean {
  return listControllerPlaces(settings).some(
    (place) => place.playerIndex === playerIndex && isPadDeviceId(place.controllerId),
  );
}

/** The settings as they would be if each pad had its place where it is held now. */
export function assignSeatedPads(
  settings: DesktopControllerSettingsSnapshot,
  seats: SeatedPads,
): DesktopControllerSettingsSnapshot {
  const stored = listControllerPlaces(settings);
  const keyboard = stored.find(({ controllerId }) => controllerId === "keyboard");
  const padIds = seats.filter((id) => id !== undefined);
  const places = pairControllers(padIds, stored, (it) => it.controllerId);
  const playerAssignments = seats.map((id, playerIndex) => ({
    backupControllerId: keyboard?.playerIndex === playerIndex ? "keyboard" : null,
    backupProfileId: keyboard?.profileId,
    playerIndex,
    primaryControllerId: id ?? null,
    primaryProfileId: id && places.get(id)?.profileId,
  }));
  return { ...settings, playerAssignments };
}
