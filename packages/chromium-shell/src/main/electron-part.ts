/** What a program may use that runs on both shells, with the names of Electron's types. */
export * from "./index.ts";

export type BrowserWindowConstructorOptions = Electron.BrowserWindowConstructorOptions;
export type CustomScheme = Electron.CustomScheme;
export type IpcMainInvokeEvent = Electron.IpcMainInvokeEvent;
export type OpenDialogOptions = Electron.OpenDialogOptions;
