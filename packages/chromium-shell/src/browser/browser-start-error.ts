const remedies: [sign: RegExp, remedy: string][] = [
  [
    /platform failed to initialize/i,
    "There is no display. Start it on a desktop; DISPLAY or WAYLAND_DISPLAY must name one that runs.",
  ],
  [
    /no usable sandbox|suid sandbox/i,
    "The browser can't protect you with its sandbox here. Install the package chromium-sandbox, or let users create namespaces.",
  ],
];

const otherRemedy =
  "Install Chromium, Chrome or Edge, or name its program in RETROVANE_BROWSER_PATH.";

/** There is no window, and why the browser's own words may tell. The message says what to do. */
export class BrowserStartError extends Error {
  constructor(problem: string, words = "") {
    const remedy = remedies.find(([sign]) => sign.test(words))?.[1];
    super(remedy ?? `${problem} ${otherRemedy}\n${words}`.trim());
  }
}
