/*
 * Exposes an object as a fixed global, frozen at its top level only.
 */
import type { ContextBridge } from "electron";

export const contextBridge: Pick<ContextBridge, "exposeInMainWorld"> = {
  exposeInMainWorld(name, api) {
    Object.defineProperty(globalThis, name, { value: Object.freeze(api), enumerable: true });
  },
};
