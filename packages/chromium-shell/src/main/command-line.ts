import type { CommandLine } from "electron";

/** What a browser does beside showing pages, and an application doesn't. */
const switches = new Map<string, string>([
  ["autoplay-policy", "no-user-gesture-required"],
  ["disable-background-networking", ""],
  ["disable-background-timer-throttling", ""],
  ["disable-backgrounding-occluded-windows", ""],
  ["disable-component-update", ""],
  ["disable-default-apps", ""],
  ["disable-extensions", ""],
  ["disable-features", "Translate"],
  ["disable-renderer-backgrounding", ""],
  ["disable-search-engine-choice-screen", ""],
  ["disable-sync", ""],
  ["hide-crash-restore-bubble", ""],
  ["no-default-browser-check", ""],
  ["no-first-run", ""],
  ["password-store", "basic"],
]);

const listSwitches = ["disable-features", "enable-features"];

export const commandLine: Pick<CommandLine, "appendSwitch" | "hasSwitch" | "getSwitchValue"> = {
  /** The browser heeds only the last of several lists, so they are joined. */
  appendSwitch(name, value = "") {
    const earlier = listSwitches.includes(name) ? switches.get(name) : undefined;
    switches.set(name, earlier ? `${earlier},${value}` : value);
  },
  hasSwitch: (name) => switches.has(name),
  getSwitchValue: (name) => switches.get(name) ?? "",
};

export function listBrowserSwitches(): string[] {
  return [...switches].map(([name, value]) => (value ? `--${name}=${value}` : `--${name}`));
}

/** As with Electron, the browser gets what the program was started with, such as a port for tools. */
for (const argument of process.argv.slice(2)) {
  const [, name, value] = /^--([^=]+)=?(.*)$/.exec(argument) ?? [];
  if (name) commandLine.appendSwitch(name, value);
}
