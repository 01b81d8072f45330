/*
 * Drives `GameplayInput` from pads, keys and a pointer under fake timers and checks what the game,
 * the menu and the shortcuts get. `createGame` wires it to a set of held pad buttons; each `hold`
 * changes that set and lets a tick pass, so a sequence of calls is a sequence of samples. What
 * comes out gathers in `sent`, `menu`, `toasts` and the shortcut spies, and tests empty the arrays
 * in place before the step that counts. Later tests are about which player a pad serves, with and
 * without stored places. Two tests run `MacroPlayback` without the rest.
 */
import type { RunnerActiveSession, SetInputStatePayload } from "@retrovane/shared/emulation";
import {
  type ControllerControlId,
  type ControllerMacro,
  type DesktopControllerSettingsSnapshot,
  type DesktopInputMappingProfile,
  type MenuActionId,
  migrateDesktopControllerSettingsSnapshot,
} from "@retrovane/shared/input";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { createFallbackControllerSettingsSnapshot } from "../controllers/controller-input-profile.ts";
import type { DesktopToast } from "../toasts/toast-queue.ts";
import { createNeutralEmulatorInputState, readPressedButtonIds } from "./emulator-input-state.ts";
import type { Pad } from "./gamepads.ts";
import { GameplayInput } from "./gameplay-input.ts";
import type { MenuInputState } from "./input-state-reader.ts";
import { nintendo64DesktopInputMappingProfile } from "./nintendo64-input-mapping.ts";
import { PadCapture } from "./pad-capture.ts";
import { PointerInput } from "./pointer-input.ts";
import {
  MacroPlayback,
  type RuntimeMacro,
  resolveControllerRuntimeMacros,
} from "./runtime-macros.ts";

/**
 * The length of one tick at 120 Hz, about 8.33 ms; waits add 1 ms so that rounding can't leave the
 * tick out.
 */
const tickMs = 1000 / 120;
/**
 * Button indexes of the browser's standard gamepad layout. `home` is the button that the test
 * names call Menu.
 */
const [south, east, l, r, select, start, home] = [0, 1, 4, 5, 8, 9, 16];
const xbox = "Xbox (STANDARD GAMEPAD)";

let input: GameplayInput;

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  input.follow(undefined);
  vi.useRealTimers();
});

/** A game with pads whose buttons the test holds; `sent` is what the game got, `menu` what the menu did. */
function createGame({
  platformId = "gba",
  profile = null as DesktopInputMappingProfile | null,
  settings = null as DesktopControllerSettingsSnapshot | null,
} = {}) {
  const held = new Map<string, { axes?: number[]; buttons: number[] }>();
  const sent: SetInputStatePayload[] = [];
  const menu: { action: MenuActionId; controllerId: string | undefined }[] = [];
  const toasts: DesktopToast[] = [];
  const padCapture = new PadCapture();
  const pointer = new PointerInput();
  const shortcutHandlers = {
    captureScreenshot: vi.fn(),
    loadQuickState: vi.fn(),
    openCheatsPanel: vi.fn(),
    openPauseMenu: vi.fn(),
    saveQuickState: vi.fn(),
    saveReplayClip: vi.fn(),
    setRuntimeShaderPreset: vi.fn(),
    toggleAudioMuted: vi.fn(),
    toggleClipRecording: vi.fn(),
    toggleDefaultShaderPreset: vi.fn(),
  };
  let isMenuVisible = false;
  input = new GameplayInput({
    isKeyTaken: () => false,
    isPauseMenuVisible: () => isMenuVisible,
    onPressedMenuActions: ({ actions }: MenuInputState) => {
      for (const { actionId, origins, pressed } of actions) {
        if (pressed) menu.push({ action: actionId, controllerId: origins[0]?.controllerId });
      }
    },
    padCapture,
    // Reads `held` afresh at each call. Seventeen buttons reach index 16, which is `home`.
    readPads: () =>
      [...held].map(
        ([deviceId, { axes = [], buttons }]): Pad => ({
          axes,
          buttons: Array.from({ length: 17 }, (_, index) => buttons.includes(index)),
          deviceId,
          ignoredButtons: new Set(),
        }),
      ),
    readPointerState: pointer.readPointerState,
    setEmulatorInputState: async (payload) => {
      sent.push(payload);
    },
    setVoicePushToTalkHeld: vi.fn(),
    shortcutHandlers,
    showToast: (toast) => toasts.push(toast),
  });
  const follow = (runState: "paused" | "running") =>
    input.follow({
      controllerSettings: settings,
      inputMappingProfile: profile,
      session: {
        coreId: "mgba",
        platformId,
        runState,
        sessionId: "session",
      } as RunnerActiveSession,
      temporaryCoreMappings: [],
    });
  follow("running");
  return {
    hold(pad: string, buttons: number[], axes?: number[]) {
      held.set(pad, { axes, buttons });
      vi.advanceTimersByTime(tickMs + 1);
    },
    menu,
    padCapture,
    pointer,
    // Looks at the last sample sent, however old it is; before any was sent, the answer is empty.
    pressed: (player = 0) =>
      readPressedButtonIds(sent.at(-1)?.inputState.players[player]?.buttons ?? []),
    sent,
    setMenuVisible(visible: boolean) {
      // The flag changes before `follow`, so that the paused session and the visible menu are seen
      // together from the first tick on.
      isMenuVisible = visible;
      follow(visible ? "paused" : "running");
      vi.advanceTimersByTime(tickMs + 1);
    },
    shortcutHandlers,
    toasts,
    unplug(pad: string) {
      held.delete(pad);
      vi.advanceTimersByTime(tickMs + 1);
    },
  };
}

const press = (code: string, more: KeyboardEventInit = {}, target: EventTarget = window) =>
  target.dispatchEvent(
    new KeyboardEvent("keydown", { bubbles: true, cancelable: true, code, ...more }),
  );
const release = (code: string) => window.dispatchEvent(new KeyboardEvent("keyup", { code }));

test("each player's own pad reaches the game, held input every other tick, a release once", () => {
  const { hold, pressed, sent } = createGame();
  hold(`0:${xbox}`, [east]);
  hold(`1:${xbox}`, [south]);
  expect([pressed(0), pressed(1)]).toEqual([["a"], ["b"]]);
  sent.length = 0;
  vi.advanceTimersByTime(tickMs * 12);
  // Twelve ticks with a sample every other one make six, give or take one for where the count
  // starts.
  expect(sent.length).toBeGreaterThanOrEqual(5);
  expect(sent.length).toBeLessThanOrEqual(7);
  hold(`0:${xbox}`, []);
  hold(`1:${xbox}`, []);
  sent.length = 0;
  vi.advanceTimersByTime(1000);
  expect(sent).toEqual([]);
  expect(pressed(1)).toEqual([]);
});

test("keys play until they are released or the window loses the focus", () => {
  const { pressed } = createGame();
  press("KeyX");
  press("ArrowUp");
  vi.advanceTimersByTime(tickMs + 1);
  expect(pressed()).toEqual(["up", "a"]);
  release("KeyX");
  window.dispatchEvent(new Event("blur"));
  vi.advanceTimersByTime(tickMs + 1);
  expect(pressed()).toEqual([]);
});

test("each press of a key counts, also those made while the page stood still or the game pauses", () => {
  const { menu, pressed, setMenuVisible } = createGame();
  // Press and release fall between two ticks, so a reader of the current state alone would miss
  // them.
  press("Escape");
  release("Escape");
  vi.advanceTimersByTime(tickMs * 2 + 1);
  expect(menu).toEqual([{ action: "toggleMenu", controllerId: "keyboard" }]);
  press("KeyX");
  release("KeyX");
  vi.advanceTimersByTime(tickMs);
  expect(pressed()).toEqual(["a"]);
  vi.advanceTimersByTime(tickMs);
  expect(pressed()).toEqual([]);
  menu.length = 0;
  for (const code of ["ArrowDown", "ArrowDown", "ArrowDown"]) {
    press(code);
    release(code);
  }
  setMenuVisible(true);
  vi.advanceTimersByTime(tickMs * 7);
  expect(menu.map(({ action }) => action)).toEqual(["down", "down", "down"]);
});

test("Select and Start together open the menu on their release, and mean nothing else", () => {
  const { hold, menu, pressed, setMenuVisible } = createGame();
  hold("0:pad", [select]);
  expect(pressed()).toEqual(["select"]);
  hold("0:pad", [select, start]);
  // Select had already reached the game alone; as soon as Start joins, both are withdrawn.
  expect(pressed()).toEqual([]);
  menu.length = 0;
  hold("0:pad", [start]);
  expect(menu).toEqual([{ action: "toggleMenu", controllerId: "0:pad" }]);
  setMenuVisible(true);
  // Start is still held from the chord. Neither holding it on nor letting it go in the menu may
  // count as a press of its own.
  vi.advanceTimersByTime(500);
  expect(menu).toHaveLength(1);
  hold("0:pad", []);
  hold("0:pad", [select]);
  expect(menu).toHaveLength(1);
});

test("in the menu Select or Start acts when it is let go, unless the other was pressed, too", () => {
  const { hold, menu, setMenuVisible } = createGame({
    settings: createFallbackControllerSettingsSnapshot(),
  });
  const listActions = (...steps: number[][]) => {
    menu.length = 0;
    return steps.map((buttons) => {
      hold("0:pad", buttons);
      return menu.splice(0).map(({ action }) => action);
    });
  };
  // While the game runs Start is reported at once, on the press; with the menu open it waits for
  // the release.
  expect(listActions([start])).toEqual([["confirm"]]);
  setMenuVisible(true);
  expect(listActions([])).toEqual([[]]);
  expect(listActions([start], [], [])).toEqual([[], ["confirm"], []]);
  expect(listActions([select], [])).toEqual([[], ["back"]]);
  // Start goes down in the very sample in which Select is let go, which spoils both. In the next
  // line they overlap, and the release of the first is what toggles the menu.
  expect(listActions([select], [start], [])).toEqual([[], [], []]);
  expect(listActions([select], [select, start], [start], [])).toEqual([[], [], ["toggleMenu"], []]);
});

test("a pad that was switched off by holding Start chooses nothing in the menu when it is back", () => {
  const { hold, menu, setMenuVisible, unplug } = createGame();
  hold("0:pad", []);
  setMenuVisible(true);
  hold("0:pad", [start]);
  // The pad vanishes with Start down, so no release was ever seen; taking its absence for one
  // would confirm something in the menu.
  unplug("0:pad");
  hold("0:pad", []);
  expect(menu).toEqual([]);
});

test("a pad that is switched off by holding Menu pauses the game, but doesn't let it go on", () => {
  const { hold, menu, setMenuVisible, unplug } = createGame();
  hold("0:pad", [home]);
  unplug("0:pad");
  // In the game a vanished pad does count as a release of Menu. With the menu open it doesn't, or
  // the game would go on without the pad.
  expect(menu.splice(0)).toEqual([{ action: "toggleMenu", controllerId: "0:pad" }]);
  setMenuVisible(true);
  hold("0:pad", [home]);
  unplug("0:pad");
  expect(menu).toEqual([]);
});

type Outcome = "loads" | "opens the menu" | "does nothing";

// Steps are samples, each changing one player's pad. The left shoulder loads a state only if it
// goes down while Player 1 already holds Menu on the same pad. In the last case Player 2's chord
// loads nothing, yet it still keeps the release of Menu from opening the menu.
test.each<[string, Outcome, [player: number, held: number[]][]]>([
  [
    "held before",
    "opens the menu",
    [
      [0, [l]],
      [0, [l, home]],
      [0, [l]],
    ],
  ],
  [
    "pressed anew",
    "loads",
    [
      [0, [l]],
      [0, [l, home]],
      [0, [home]],
      [0, [l, home]],
      [0, []],
    ],
  ],
  [
    "of Player 2",
    "opens the menu",
    [
      [0, [home]],
      [1, [l, south]],
      [0, []],
    ],
  ],
  [
    "of Player 1 while Player 2 holds it",
    "opens the menu",
    [
      [1, [home]],
      [0, [l, south]],
      [1, []],
    ],
  ],
  [
    "of Player 2 who holds it",
    "does nothing",
    [
      [1, [home]],
      [1, [l, home]],
      [1, []],
    ],
  ],
])("Menu with a button %s %s", (_, outcome, steps) => {
  const { hold, menu, shortcutHandlers } = createGame();
  // Both pads are seen idle first, in this order, so pad 0 is Player 1 and pad 1 is Player 2
  // whatever the steps do.
  hold("0:pad", []);
  hold("1:pad", []);
  for (const [player, held] of steps) hold(`${player}:pad`, held);
  const toggles = menu.filter(({ action }) => action === "toggleMenu");
  expect(toggles).toHaveLength(outcome === "opens the menu" ? 1 : 0);
  expect(shortcutHandlers.loadQuickState).toHaveBeenCalledTimes(outcome === "loads" ? 1 : 0);
});

test("a stick that is let go while Menu is held keeps no menu from opening", () => {
  const { hold, menu } = createGame();
  hold("0:pad", [], [-1, 0]);
  // -0.58 is still beyond the 0.55 at which a stick presses a direction, so the direction is seen
  // held, then released, while Menu is down. Neither is a new press that would make it a chord.
  for (const x of [-1, -0.58, 0]) hold("0:pad", [home], [x, 0]);
  hold("0:pad", []);
  expect(menu.at(-1)).toEqual({ action: "toggleMenu", controllerId: "0:pad" });
});

test("players who press Menu together open the menu once", () => {
  const { hold, menu, setMenuVisible } = createGame();
  press("Escape");
  hold("0:pad", [home]);
  hold("1:pad", [home]);
  // This first release opens the menu. The later ones, of the second pad and of Escape, come with
  // the menu visible and would close it again if they counted.
  hold("0:pad", []);
  setMenuVisible(true);
  hold("1:pad", []);
  release("Escape");
  vi.advanceTimersByTime(tickMs + 1);
  expect(menu).toEqual([{ action: "toggleMenu", controllerId: "0:pad" }]);
});

test("on the keyboard, too, only a key that is pressed after Menu runs a shortcut", () => {
  const { hold, menu, shortcutHandlers } = createGame();
  const tap = (...codes: string[]) => {
    for (const code of codes) {
      press(code);
      vi.advanceTimersByTime(tickMs + 1);
    }
    for (const code of codes) release(code);
    vi.advanceTimersByTime(tickMs + 1);
  };
  tap("KeyQ", "Escape");
  expect(menu).toEqual([{ action: "toggleMenu", controllerId: "keyboard" }]);
  // Menu on the pad and Q on the keyboard don't combine, so letting go of the pad's Menu opens the
  // menu: that is the second entry counted below.
  hold("0:pad", [home]);
  tap("KeyQ");
  expect(shortcutHandlers.loadQuickState).not.toHaveBeenCalled();
  hold("0:pad", []);
  tap("Escape", "KeyQ");
  expect(shortcutHandlers.loadQuickState).toHaveBeenCalledOnce();
  expect(menu).toHaveLength(2);
});

test("a button that is stuck on one pad steers the menu on the others", () => {
  const { hold, menu, setMenuVisible } = createGame();
  hold("0:pad", []);
  hold("1:pad", [south]);
  setMenuVisible(true);
  menu.length = 0;
  hold("0:pad", [south]);
  expect(menu).toEqual([{ action: "confirm", controllerId: "0:pad" }]);
});

describe("what is held when the menu opens steers it only once it was let go", () => {
  const down = 13;
  type Game = ReturnType<typeof createGame>;

  // Each row gives how to hold an input down and how to let it go. The stick stays at the centre
  // for another 60 ms to count as let go, while a tick is enough for a button or a key.
  test.each<[string, (game: Game) => void, (game: Game) => void]>([
    [
      "a pedal or broken stick",
      ({ hold }) => hold("0:pad", [], [0, 1]),
      ({ hold }) => {
        hold("0:pad", [], [0, 0]);
        vi.advanceTimersByTime(60);
      },
    ],
    ["a button", ({ hold }) => hold("0:pad", [down]), ({ hold }) => hold("0:pad", [])],
    [
      "a key",
      () => {
        press("ArrowDown");
        vi.advanceTimersByTime(tickMs);
      },
      () => {
        release("ArrowDown");
        vi.advanceTimersByTime(tickMs);
      },
    ],
  ])("%s", (_, holdDown, letGo) => {
    const game = createGame();
    game.hold("1:other", []);
    holdDown(game);
    game.menu.length = 0;
    game.setMenuVisible(true);
    vi.advanceTimersByTime(1000);
    expect(game.menu).toEqual([]);
    letGo(game);
    holdDown(game);
    expect(game.menu).toMatchObject([{ action: "down" }]);
  });

  // Seven samples of 9.33 ms, about 65 ms: long enough for a position to count as the one where
  // the axis rests.
  const rest = (value: number) => Array.from({ length: 7 }, () => value);
  // The values are samples of the vertical axis, where 1 is down. Rest decides: a pedal that stays
  // at 1 has its resting place there and steers nothing, while a stick that rests at 0.3 is free
  // again, so its next push to 1 counts. The trembling stick never gets below 0.45 and stays
  // ignored.
  test.each([
    ["a pedal goes to its other end, where it rests", [-1, -0.4, 0, 0.4, ...rest(1)], []],
    ["a broken stick trembles", [0.6, 0.5, 0.7, 0.45, 0.6, 0.46, ...rest(0.6)], []],
    ["a stick is let go and soon pushed the other way", [1, 0.3, ...rest(0), -1], ["up"]],
    ["a worn one rests beside the centre", [1, ...rest(0.3), 1], ["down"]],
  ])("%s", (_, way, steers) => {
    const { hold, menu, setMenuVisible } = createGame();
    // `way[0]` is held before the menu opens, and the loop repeats it as the first sample in the
    // menu.
    hold("0:pad", [], [0, way[0] ?? 0]);
    setMenuVisible(true);
    menu.length = 0;
    for (const value of way) hold("0:pad", [], [0, value]);
    expect(menu.map(({ action }) => action)).toEqual(steers);
  });

  test("while the pad's other inputs steer at once, also in the same direction", () => {
    const { hold, menu, setMenuVisible } = createGame();
    hold("0:pad", [], [0, 1]);
    setMenuVisible(true);
    menu.length = 0;
    // The stick's push is ignored from the opening on, but that covers the stick alone, not the
    // action it stands for.
    hold("0:pad", [down], [0, 1]);
    expect(menu).toMatchObject([{ action: "down" }]);
  });

  test("also on a pad that comes later, and after its buttons were asked for", () => {
    const { hold, menu, padCapture, setMenuVisible } = createGame();
    setMenuVisible(true);
    hold("0:pad", [], [0, 1]);
    const end = padCapture.begin();
    for (const buttons of [[], [south]]) hold("0:pad", buttons, [0, 1]);
    end();
    // South is gone and the stick unmoved: the end of the capture must not make the old push look
    // new.
    hold("0:pad", [], [0, 1]);
    vi.advanceTimersByTime(1000);
    expect(menu).toEqual([]);
  });
});

test("a button that was down when the menu closed reaches the game only when it is pressed again", () => {
  const { hold, pressed, setMenuVisible } = createGame();
  setMenuVisible(true);
  hold("0:pad", [south]);
  setMenuVisible(false);
  expect(pressed()).toEqual([]);
  hold("0:pad", []);
  hold("0:pad", [south]);
  expect(pressed()).toEqual(["b"]);
});

test("a chord that opens the menu doesn't close it when Menu is let go", () => {
  const { hold, menu, setMenuVisible } = createGame();
  hold("0:pad", [home]);
  hold("0:pad", [home, l]);
  hold("0:pad", [home]);
  setMenuVisible(true);
  hold("0:pad", []);
  expect(menu).toEqual([]);
});

test("a button that was asked for steers no menu until it is pressed again, whatever is stuck", () => {
  const { hold, menu, padCapture, setMenuVisible } = createGame();
  const stuck = 3;
  hold("0:pad", [stuck], [0, 0, -1]);
  setMenuVisible(true);
  menu.length = 0;
  const end = padCapture.begin();
  hold("0:pad", [stuck], [0, 0, -1]);
  // South and the second axis are pushed during the capture. Both must stay without effect after
  // `end`, south until it was released and pressed again.
  hold("0:pad", [stuck, south], [0, 1, -1]);
  end();
  hold("0:pad", [stuck, south], [0, 0, -1]);
  hold("0:pad", [stuck], [0, 0, -1]);
  expect(menu).toEqual([]);
  hold("0:pad", [stuck, south], [0, 0, -1]);
  expect(menu).toMatchObject([{ action: "confirm" }]);
});

test("a stick that was asked for steers no menu, however slowly it is pushed from where it rests", () => {
  const { hold, menu, padCapture, setMenuVisible } = createGame();
  hold("0:pad", [], [0.1]);
  setMenuVisible(true);
  const end = padCapture.begin();
  hold("0:pad", [], [0.1]);
  // 0.45 is short of the 0.55 where a direction starts in the game, so the push is incomplete when
  // the capture ends. Its completion to 1 still belongs to what was asked for; a rest at 0.1 is
  // what makes the next push count.
  hold("0:pad", [], [0.45]);
  end();
  hold("0:pad", [], [0.45]);
  hold("0:pad", [], [1]);
  expect(menu).toEqual([]);
  hold("0:pad", [], [0.1]);
  vi.advanceTimersByTime(60);
  hold("0:pad", [], [1]);
  expect(menu).toMatchObject([{ action: "right" }]);
});

test("a pedal that was asked for steers no menu when it is back where it rests", () => {
  const { hold, menu, padCapture, setMenuVisible } = createGame();
  hold("0:pad", [], [0, -1]);
  setMenuVisible(true);
  menu.length = 0;
  const end = padCapture.begin();
  hold("0:pad", [], [0, -1]);
  hold("0:pad", [], [0, 1]);
  // A second at the far end is long enough to pass for a resting place; the way back to -1 must
  // not then read as a push upwards.
  vi.advanceTimersByTime(1000);
  hold("0:pad", [], [0, -1]);
  end();
  vi.advanceTimersByTime(1000);
  expect(menu).toEqual([]);
});

test("a key that is still down when the menu closes must be pressed again", () => {
  const { pressed, setMenuVisible } = createGame();
  setMenuVisible(true);
  press("Enter");
  vi.advanceTimersByTime(tickMs + 1);
  setMenuVisible(false);
  // A held key sends repeated keydowns, which mustn't pass for a fresh press.
  press("Enter", { repeat: true });
  vi.advanceTimersByTime(tickMs + 1);
  expect(pressed()).toEqual([]);
});

test("Enter presses the button that has the focus, and other keys still play", () => {
  const { pressed } = createGame();
  const button = document.body.appendChild(document.createElement("button"));
  // True means that no listener cancelled the keydown, so the browser can still turn Enter into a
  // click.
  expect(press("Enter", {}, button)).toBe(true);
  press("KeyX", {}, button);
  vi.advanceTimersByTime(tickMs + 1);
  expect(pressed()).toEqual(["a"]);
  button.remove();
});

test("while Menu is held the game gets releases, no presses, and its chords run once", () => {
  const { hold, menu, pressed, sent, shortcutHandlers } = createGame({
    profile: nintendo64DesktopInputMappingProfile,
  });
  hold("0:pad", [south], [1, 0]);
  expect(sent.at(-1)?.inputState.analog.left.x).toBeCloseTo(0.9);
  hold("0:pad", [home], [0, 0]);
  hold("0:pad", [home, r], [0, 0]);
  expect(pressed()).toEqual([]);
  // The release of the stick passes though Menu is down; otherwise the game would go on steering
  // with the last value of 0.9.
  expect(sent.at(-1)?.inputState.analog.left.x).toBe(0);
  vi.advanceTimersByTime(500);
  expect(shortcutHandlers.saveQuickState).toHaveBeenCalledOnce();
  // Menu goes up before the shoulder, which is still down then and must not reach the game as a
  // press.
  hold("0:pad", [r]);
  hold("0:pad", []);
  expect(pressed()).toEqual([]);
  expect(menu.map(({ action }) => action)).not.toContain("toggleMenu");
});

test("a shortcut doesn't run again when something else is pressed, too", () => {
  const { hold, shortcutHandlers } = createGame();
  hold("0:pad", [home]);
  hold("0:pad", [home, r]);
  hold("0:pad", [home, r], [-1, 0]);
  hold("0:pad", [home, r, l]);
  hold("0:pad", [home, r]);
  expect(shortcutHandlers.saveQuickState).toHaveBeenCalledOnce();
  expect(shortcutHandlers.loadQuickState).toHaveBeenCalledOnce();
});

test("while one player holds Menu the others play on", () => {
  const { hold, pressed } = createGame();
  hold("0:pad", []);
  hold("1:pad", [home]);
  hold("1:pad", [home, south]);
  hold("0:pad", [south]);
  expect([pressed(0), pressed(1)]).toEqual([["b"], []]);
});

test("a key and a button given to the pause menu open it", () => {
  const settings = createFallbackControllerSettingsSnapshot();
  settings.shortcuts = settings.shortcuts.map((it) => ({
    ...it,
    ...(it.id === "pause" && {
      keyboardTrigger: { keyId: "Digit9", kind: "singleKey" },
      trigger: { buttonId: "select", kind: "menuHeldWithButton" },
    }),
  }));
  const { hold, shortcutHandlers } = createGame({ settings });
  // No tick passes before the check: the key acts on the event itself.
  press("Digit9");
  expect(shortcutHandlers.openPauseMenu).toHaveBeenCalledTimes(1);
  hold("0:pad", [home]);
  hold("0:pad", [home, select]);
  expect(shortcutHandlers.openPauseMenu).toHaveBeenCalledTimes(2);
});

test("a long Esc leaves full screen and opens no menu; a short one does", () => {
  const { menu } = createGame();
  const hold = (repeats: number) => {
    for (let index = 0; index <= repeats; index++) {
      // The first keydown is the real one and the rest are marked as repeats, as a browser sends
      // them for a held key. Three repeats count as long, none as short.
      press("Escape", { repeat: index > 0 });
      vi.advanceTimersByTime(tickMs + 1);
    }
    release("Escape");
    vi.advanceTimersByTime(tickMs + 1);
  };
  hold(3);
  expect(menu).toEqual([]);
  hold(0);
  expect(menu).toEqual([{ action: "toggleMenu", controllerId: "keyboard" }]);
});

test.each([
  ["without stored settings", null, 0.55],
  ["with settings of an older version", {}, 0.55],
  ["with a threshold of one's own", { axisThreshold: 0.65 }, 0.65],
  ["with a deadzone that reaches further", { deadzone: 0.8 }, 0.8],
])("a stick presses a direction %s", (_when, advanced, threshold) => {
  const settings = advanced && migrateDesktopControllerSettingsSnapshot({ advanced });
  const { hold, pressed } = createGame({ settings });
  hold(`0:${xbox}`, [], [threshold - 0.01, 0]);
  expect(pressed()).toEqual([]);
  hold(`0:${xbox}`, [], [threshold, 0]);
  expect(pressed()).toEqual(["right"]);
});

test("a turbo button is chosen though another one is stuck, and fires in phases of about 50 ms", () => {
  const { hold, pressed, toasts } = createGame();
  const stuck = 7;
  hold("0:pad", [stuck, east]);
  press("Digit4");
  // Both buttons were down before the choice began, so neither is taken. East must go up and down
  // again, which sets it apart from the stuck one.
  hold("0:pad", [stuck, east]);
  hold("0:pad", [stuck]);
  expect(toasts.map(({ title }) => title)).toEqual(["Choose turbo button"]);
  hold("0:pad", [stuck, east]);
  expect(toasts.map(({ title }) => title)).toEqual(["Choose turbo button", "Turbo enabled"]);
  const phases: number[] = [];
  let last = "";
  for (let ms = 0; ms < 400; ms++) {
    vi.advanceTimersByTime(1);
    const now = pressed().join();
    if (now !== last) phases.push(ms);
    last = now;
  }
  // The first entry may only mark where watching began, so the phase after it can be cut short;
  // `slice(2)` with `index + 1` starts measuring at the second entry. The tolerance of 9 ms is a
  // little more than one tick of 8.33.
  const lengths = phases.slice(2).map((at, index) => at - (phases[index + 1] ?? 0));
  expect(lengths.length).toBeGreaterThan(4);
  for (const length of lengths) expect(Math.abs(length - 50)).toBeLessThanOrEqual(9);
});

const createCombo = (...controlIds: ControllerControlId[]): ControllerMacro => ({
  custom: true,
  delayMs: 140,
  holdMs: 34,
  id: "combo",
  maxSteps: 32,
  scope: { kind: "global" },
  steps: controlIds.map((controlId) => ({ controlId })),
  timingPresetId: "normal",
  title: "Combo",
  trigger: { buttonId: "r3", kind: "menuHeldWithButton" },
});

test("a macro started with Menu begins when Menu is released, in its own time", () => {
  const settings = createFallbackControllerSettingsSnapshot();
  settings.macros = [createCombo("faceSouth", "faceEast", "faceSouth")];
  const { hold, pressed, toasts } = createGame({ settings });
  hold("0:pad", [home]);
  hold("0:pad", [home, 11]);
  vi.advanceTimersByTime(500);
  expect(toasts.at(-1)).toMatchObject({
    message: "3 buttons will play with 140 ms spacing.",
    title: "Macro: Combo",
  });
  hold("0:pad", []);
  const presses: [number, string][] = [];
  let last = pressed().join();
  // `hold` has already let a tick pass, so the first press may have happened; it is noted at 0.
  if (last) presses.push([0, last]);
  for (let ms = 1; ms < 600; ms++) {
    vi.advanceTimersByTime(1);
    const now = pressed().join();
    if (now && now !== last) presses.push([ms, now]);
    last = now;
  }
  expect(presses.map(([, button]) => button)).toEqual(["b", "a", "b"]);
  // Each step is 34 ms held and 140 ms of pause, 174 in all, so the presses start at 0, 174 and
  // 348. A missing press falls back to -100 and fails.
  for (const [index, at] of [0, 174, 348].entries()) {
    expect(Math.abs((presses[index]?.[0] ?? -100) - at)).toBeLessThanOrEqual(10);
  }
});

// The N64 gets the stick at -0.9, the size that a full push of a real stick has there, and no
// button. On the GBA the same step presses Left and leaves the stick centred.
test.each([
  ["n64", -0.9, []],
  ["gba", 0, ["left"]],
])("a macro's stick moves on the %s: stick at %d, buttons %j", (platformId, x, buttons) => {
  const settings = createFallbackControllerSettingsSnapshot();
  settings.macros = [createCombo("leftStickLeft")];
  const [macro] = resolveControllerRuntimeMacros(settings, { coreId: "core", platformId } as never);
  const playback = new MacroPlayback();
  playback.start(macro as RuntimeMacro);
  const state = playback.apply(createNeutralEmulatorInputState());
  for (const { analog, buttons: states } of [state, ...state.players.slice(0, 1)]) {
    expect([analog.left, readPressedButtonIds(states)]).toEqual([{ x, y: 0 }, buttons]);
  }
});

test("a macro leaves out no press and no pause when the page stands still for a while", () => {
  const playback = new MacroPlayback();
  const macro = { analogTargets: [], buttonIds: ["a", "a", "x"], delayMs: 140, holdMs: 34 };
  playback.start(macro as unknown as RuntimeMacro);
  const read = () =>
    readPressedButtonIds(playback.apply(createNeutralEmulatorInputState()).buttons);
  // These are the waits between reads. A phase starts at the read that finds it, not when it was
  // due: after the 300 ms gap the release is seen, then the pause lasts 130 + 20 = 150 ms, past
  // the 140 asked for, before the second `a`. That one is still held at 20 ms and released at 40,
  // past the 34.
  const pressed = [0, 20, 300, 130, 20, 20, 20, 90, 110, 30, 30, 240].map((ms) => {
    vi.advanceTimersByTime(ms);
    return read().join();
  });
  expect(pressed).toEqual(["a", "a", "", "", "a", "a", "", "", "x", "x", "", ""]);
});

/** Gives whom each pad serves, plugged in one after the other. */
function createPlay({ hold, pressed }: ReturnType<typeof createGame>) {
  // Presses south, takes the first player who has any button held, and lets go, so that the next
  // pad starts from silence. The answer is undefined if the pad serves nobody.
  const findPlayerOf = (pad: string) => {
    hold(pad, [south]);
    const player = [0, 1, 2, 3].find((index) => pressed(index).length > 0);
    hold(pad, []);
    return player;
  };
  return (...pads: string[]) => pads.map(findPlayerOf);
}

test("pads that nobody has placed come back to their players, whichever wakes first", () => {
  const game = createGame();
  const { unplug } = game;
  const play = createPlay(game);
  expect(play("0:Mine", "1:Yours")).toEqual([0, 1]);
  for (const pad of ["0:Mine", "1:Yours"]) unplug(pad);
  // The number before the colon is the browser's slot and has changed; the name leads each pad
  // back to its player.
  expect(play("0:Yours", "1:Mine")).toEqual([1, 0]);
  unplug("0:Yours");
  // Now two pads share a name. `0:Mine` takes Player 2's free place, until `2:Yours` comes back
  // for it and moves it on to Player 3.
  expect(play("0:Mine", "1:Mine", "2:Yours", "0:Mine")).toEqual([1, 0, 1, 2]);
});

test("a pad that was charged leaves Player 1 to the one that took over", () => {
  const game = createGame();
  const play = createPlay(game);
  const [first, second] = ["0:First", "1:Second"] as const;
  expect(play(first)).toEqual([0]);
  game.unplug(first);
  expect(play(second, first, second)).toEqual([0, 1, 0]);
  game.setMenuVisible(true);
  game.setMenuVisible(false);
  expect(play(first, second)).toEqual([1, 0]);
  game.unplug(second);
  // Player 1's place is free once more and goes to the newcomer; Second then finds Player 2 taken
  // by First and becomes Player 3.
  expect(play("2:Third", second)).toEqual([0, 2]);
});

describe("pads with stored places", () => {
  const [own, friends, unused, fresh] = ["0:Own", "1:Friend's", "2:Unused", "3:Fresh"] as const;
  const settings = createFallbackControllerSettingsSnapshot();
  settings.playerAssignments = [
    { playerIndex: 0, primaryControllerId: own },
    { playerIndex: 1, primaryControllerId: friends },
  ];
  // `unused` is known but has no place, which means that it is not to be used; `fresh` is missing
  // here and so counts as new.
  settings.knownControllers = [own, friends, unused].map((id) => ({
    id,
    label: id,
    transport: "usb",
  }));
  const held = [["b"], ["b"], ["b"], ["b"]];

  test.each<[string, string[], string[], number[]]>([
    ["serve their own players in any order", [friends, own], [own], [0]],
    ["serve Player 1 when their own pad is away", [friends], [friends], [0]],
    ["serve nobody when they are not to be used", [own, unused], [unused], []],
    ["serve the next player when they are new", [own, friends, fresh], [fresh], [2]],
    ["serve the player whose own pad is away when they are new", [own, fresh], [fresh], [1]],
  ])("%s", (_, connected, pressing, players) => {
    const { hold, pressed } = createGame({ settings });
    for (const id of connected) hold(id, []);
    for (const id of pressing) hold(id, [south]);
    expect(held.map((_, index) => pressed(index).join())).toEqual(
      held.map((_, index) => (players.includes(index) ? "b" : "")),
    );
  });

  test("go on in another's place after a pause and after they slept, until the own pad is back", () => {
    const { hold, pressed, setMenuVisible, unplug } = createGame({ settings });
    const findPlayersOf = (pad: string) => {
      hold(pad, []);
      hold(pad, [south]);
      return [0, 1].filter((player) => pressed(player).length > 0);
    };
    hold(friends, []);
    setMenuVisible(true);
    setMenuVisible(false);
    expect(findPlayersOf(friends)).toEqual([0]);
    unplug(friends);
    const inAnotherSlot = friends.replace("1", "4");
    expect(findPlayersOf(inAnotherSlot)).toEqual([0]);
    hold(own, []);
    // The return of Player 1's own pad ends the substitution, and the friend's pad moves to its
    // stored place as Player 2.
    expect(findPlayersOf(inAnotherSlot)).toEqual([1]);
  });

  test("stay with their players when one is lost, which only a free one replaces", () => {
    const { hold, menu, pressed, unplug } = createGame({ settings });
    for (const id of [own, friends]) hold(id, []);
    unplug(own);
    hold(friends, [south]);
    // Player 1 lost a pad during the game. The friend's pad already serves Player 2 and stays
    // there, unlike at the start, where it fills in for an absent one.
    expect([pressed(0), pressed(1)]).toEqual([[], ["b"]]);
    hold(fresh, [south]);
    expect([pressed(0), pressed(1)]).toEqual([["b"], ["b"]]);
    hold(friends, []);
    hold(fresh, [home]);
    hold(fresh, []);
    expect(menu.at(-1)).toEqual({ action: "toggleMenu", controllerId: fresh });
  });

  test("leave Player 1 to a new one that took over while they were charged", () => {
    const game = createGame({ settings });
    const play = createPlay(game);
    expect(play(own, friends)).toEqual([0, 1]);
    game.unplug(own);
    // The own pad finds Player 1 taken by the newcomer and Player 2 by the friend's pad, so it
    // plays third until the newcomer is gone.
    expect(play(fresh, own, friends, fresh)).toEqual([0, 2, 1, 0]);
    game.unplug(fresh);
    expect(play(own, fresh)).toEqual([0, 2]);
  });
});

test("a touch is sent, released and then dropped", () => {
  const { pointer, sent } = createGame();
  pointer.setPointerState({ pressed: true, x: 32767, y: 0 });
  vi.advanceTimersByTime(tickMs + 1);
  pointer.setPointerState({ pressed: false, x: 32767, y: 0 });
  // Cleared with no tick after the release; the release must still be sent before the pointer
  // goes.
  pointer.clearPointerState();
  vi.advanceTimersByTime(200);
  const pointers = sent.map(({ inputState }) => inputState.pointer?.pressed ?? null);
  expect(pointers.filter((now, index) => now !== pointers[index - 1])).toEqual([
    null,
    true,
    false,
    null,
  ]);
});
