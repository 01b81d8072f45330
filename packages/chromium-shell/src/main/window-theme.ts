import path from "node:path";
import { tryToWrite } from "./try-to-write.ts";

const themeName = "RetrovaneWindow";

export function isDark(color: string): boolean {
  return /^#[0-7].[0-7].[0-7].$/.test(color);
}

/**
 * Before a page has painted, the browser shows its window in the colour of the system's theme. A
 * theme of our own, dark but for that colour, spares the eyes a white flash. Linux alone has this.
 */
export function createThemeEnvironment(
  profileFolder: string,
  backgroundColor: string,
): Record<string, string> {
  if (process.platform !== "linux" || !isDark(backgroundColor)) return {};
  const isWritten = tryToWrite(
    path.join(profileFolder, "themes", themeName, "gtk-3.0", "gtk.css"),
    `@import url("resource:///org/gtk/libgtk/theme/Adwaita/gtk-contained-dark.css");
window, .background, .view { background-color: ${backgroundColor}; }
`,
  );
  if (!isWritten) return {};
  const systemFolders = process.env.XDG_DATA_DIRS || "/usr/local/share:/usr/share";
  return { GTK_THEME: themeName, XDG_DATA_DIRS: `${profileFolder}:${systemFolders}` };
}
