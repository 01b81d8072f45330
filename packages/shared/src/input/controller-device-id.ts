import type { ControllerDeviceId } from "./controller-settings.ts";

const slotPrefix = /^\d+:/;

export function isPadDeviceId(id: ControllerDeviceId | null | undefined): id is string {
  return Boolean(id) && id !== "keyboard";
}

/** Whether the browser numbers the pad's buttons and axes in its standard layout, not in their own order. */
export function hasStandardLayout(id: ControllerDeviceId): boolean {
  return /standard gamepad/i.test(id);
}

/** The id without the pad's slot, which changes from one start to the next. */
export function resolveStableControllerDeviceId(id: ControllerDeviceId): string {
  return id.replace(slotPrefix, "");
}

export function isIndexedBrowserControllerDeviceId(id: ControllerDeviceId): boolean {
  return slotPrefix.test(id);
}

/** An id without a slot matches the pad in any slot; two pads in different slots never match. */
export function controllerDeviceIdsExactOrStableLegacyMatch(
  first: ControllerDeviceId | null | undefined,
  second: ControllerDeviceId | null | undefined,
): boolean {
  if (first == null || second == null) return false;
  if (first === second) return true;
  if (isIndexedBrowserControllerDeviceId(first) && isIndexedBrowserControllerDeviceId(second)) {
    return false;
  }
  return resolveStableControllerDeviceId(first) === resolveStableControllerDeviceId(second);
}

/** The exact match, else the only candidate that differs by nothing but its slot. */
export function findUniqueControllerDeviceIdMatch<Candidate>(
  id: ControllerDeviceId | null | undefined,
  candidates: readonly Candidate[],
  idOf: (candidate: Candidate) => ControllerDeviceId | null | undefined,
): Candidate | undefined {
  if (id == null) return undefined;
  const exact = candidates.find((candidate) => idOf(candidate) === id);
  if (exact !== undefined) return exact;

  const stableId = resolveStableControllerDeviceId(id);
  const [match, ...others] = candidates.filter((candidate) => {
    const candidateId = idOf(candidate);
    return candidateId != null && resolveStableControllerDeviceId(candidateId) === stableId;
  });
  return others.length === 0 ? match : undefined;
}

/**
 * Finds for each controller what was stored for it. What isn't stored under the exact id goes to a
 * controller that differs by nothing but its slot; equal ones take it in order.
 */
export function pairControllers<Stored>(
  ids: readonly ControllerDeviceId[],
  stored: readonly Stored[],
  idOf: (stored: Stored) => ControllerDeviceId,
): Map<ControllerDeviceId, Stored> {
  const pairs = new Map<ControllerDeviceId, Stored>();
  const free = new Set(stored);
  const pair = (isSame: (id: ControllerDeviceId, storedId: ControllerDeviceId) => boolean) => {
    for (const id of ids) {
      const match = pairs.has(id) ? undefined : [...free].find((it) => isSame(id, idOf(it)));
      if (match === undefined) continue;
      pairs.set(id, match);
      free.delete(match);
    }
  };
  pair((id, storedId) => id === storedId);
  pair(
    (id, storedId) =>
      resolveStableControllerDeviceId(id) === resolveStableControllerDeviceId(storedId),
  );
  return pairs;
}
