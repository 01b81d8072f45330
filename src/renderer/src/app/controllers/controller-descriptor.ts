/*
 * Turns the ids that pads report into a label, a layout, a transport and the place of the A
 * button. mapGamepadToControllerDeviceDescriptor makes a descriptor from the browser's data alone;
 * enrichControllersWithNativeMetadata then lays the system's data over it for pads that match one
 * native entry without doubt. Both ask the alias table first and fall back on what the browser's
 * id gives. The lists and descriptors passed in are left unchanged.
 */
import type { NativeController } from "@retrovane/shared/emulation";
import {
  type ControllerAliasEntry,
  type ControllerDeviceId,
  type ControllerFamily,
  type ControllerLayout,
  type ControllerTransport,
  normalizeControllerAliasName,
  readControllerAliasVendorProduct,
  resolveControllerAliasEntry,
  resolveStableControllerDeviceId,
} from "@retrovane/shared/input";
import { createBrowserGamepadControllerId } from "../gameplay-input/gamepads.ts";

/** A pad as the user is shown it. */
export interface ControllerDeviceDescriptor {
  batteryLabel: string | null;
  id: ControllerDeviceId;
  isConnected: boolean;
  label: string;
  layout: ControllerLayout;
  nativeControllerHardwareId?: string;
  nativeControllerId?: string;
  /** Whom it serves in the running game. */
  playerIndex?: number | undefined;
  transport: ControllerTransport;
}

/**
 * The first matching row wins, so the order counts: an id with both "switch" and "xbox" in it
 * becomes "nintendo".
 */
const layoutPatterns: readonly [ControllerLayout, RegExp][] = [
  ["nintendo", /8bitdo|joy-con|nintendo|switch|pro controller/i],
  ["playstation", /dualsense|dualshock|playstation|ps[345]/i],
  ["xbox", /xbox|xinput|microsoft/i],
];

/**
 * A family without a row here keeps the layout that resolveLayout is given as a fallback.
 */
const layoutByFamily: Partial<Record<ControllerFamily, ControllerLayout>> = {
  "8bitdo": "nintendo",
  nintendo: "nintendo",
  playstation: "playstation",
  xbox: "xbox",
};

/**
 * The browser's Gamepad tells nothing of a battery, so that label stays null until native data
 * supplies one.
 */
export function mapGamepadToControllerDeviceDescriptor(
  gamepad: Pick<Gamepad, "connected" | "id" | "index">,
): ControllerDeviceDescriptor {
  const alias = findAlias(gamepad.id);
  return {
    batteryLabel: null,
    id: createBrowserGamepadControllerId(gamepad),
    isConnected: gamepad.connected,
    label: alias?.name ?? createControllerLabel(gamepad.id),
    layout: resolveLayout(alias, resolveControllerLayout(gamepad.id)),
    transport: resolveControllerTransport(gamepad.id),
  };
}

/** The pad's name without what browsers put around it. */
export function createControllerLabel(padId: string): string {
  // Both "0a1b-2c3d-Pro Pad" and "Pro Pad (STANDARD GAMEPAD Vendor: 0a1b Product: 2c3d)" become
  // "Pro Pad". Parentheses without one of the three words, such as "(Blue)", belong to the name
  // and stay.
  const name = padId
    .replace(/^[0-9a-f]{4}-[0-9a-f]{4}-/i, "")
    .replace(/\s*\([^)]*(?:gamepad|vendor|product)[^)]*\)\s*/gi, " ")
    .replace(/\s+/g, " ")
    .trim();
  return name || "Unnamed Controller";
}

export function resolveControllerLayout(padId: string): ControllerLayout {
  return layoutPatterns.find(([, pattern]) => pattern.test(padId))?.[0] ?? "generic";
}

/** Whether A is printed on the right button and B on the lower one. */
export function isRightButtonA(controllerId: ControllerDeviceId): boolean {
  const padId = resolveStableControllerDeviceId(controllerId);
  // May be null. For the maker tested next the answer is then false, as there is no mapping to
  // read.
  const alias = findAlias(padId);
  // This maker prints both ways; it numbers A first.
  if (/8bitdo/i.test(alias?.family ?? padId)) return alias?.mappings.a === "b1";
  const isNintendos = resolveLayout(alias, resolveControllerLayout(padId)) === "nintendo";
  // Pads for these older consoles share the layout but are answered with false. The alias's name
  // is tested before the id, since it is the more reliable of the two where both exist.
  return isNintendos && !/game ?cube|n64|genesis/i.test(alias?.name ?? padId);
}

export function resolveControllerTransport(padId: string): ControllerTransport {
  // Comes first, so that a "Virtual Wireless Pad" counts as virtual. An id that gives no hint at
  // all counts as usb.
  if (/virtual/i.test(padId)) return "virtual";
  return /bluetooth|wireless|ble/i.test(padId) ? "bluetooth" : "usb";
}

/** Equal pads are numbered, so that they can be told apart. */
export function numberEqualLabels(controllers: readonly { label: string }[]): string[] {
  return controllers.map(({ label }, index) => {
    // Counts the equal labels up to and including this one: "Pad", "Stick", "Pad" becomes "Pad",
    // "Stick", "Pad (2)". The first keeps its plain name.
    const count = controllers.slice(0, index + 1).filter((it) => it.label === label).length;
    return count > 1 ? `${label} (${count})` : label;
  });
}

/** Adds what the runner's system knows, where it is sure which pad is which. */
export function enrichControllersWithNativeMetadata(
  controllers: readonly ControllerDeviceDescriptor[],
  nativeControllers: readonly NativeController[],
): ControllerDeviceDescriptor[] {
  const connected = controllers.filter(({ isConnected }) => isConnected);
  // Native pads not given away yet. A match is taken out below, so that no two controllers get the
  // same one.
  const free = new Set(nativeControllers.filter(({ isConnected }) => isConnected));
  return controllers.map((controller) => {
    const match = findNativeMatch(controller, connected, [...free]);
    // Without a sure match the descriptor stays as the browser's data made it.
    if (!match) return controller;
    free.delete(match);
    // Asked again because the native data can lead to an alias that the browser's id alone
    // doesn't.
    const alias = findAlias(resolveStableControllerDeviceId(controller.id), match);
    // Native values win where there are any. A Bluetooth pad without a battery reading says so,
    // while others keep the label they had; in the same way an "unknown" transport doesn't replace
    // the one guessed from the id.
    return {
      ...controller,
      batteryLabel:
        match.batteryLabel ??
        (match.transport === "bluetooth" ? "Battery unavailable" : controller.batteryLabel),
      label: alias?.name ?? controller.label,
      layout: resolveLayout(alias, controller.layout),
      nativeControllerHardwareId: match.hardwareId,
      nativeControllerId: match.nativeId,
      transport: match.transport === "unknown" ? controller.transport : match.transport,
    };
  });
}

/** Equal pads can't be told apart: neither gets the other's battery. */
function findNativeMatch(
  controller: ControllerDeviceDescriptor,
  connected: readonly ControllerDeviceDescriptor[],
  nativeControllers: readonly NativeController[],
): NativeController | undefined {
  // Null when the id names no vendor and product; findOnly then gives up and the name is tried.
  // The native key is put in lower case, so this one has to be in lower case too.
  const hardwareOf = ({ id }: ControllerDeviceDescriptor) => {
    const hardware = readControllerAliasVendorProduct(id);
    return hardware && `${hardware.vendorId}:${hardware.productId}`;
  };
  // Reduced to the bare name and normalized like the native name, so that spelling differences
  // between browser and system matter less.
  const nameOf = ({ id }: ControllerDeviceDescriptor) =>
    normalizeControllerAliasName(createControllerLabel(resolveStableControllerDeviceId(id)));
  // Gives a match when exactly one connected controller and exactly one free native pad have the
  // key.
  const findOnly = (
    keyOf: (it: ControllerDeviceDescriptor) => string | null,
    nativeKeyOf: (it: NativeController) => string,
  ) => {
    const key = keyOf(controller);
    const [match, ...others] = nativeControllers.filter((it) => nativeKeyOf(it) === key);
    // Counted among all connected controllers, not just those without a match. Of two equal pads
    // with one native entry, neither gets it, instead of the first in the list taking it.
    const isAlone = connected.filter((it) => keyOf(it) === key).length === 1;
    return key && isAlone && others.length === 0 ? match : undefined;
  };
  // Vendor and product go before the name, which is tried when they are absent or don't settle it.
  return (
    findOnly(hardwareOf, ({ productId, vendorId }) => `${vendorId}:${productId}`.toLowerCase()) ??
    findOnly(nameOf, ({ name }) => normalizeControllerAliasName(name))
  );
}

function findAlias(padId: string, native?: NativeController): ControllerAliasEntry | null {
  const transport = native && native.transport !== "unknown" ? native.transport : null;
  const find = (controllerId: string, controllerLabel: string) =>
    resolveControllerAliasEntry({ controllerId, controllerLabel, transport });
  // From the surest to the least sure: the native uuid, then the native vendor and product, then
  // the browser's id as without native data.
  if (native) {
    // A blank native name is replaced by the browser's id without its parentheses.
    const name = native.name.trim() || padId.replace(/\([^)]*\)/g, "").trim();
    // Written in the form browsers use for ids, so that the alias lookup can read vendor and
    // product from it. Both are needed; with one missing this step is skipped.
    const hardwareId =
      native.vendorId && native.productId
        ? `${name} (STANDARD GAMEPAD Vendor: ${native.vendorId} Product: ${native.productId})`
        : null;
    const entry =
      (native.uuid && find(native.uuid, native.name)) ||
      (hardwareId && find(hardwareId, native.name));
    if (entry) return entry;
  }
  return find(padId, createControllerLabel(padId));
}

/**
 * The fallback counts both when there is no alias and when its family has no row in
 * layoutByFamily.
 */
function resolveLayout(alias: ControllerAliasEntry | null, fallback: ControllerLayout) {
  return (alias && layoutByFamily[alias.family]) ?? fallback;
}
