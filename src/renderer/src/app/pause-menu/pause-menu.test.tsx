/*
 * Drives the pause menu through the rendered app with a fake back end. Presses go to the menu
 * dispatcher as samples; the tests then look at the screen, the stores and the calls that reached
 * the back end. Its pause and resume normally just set runState, and the app hears of that when
 * showRunState sends a runner status, which the press helpers do after their samples. The time
 * that performance.now gives is moved by press alone, so a test decides whether a press comes too
 * soon after new content. A test begins with a fresh page and a running game.
 */
import type { CheatSet } from "@retrovane/shared/cheats";
import type { SaveStateSlot } from "@retrovane/shared/emulation";
import {
  type MenuActionId,
  migrateDesktopControllerSettingsSnapshot,
} from "@retrovane/shared/input";
import type { LibraryGameLaunchPreferencesUpdatePayload } from "@retrovane/shared/library";
import { defaultDesktopNetplayStateSnapshot } from "@retrovane/shared/netplay";
import {
  defaultDesktopAppSettingsSnapshot,
  defaultDesktopAudioVideoSettingsSnapshot,
} from "@retrovane/shared/settings";
import { act, cleanup, fireEvent, screen, within } from "@testing-library/react";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { idleRunner, playingRunner, renderApp } from "../root/testing/render-app.tsx";

/**
 * One taken and one empty slot: saving to the first has to ask, and in the second there is nothing
 * to load or delete.
 */
const slots = [
  { exists: true, slotId: "slot-1" },
  { exists: false, slotId: "slot-2" },
] as SaveStateSlot[];
const defaults = defaultDesktopAudioVideoSettingsSnapshot;
const { gameplay } = defaultDesktopAppSettingsSnapshot;
const game = { ...playingRunner.activeSession, coreId: "mgba", gameId: "game" };
const playingRoom = { ...defaultDesktopNetplayStateSnapshot, phase: "playing" };
/**
 * What the fake back end has done to the game. Setting it tells the app nothing; that takes
 * showRunState.
 */
let runState: "paused" | "running";
const showRunState = () =>
  page.tellRunnerStatus({ ...playingRunner, activeSession: { ...game, runState } });
const backEnd = {
  closeRom: vi.fn(async () => {}),
  deleteCheatSet: vi.fn(async (): Promise<CheatSet[]> => []),
  deleteSaveState: vi.fn(async () => slots),
  // On a busy machine a game would last until its first autosave.
  getAppSettings: async () => ({
    ...defaultDesktopAppSettingsSnapshot,
    gameplay: { ...gameplay, autosaveEnabled: false },
  }),
  getLibrarySnapshot: async () => ({ libraryGames: [], watchFolders: [] }),
  listCheatSets: vi.fn(async (): Promise<CheatSet[]> => []),
  listSaveStates: async () => slots,
  loadState: vi.fn(async () => {}),
  pause: vi.fn(async () => {
    runState = "paused";
  }),
  resume: vi.fn(async () => {
    runState = "running";
  }),
  saveManualCheatSet: vi.fn(async (): Promise<CheatSet[]> => []),
  saveState: vi.fn(async () => {}),
  saveVideoSettings: vi.fn(async (video) => ({ ...defaults, video })),
  setInputState: vi.fn(async () => {}),
  updateLibraryGameLaunchPreferences:
    vi.fn<(payload: LibraryGameLaunchPreferencesUpdatePayload) => Promise<void>>(),
};
let page: ReturnType<typeof renderApp>;

/** Stands still between presses, however busy the machine is. */
let nowMs = 0;

/** The keys are pressed and let go, one after the other; those in a list together. */
async function press(...keys: (MenuActionId | MenuActionId[])[]): Promise<void> {
  for (const key of keys) {
    nowMs += 250;
    await pressAtOnce(key);
  }
}

/** Before anybody can have read what is shown. */
async function pressAtOnce(...keys: (MenuActionId | MenuActionId[])[]): Promise<void> {
  // A release, which is an empty list, follows what is held: "up" and ["back", "confirm"] become
  // ["up"], [], ["back", "confirm"], []. An empty list given by a test makes two samples with
  // nothing pressed.
  for (const held of keys.flatMap((key) => [[key].flat(), []])) {
    const actions = held.map((actionId) => ({ actionId, origins: [], pressed: true }));
    const dispatch = page.application.pauseMenuActions.dispatchPressedMenuActions;
    await act(async () => dispatch({ actions, capturedAt: "" }));
    await showRunState();
  }
}
const findMenu = () => screen.queryByRole("dialog", { name: "In-game menu" });
const findToasts = () => page.application.toasts.store.getState().toasts.map(({ title }) => title);

beforeEach(async () => {
  localStorage.setItem("retrovane.desktop.firstRunNoticeSeen", "true");
  // Forgets the recorded calls but not the answers: one set with mockResolvedValue or
  // mockReturnValue lasts into later tests, which must set their own where they depend on it.
  vi.clearAllMocks();
  vi.spyOn(performance, "now").mockImplementation(() => nowMs);
  page = renderApp(backEnd);
  await screen.findByRole("main");
  runState = "running";
  await showRunState();
});
afterEach(cleanup);

// The dispatcher looks for toggleMenu first and for back before confirm, so keys pressed together
// have a single effect. The last case has the menu closed, where back and confirm do nothing.
test.each<{ keys: MenuActionId[][]; opens: boolean }>([
  { keys: [["toggleMenu"]], opens: true },
  { keys: [["toggleMenu"], ["toggleMenu"]], opens: false },
  { keys: [["toggleMenu", "confirm"]], opens: true },
  { keys: [["toggleMenu"], ["back", "confirm"]], opens: false },
  { keys: [["back"], ["confirm"]], opens: false },
])("after $keys the menu is open: $opens, and the game stands still with it", async (it) => {
  await press(...it.keys);
  expect(Boolean(findMenu())).toBe(it.opens);
  expect(runState).toBe(it.opens ? "paused" : "running");
});

test("belongs to who opened it, and leaves the buttons alone that are being mapped", async () => {
  const origins = [{ controllerId: "1:Pad", playerIndex: 1 }];
  const actions = [{ actionId: "toggleMenu" as const, origins, pressed: true }];
  const { pauseMenu, pauseMenuActions } = page.application;
  await act(async () => pauseMenuActions.dispatchPressedMenuActions({ actions, capturedAt: "" }));
  act(() => pauseMenu.openPanel("controllers"));
  screen.getByText("Player 2 · 1:Pad");
  fireEvent.click(screen.getByText("Map for this game"));
  // With the mapping dialog over the menu the dispatcher returns before it looks at these keys, so
  // they neither close the menu nor leave the dialog.
  await press("confirm", "back", "toggleMenu");
  expect(screen.getByRole("dialog", { name: /Map Buttons/ })).toBeTruthy();
});

test("opened by a shortcut it stays open, though the shortcut's button also means Confirm", async () => {
  const { pauseMenu, pauseMenuActions } = page.application;
  await act(async () => {
    pauseMenuActions.openPauseMenu();
    // Not awaited: its sample is dispatched in the same turn, before the microtask in which
    // openPauseMenu opens the menu, and so meets a closed one. Awaiting the opening first would
    // let confirm act on the menu.
    press("confirm");
  });
  expect(pauseMenu.store.getState().open).toBe(true);
});

test.each([
  ["the pad that plays in its place", [{ buttons: [], id: "Friend's" }], "Player 1 · 1:Friend's"],
  ["the keyboard", [], "Player 1 · Keyboard"],
])(
  "opened with the mouse while the own pad is away it offers to map %s",
  async (_, pads, shown) => {
    // The empty first place is that of the own pad, saved as 0:Own; the friend's sits at index 1.
    const getGamepads = () => [
      null,
      ...pads.map((it) => ({ ...it, axes: [], connected: true, index: 1 })),
    ];
    // Configurable, or the property couldn't be deleted again when the test ends, and later tests
    // would see these pads.
    Object.defineProperty(navigator, "getGamepads", { configurable: true, value: getGamepads });
    onTestFinished(() => void Reflect.deleteProperty(navigator, "getGamepads"));
    const controllerSettings = migrateDesktopControllerSettingsSnapshot({
      playerAssignments: [{ playerIndex: 0, primaryControllerId: "0:Own" }],
    });
    const { controllers, pauseMenu } = page.application;
    await act(async () => controllers.store.setState({ controllerSettings }));
    await press("toggleMenu");
    act(() => pauseMenu.openPanel("controllers"));
    screen.getByText(shown);
  },
);

test("a game that something else paused shows the menu, and goes on from there", async () => {
  runState = "paused";
  await showRunState();
  expect(findMenu()).toBeTruthy();
  // Confirm falls on Resume Game, which resumes even a game that the menu didn't pause itself.
  await press("confirm");
  expect(findMenu()).toBeNull();
  expect(runState).toBe("running");
});

test("is closed in the next game when its own has crashed", async () => {
  await press("toggleMenu");
  await page.tellRunnerStatus(idleRunner);
  await page.tellRunnerStatus({ ...playingRunner, activeSession: { ...game, sessionId: "2" } });
  expect(findMenu()).toBeNull();
});

test("a slow pause doesn't come after the end of its menu", async () => {
  let pause = () => {};
  // The pause hangs until the test resolves it. The resume waits behind it in the chain of run
  // state changes, so the back end must not see it before that.
  backEnd.pause.mockReturnValueOnce(
    new Promise<void>((resolve) => {
      pause = resolve;
    }),
  );
  await press("toggleMenu", "toggleMenu");
  expect(findMenu()).toBeNull();
  expect(backEnd.resume).not.toHaveBeenCalled();
  await act(async () => pause());
  expect(backEnd.resume).toHaveBeenCalled();
});

test("a panel that takes long to read doesn't call back a player who went on", async () => {
  let answer = (_sets: CheatSet[]) => {};
  backEnd.listCheatSets.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  // Three ups wrap from Resume Game past Close Game and Change Disc to Cheats. Its sets are still
  // being read when back closes the menu, and the late answer must neither open the panel nor
  // pause the game.
  await press("toggleMenu", "up", "up", "up", "confirm", "back");
  await act(async () => answer([]));
  await showRunState();
  expect(findMenu()).toBeNull();
  expect(runState).toBe("running");
});

test("hides while the game closes; one that can't goes on", async () => {
  backEnd.closeRom.mockRejectedValueOnce(new Error("The disk is full."));
  await press("toggleMenu", "up", "confirm");
  expect(findMenu()).toBeNull();
  // While the refusal is shown, toggleMenu does nothing. Confirm means to keep playing, which also
  // resumes the game that the menu had paused.
  await press("toggleMenu");
  await screen.findByText("The disk is full.");
  expect(findMenu()).toBeNull();
  await press("confirm");
  expect(screen.queryByText("The disk is full.")).toBeNull();
  expect(findMenu()).toBeNull();
  expect(runState).toBe("running");
});

test("asks before it saves over a slot; until then no key does anything else", async () => {
  await press("toggleMenu", "down", "confirm", "confirm");
  const question = screen.getByRole("alertdialog", { description: /^Slot 1 already has a save/ });
  expect(document.activeElement).toBe(question);
  // The question swallows down and right. The two confirms below prove it: they ask once more and
  // then save once, so neither the row nor the action has moved.
  await press("down", "right", "back");
  expect(screen.queryByRole("alertdialog")).toBeNull();
  expect(document.activeElement).toBe(findMenu());
  expect(backEnd.saveState).not.toHaveBeenCalled();
  await press("confirm", "confirm");
  expect(backEnd.saveState).toHaveBeenCalledOnce();
});

test.each([
  ["Escape only leaves the question", "keyboard", true],
  ["a pad's Menu closes the menu with the question", "0:Pad", false],
])("%s whether a slot is saved over", async (_, controllerId, staysOpen) => {
  // Up to here both cases have the question open. The origin decides the rest: from the keyboard
  // only the question goes, from a pad the whole menu is toggled, and closing it cancels the
  // question too.
  await press("toggleMenu", "down", "confirm", "confirm");
  const origins = [{ controllerId, playerIndex: 0 }];
  const actions = [{ actionId: "toggleMenu" as const, origins, pressed: true }];
  const { pauseMenuActions } = page.application;
  await act(async () => pauseMenuActions.dispatchPressedMenuActions({ actions, capturedAt: "" }));
  await showRunState();
  expect(screen.queryByRole("alertdialog")).toBeNull();
  expect(Boolean(findMenu())).toBe(staysOpen);
});

test("a press does nothing to what it can't have been meant for, as that has just appeared", async () => {
  // Five downs reach Video, and confirm opens its panel. Another confirm at the same clock time is
  // dropped; the one after press has moved the clock takes effect and saves.
  await press("toggleMenu", ...Array<MenuActionId>(5).fill("down"), "confirm");
  await pressAtOnce("confirm");
  expect(backEnd.saveVideoSettings).not.toHaveBeenCalled();
  await press("confirm");
  expect(backEnd.saveVideoSettings).toHaveBeenCalledOnce();

  // From Video six downs wrap past Close Game to Save Slots; the two confirms open it and ask
  // about slot 1.
  await press("back", "down", "down", "down", "down", "down", "down", "confirm", "confirm");
  const { saveStates } = page.application;
  await pressAtOnce("confirm");
  fireEvent.click(screen.getByRole("button", { name: "Overwrite" }), { detail: 2 });
  expect(saveStates.store.getState().pendingOverwriteSlotId).toBe("slot-1");
  // The dispatcher looks at back before it asks whether a press is too soon, so cancelling works
  // at once.
  await pressAtOnce("back");
  expect(saveStates.store.getState().pendingOverwriteSlotId).toBeUndefined();
  expect(backEnd.saveState).not.toHaveBeenCalled();
});

test.each([
  ["A", () => pressAtOnce("confirm")],
  [
    "the mouse",
    async () => {
      const [button] = screen.getAllByText("Delete");
      await act(async () => fireEvent.click(button as HTMLElement, { detail: 2 }));
    },
  ],
])("a quick second press of %s deletes no second cheat", async (_, pressAgain) => {
  const [first, ...others] = ["Lives", "Time"].map(
    (name) => ({ enabled: false, id: name, lines: [], name, type: "GB" }) as unknown as CheatSet,
  );
  backEnd.listCheatSets.mockResolvedValueOnce([first as CheatSet, ...others]);
  // The back end answers with what is left, so after the first deletion the other cheat can take
  // the place where the second press lands.
  backEnd.deleteCheatSet.mockResolvedValue(others);
  await act(async () => page.application.panelActions.openCheats());
  await press("down", "right", "confirm");
  expect(screen.queryByText("Lives")).toBeNull();
  await pressAgain();
  expect(backEnd.deleteCheatSet).toHaveBeenCalledOnce();
});

test("tells screen readers what is highlighted, and what a key does there", async () => {
  const heard: (string | null)[] = [];
  const listen = async (...keys: MenuActionId[]) => {
    await press(...keys);
    heard.push(screen.getByRole("status", { name: "Highlighted" }).textContent);
  };
  await listen("toggleMenu");
  await listen("down");
  await listen("confirm");
  await listen("down", "right");
  await listen("back");
  act(() => page.application.pauseMenu.openPanel("audio", 1));
  await listen();
  await listen("confirm");
  expect(heard).toEqual([
    "Resume Game",
    "Save Slots",
    "Slot 1: Save, Empty slot",
    "Slot 2: Load, Empty slot",
    "Save Slots",
    "Mute game audio: Off",
    "Mute game audio: On",
  ]);
});

test("loads and deletes only what there is", async () => {
  await press(
    "toggleMenu",
    "down",
    "confirm",
    "down",
    "right",
    "confirm",
    "left",
    "left",
    "confirm",
  );
  expect(backEnd.loadState).not.toHaveBeenCalled();
  expect(backEnd.deleteSaveState).not.toHaveBeenCalled();
  await press("up", "right", "confirm");
  expect(backEnd.loadState).toHaveBeenCalledOnce();
});

test("keeps the session's shader out of the settings", async () => {
  await press("toggleMenu", ...Array<MenuActionId>(5).fill("down"), "confirm");
  // Two downs reach Shader, where left picks another preset; up goes to Scaling, where right moves
  // from fit to integer. The single save carries the scaling alone, so the preset stayed with the
  // session.
  await press("down", "down", "left", "up", "right");
  expect(page.application.audioVideo.store.getState().overrides).toEqual({
    shaderPresetId: "warmBlackAndWhite",
  });
  expect(backEnd.saveVideoSettings).toHaveBeenCalledExactlyOnceWith({
    ...defaults.video,
    scaling: "integer",
  });
});

test("each press changes the game's graphics, also while the library takes its time", async () => {
  // Never settles. The three presses still step from the app default through native and balanced
  // to sharp, so a press starts from the last choice, not from the last one stored.
  backEnd.updateLibraryGameLaunchPreferences.mockReturnValue(new Promise(() => {}));
  await press("toggleMenu");
  act(() => page.application.pauseMenu.openPanel("video", 4));
  await press("right", "right", "right");
  const chosen = backEnd.updateLibraryGameLaunchPreferences.mock.calls.map(
    ([{ launchPreferences }]) => launchPreferences.graphicsProfile,
  );
  expect(chosen).toEqual(["native", "balanced", "sharp"]);
});

test("an open list has the keys alone", async () => {
  const { pauseMenu } = page.application;
  await press("toggleMenu");
  act(() => pauseMenu.openPanel("video", 2));
  const shader = screen.getByRole("combobox", { name: "Shader preset" });
  shader.focus();
  fireEvent.click(shader, { detail: 1 });
  expect(document.activeElement).toBe(shader);
  for (const key of ["ArrowDown", "Enter"]) {
    fireEvent.keyDown(shader, { code: key, key });
    // Real time passes while the key is down, which gives the menu time to react if it listened as
    // well; its row must still be 2 afterwards.
    await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
    fireEvent.keyUp(shader, { code: key, key });
  }
  expect(within(shader).getByText("Sharp pixels")).toBeTruthy();
  expect(pauseMenu.store.getState()).toMatchObject({ open: true, panelSelectionIndex: 2 });
  expect(document.activeElement).toBe(document.body); // the next arrow moves on in the menu
});

test("in a room everybody's game pauses and goes on, by the room alone", async () => {
  const { room } = page.application;
  const pause = vi.spyOn(room, "requestSessionPauseForMenu");
  const resume = vi.spyOn(room, "requestSessionResumeForMenu");
  await page.tell("desktopNetplayStateChanged", playingRoom);
  await press("toggleMenu");
  expect(screen.queryByText("Playback Speed")).toBeNull();
  // The menu is closed three times, by toggleMenu, by confirm on Resume Game and by back, and
  // opened as often, which gives three requests of either kind.
  await press("toggleMenu", "toggleMenu", "confirm", "toggleMenu", "back");
  expect([pause.mock.calls.length, resume.mock.calls.length]).toEqual([3, 3]);
  expect(backEnd.pause).not.toHaveBeenCalled();
  expect(backEnd.resume).not.toHaveBeenCalled();
});

test.each(["waitingForGuest", "checkingCompatibility", "syncingState", "recovering"])(
  "in a room that is %s the menu closes, and nobody's game goes on alone",
  async (phase) => {
    const { room } = page.application;
    const pause = vi.spyOn(room, "requestSessionPauseForMenu");
    const resume = vi.spyOn(room, "requestSessionResumeForMenu");
    await page.tell("desktopNetplayStateChanged", playingRoom);
    await press("toggleMenu");
    runState = "paused";
    await page.tell("desktopNetplayStateChanged", { ...playingRoom, phase });
    await showRunState();
    expect(findMenu()).not.toBeNull();
    // Confirm on Resume Game closes the menu, but in these phases neither the room nor the back
    // end is asked to resume.
    await press("confirm");
    expect(findMenu()).toBeNull();
    expect([resume, backEnd.resume].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);
    // Back in play, the room must not be asked for a second pause: the one call is from opening
    // the menu above.
    await page.tell("desktopNetplayStateChanged", playingRoom);
    expect(pause).toHaveBeenCalledOnce();
  },
);

test("a host whom nobody joins gets to the menu, which changes nothing in the game", async () => {
  await page.tell("desktopNetplayStateChanged", { ...playingRoom, phase: "waitingForGuest" });
  // Neither state shows the menu by itself while the host waits. Closing it resumes nothing, not
  // even the paused game, since the menu was opened without owning a pause.
  for (const state of ["paused", "running"] as const) {
    runState = state;
    await showRunState();
    expect(findMenu()).toBeNull();
    await press("toggleMenu");
    expect(findMenu()).not.toBeNull();
    await press("toggleMenu");
    expect(findMenu()).toBeNull();
  }
  expect(backEnd.resume).not.toHaveBeenCalled();
  expect(backEnd.pause).not.toHaveBeenCalled();
});

test("in a room neither pad nor mouse loads a state, and forbidden panels close", async () => {
  const { pauseMenu } = page.application;
  await press("toggleMenu", "down", "confirm");
  // The panel was open before the room became active. Save slots aren't among the blocked panels,
  // so it stays, and Load itself is refused.
  await page.tell("desktopNetplayStateChanged", { ...playingRoom, phase: "paused" });
  await press("right", "confirm");
  expect(findToasts()).toEqual(["Multiplayer is active"]);
  fireEvent.click(screen.getAllByText("Load")[0] as HTMLElement);
  expect(backEnd.loadState).not.toHaveBeenCalled();
  act(() => pauseMenu.openPanel("speed"));
  // Two samples without a key are enough: the dispatcher closes a forbidden panel whatever is
  // pressed.
  await press([]);
  expect(pauseMenu.store.getState().activePanelId).toBeUndefined();
});

test("the cheats shortcut opens the menu, and what the game refused is shown as it is stored", async () => {
  await act(async () => page.application.panelActions.openCheats());
  await showRunState();
  expect(backEnd.pause).toHaveBeenCalledOnce();
  screen.getByText("No cheats saved");

  const lines = screen.getByLabelText<HTMLTextAreaElement>("Cheat lines");
  lines.focus();
  fireEvent.click(lines, { detail: 1 });
  expect(document.activeElement).toBe(lines);
  fireEvent.change(lines, { target: { value: "010AC1D3" } });
  const cheatSet = { enabled: false, id: "1", lines: ["010AC1D3"], name: "Lives", type: "GB" };
  backEnd.saveManualCheatSet.mockRejectedValueOnce(new Error("The game refused the cheats."));
  // The set is stored although the game refused it, so the list read after the failure has to show
  // it.
  backEnd.listCheatSets.mockResolvedValue([{ ...cheatSet, source: "manual" } as CheatSet]);
  await act(async () => fireEvent.click(screen.getByText("Add Manual Cheat")));
  expect(findToasts()).toContain("Cheat save failed");
  screen.getByText("GB / 1 line");
  expect(lines.value).toBe("");
});
