import { contextBridge } from "electron";
import { createRetrovaneDesktopApi } from "./desktop-api.ts";
import { registerDesktopPreloadErrorReporting } from "./failure-report.ts";
import { listenForRawFramePorts } from "./raw-frames.ts";

registerDesktopPreloadErrorReporting();
listenForRawFramePorts();
contextBridge.exposeInMainWorld("retrovaneDesktop", createRetrovaneDesktopApi());
