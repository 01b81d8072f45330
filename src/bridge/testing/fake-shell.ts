import { EventEmitter } from "node:events";
import { vi } from "vitest";

// What the bridge asks of the shell, for tests without a window.

export const contextBridge = { exposeInMainWorld: vi.fn() };
export const ipcRenderer = Object.assign(new EventEmitter(), {
  invoke: vi.fn(async (_channel: string, ..._payload: unknown[]): Promise<unknown> => undefined),
});
export const webUtils = { getPathForFile: (file: File) => `/dropped/${file.name}` };
