import "./window-behaviour.ts";
import "./scheme-requests.ts";
import "./keep-display-awake.ts";
import "./title-bar.ts";

export { contextBridge } from "./context-bridge.ts";
export { webUtils } from "./file-paths.ts";
export { ipcRenderer } from "./ipc-renderer.ts";
