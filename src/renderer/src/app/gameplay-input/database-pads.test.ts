/*
 * Plays entries of the controller database through the whole input path: an entry's text becomes a
 * map from inputs to the game buttons they press, a stubbed `navigator.getGamepads` holds those
 * inputs, and `GameplayInput` must report the same buttons. Besides four chosen entries, the table
 * takes those where a button that may mean Menu plays in the game. After its buttons, each pad
 * must open the menu by its own Menu input or by Select and Start.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { readControllerDatabase } from "../../../../../packages/shared/src/input/controller-database.generated.ts";
import { readPressedButtonIds } from "./emulator-input-state.ts";
import { readConnectedPads } from "./gamepads.ts";
import { GameplayInput } from "./gameplay-input.ts";
import { PadCapture } from "./pad-capture.ts";
import type { GameplayShortcutHandlers } from "./runtime-shortcuts.ts";

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** The PlayStation's buttons by the names that the database has for a pad's. */
// biome-ignore format: reads as a table
const buttonByField: Record<string, string> = {
  a: "b", b: "a", x: "y", y: "x", back: "select", start: "start",
  dpdown: "down", dpleft: "left", dpright: "right", dpup: "up",
  leftshoulder: "l", leftstick: "l3", lefttrigger: "l2",
  rightshoulder: "r", rightstick: "r3", righttrigger: "r2",
};
const browserPlatforms: Record<string, string> = {
  Linux: "Linux x86_64",
  "Mac OS X": "MacIntel",
  Windows: "Win32",
};

interface KnownPad {
  guid: string;
  menuInput: string | undefined;
  name: string;
  platform: string;
  /** The pad's inputs, each with the game's buttons that it presses. */
  played: ReadonlyMap<string, readonly string[]>;
}

const knownPads = readControllerDatabase()
  .split("\n")
  .map((line): KnownPad => {
    // A field such as `a:b2` has the name before the input. `platform` and `guide` stand among the
    // fields and are looked up by name; they have no game button, so the loop below passes them
    // over.
    const [guid = "", , name = "", ...fields] = line.split(",");
    const mappings = new Map(fields.map((field) => field.split(":") as [string, string]));
    const played = new Map<string, string[]>();
    for (const [field, input] of mappings) {
      // Two fields may name one input, which then presses both buttons; hence the lists.
      const button = buttonByField[field];
      if (button) played.set(input, [...(played.get(input) ?? []), button]);
    }
    const platform = mappings.get("platform") ?? "";
    return { guid, menuInput: mappings.get("guide"), name, platform, played };
  });

/** Where an entry plays with the button that is Menu elsewhere, or with the one that it calls Menu. */
const playingWithMenu = knownPads.filter(
  ({ menuInput = "", platform, played }) =>
    platform in browserPlatforms && (played.has("b16") || played.has(menuInput)),
);

const findPad = (guid: string, platform: string) =>
  knownPads.find((pad) => pad.guid === guid && pad.platform === platform) as KnownPad;
const ps2Adapter = "Twin USB Joystick (Vendor: 0810 Product: 0001)";
const snesClone = "USB Gamepad  (Vendor: 0079 Product: 0011)";

test.each([
  { id: ps2Adapter, ...findPad("03000000100800000100000010010000", "Linux") },
  { id: ps2Adapter, ...findPad("03000000100800000100000000000000", "Windows") },
  { id: snesClone, ...findPad("03000000790000001100000010010000", "Linux") },
  { id: snesClone, ...findPad("03000000790000001100000000000000", "Windows") },
  ...playingWithMenu.map((pad) => ({ id: `${pad.guid} ${pad.name}`, ...pad })),
])("$name on $platform plays as its entry says", ({ id, menuInput = "", platform, played }) => {
  const { hold, readGame } = createGame(id, platform);
  for (const [input, buttons] of played) {
    hold(input);
    // The input is part of the compared value so that a failure names it. Once true,
    // `isMenuOpened` stays true, which is why the opening is tested last.
    expect([input, readGame()]).toEqual([
      input,
      { isMenuOpened: false, pressed: buttons.toSorted() },
    ]);
    hold();
  }
  expect(readGame()).toEqual({ isMenuOpened: false, pressed: [] });

  const inputOf = (button: string) =>
    [...played].find(([, buttons]) => buttons.includes(button))?.[0];
  // An entry whose Menu input is also a game button can't open the menu with it, so Select and
  // Start must do it. Where one of those has no input either, the menu is expected to stay closed.
  const isMenuFree = menuInput !== "" && !played.has(menuInput);
  const opening = isMenuFree ? [menuInput] : [inputOf("select"), inputOf("start")];
  // The menu opens on the release, hence the empty `hold`.
  hold(...opening);
  hold();
  expect(readGame().isMenuOpened).toBe(!opening.includes(undefined));
});

/** A PlayStation game with the pad, whose inputs are held by the names that the database has for them. */
function createGame(id: string, platform: string) {
  let held: readonly (string | undefined)[] = [];
  let isMenuOpened = false;
  let pressed: string[] = [];
  // The pad is built anew at each read, from whatever `held` is then.
  vi.stubGlobal("navigator", {
    getGamepads: () => [createGamepad(id, platform, held)],
    platform: browserPlatforms[platform],
    userAgent: "",
  });
  const input = new GameplayInput({
    isKeyTaken: () => false,
    isPauseMenuVisible: () => false,
    onPressedMenuActions: ({ actions }) => {
      isMenuOpened ||= actions.some((it) => it.actionId === "toggleMenu" && it.pressed);
    },
    padCapture: new PadCapture(),
    readPads: readConnectedPads,
    readPointerState: () => null,
    setEmulatorInputState: async ({ inputState }) => {
      pressed = readPressedButtonIds(inputState.buttons).toSorted();
    },
    setVoicePushToTalkHeld: () => {},
    shortcutHandlers: {} as GameplayShortcutHandlers,
    showToast: () => {},
  });
  onTestFinished(() => input.follow(undefined));
  input.follow({
    controllerSettings: null,
    inputMappingProfile: null,
    session: { platformId: "ps1", runState: "running", sessionId: "1" } as RunnerActiveSession,
    temporaryCoreMappings: [],
  });
  return {
    hold(...inputs: (string | undefined)[]) {
      held = inputs;
      // 10 ms is longer than a tick of 1000 / 120 = 8.33 ms, so the new state is read at least
      // once.
      vi.advanceTimersByTime(10);
    },
    readGame: () => ({ isMenuOpened, pressed }),
  };
}

function createGamepad(id: string, platform: string, held: readonly (string | undefined)[]) {
  const isHeld = (input: string) => held.includes(input);
  // `a2` and `+a2` push axis 2 to 1, `-a2` pushes it to -1.
  const axes = Array.from({ length: 16 }, (_, index) =>
    isHeld(`-a${index}`) ? -1 : Number(isHeld(`a${index}`) || isHeld(`+a${index}`)),
  );
  const hat = ["h0.1", "h0.2", "h0.4", "h0.8"].findIndex(isHeld);
  // Off Linux a hat is a single axis: up, right, down and left become -1, -3/7, 1/7 and 5/7, and
  // at rest it is 9/7, outside the range of an axis. On Linux it is two axes, 15 for up and down
  // and 14 for left and right.
  if (platform !== "Linux") axes[9] = hat === -1 ? 9 / 7 : (hat * 4) / 7 - 1;
  else if (hat !== -1) axes[hat % 2 === 0 ? 15 : 14] = hat === 1 || hat === 2 ? 1 : -1;
  const buttons = Array.from({ length: 48 }, (_, index) => ({
    pressed: isHeld(`b${index}`),
    value: 0,
  }));
  return { axes, buttons, connected: true, id, index: 0 };
}
