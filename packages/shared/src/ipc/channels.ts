/*
 * Flattens the families of requests and the events into key lists, and derives one channel name
 * from each key. The family isn't part of the name, so a key has to be unique across the whole
 * table.
 */
import { type DesktopIpcEventKey, desktopIpcEvents } from "./events.ts";
import { type DesktopIpcFamily, type DesktopIpcRequests, desktopIpcRequests } from "./requests.ts";

export type DesktopIpcRequestKey = {
  [Family in DesktopIpcFamily]: keyof DesktopIpcRequests[Family];
}[DesktopIpcFamily];

export const desktopIpcRequestKeys = Object.values(desktopIpcRequests).flatMap(
  (family) => Object.keys(family) as DesktopIpcRequestKey[],
);

export const desktopIpcEventKeys = Object.keys(desktopIpcEvents) as DesktopIpcEventKey[];

/** The name of each channel: `loadRom` is "retrovane:load-rom". */
export const DesktopIpcChannel = Object.fromEntries(
  [...desktopIpcRequestKeys, ...desktopIpcEventKeys].map((key) => [key, toChannelName(key)]),
) as Readonly<Record<DesktopIpcRequestKey | DesktopIpcEventKey, string>>;

function toChannelName(key: string): string {
  // A hyphen goes only between a small and a capital letter, so a run of capitals stays together.
  return `retrovane:${key.replace(/(?<=[a-z])(?=[A-Z])/g, "-").toLowerCase()}`;
}
