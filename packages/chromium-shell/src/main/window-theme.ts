import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";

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
  const folder = path.join(profileFolder, "themes", themeName, "gtk-3.0");
  mkdirSync(folder, { recursive: true });
  writeFileSync(
    path.join(folder, "gtk.css"),
    `@import url("resource:///org/gtk/libgtk/theme/Adwaita/gtk-contained-dark.css");
window, .background { background-color: ${backgroundColor}; }
`,
  );
  const systemFolders = process.env.XDG_DATA_DIRS || "/usr/local/share:/usr/share";
  return { GTK_THEME: themeName, XDG_DATA_DIRS: `${profileFolder}:${systemFolders}` };
}
