export { app } from "./app.ts";
export { BrowserWindow } from "./browser-window.ts";
export { dialog } from "./dialog/dialog.ts";
export { ipcMain } from "./ipc-main.ts";
export { MessageChannelMain, MessagePortMain } from "./message-port.ts";
export { powerSaveBlocker } from "./power-save-blocker.ts";
export { protocol } from "./protocol.ts";
export { safeStorage } from "./safe-storage/safe-storage.ts";
export { shell } from "./shell.ts";
