/** What travels over a window's bridge socket. */
export type MessageFromPage =
  | { type: "invoke"; id: number; channel: string; args: unknown[] }
  | { type: "send"; channel: string; args: unknown[] };

export type MessageToPage =
  | { type: "reply"; id: number; value: unknown }
  | { type: "failure"; id: number; message: string }
  | { type: "event"; channel: string; args: unknown[]; portAddresses: string[] };

/** The bridge script finds this under the name `chromiumShell`. */
export interface PageStart {
  bridgeAddress: string;
  schemes: string[];
}

/** The shell's own needs travel on channels like everybody's. */
export const ShellChannel = {
  alive: "chromium-shell:alive",
  areYouAlive: "chromium-shell:are-you-alive",
  findFilePaths: "chromium-shell:find-file-paths",
  keepDisplayAwake: "chromium-shell:keep-display-awake",
  openWindow: "chromium-shell:open-window",
  windowChanged: "chromium-shell:window-changed",
} as const;

/** The page notices first that its window changed; the browser is then asked what it became. */
export interface WindowChange {
  hasFocus: boolean;
  availableWidth: number;
  availableHeight: number;
}
