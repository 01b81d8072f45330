/*
 * Plays through launching, autosaving and closing a game with the real session, save states and
 * interval autosave on a simulated back end. These three share one active session, which the back
 * end's launch sets and its close or forced stop clears. A test bends single back-end calls to
 * fail, hang or come late, moves the fake clock on, and then checks the session's store, the
 * toasts and the calls made.
 */
import {
  type RunnerActiveSession,
  type SaveStateSlot,
  unwrittenStateProblem,
  uselessStateAdvice,
} from "@retrovane/shared/emulation";
import type { LibraryGame } from "@retrovane/shared/library";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { defaultDesktopAppSettingsSnapshot } from "@retrovane/shared/settings";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DesktopToast } from "../toasts/toast-queue.ts";
import { EmulatorSession } from "./emulator-session.ts";
import { IntervalAutosave } from "./interval-autosave.ts";
import { SaveStates } from "./save-states.ts";

// Delays of many seconds pass only when a test moves the clock, so a promise that waits for one
// must not be awaited before that.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const autosave = {
  exists: true,
  previewImageUrl: null,
  slotId: "autosave",
  updatedAt: "2026-01-01T00:00:00.000Z",
} as SaveStateSlot;

/** The session with its save states, and a back end that does as it is told. */
function createPlay({ gameplay = {}, slots = [] as SaveStateSlot[], systemId = "gb" } = {}) {
  const game = { id: "game", launchPreferences: {}, systemId, title: "Night Ferry" } as LibraryGame;
  const toasts: DesktopToast[] = [];
  const showToast = (toast: DesktopToast) => toasts.push(toast);
  let activeSession: RunnerActiveSession | null = null;
  // Shared by the ordinary close and the forced stop, so after either of them no session is
  // active.
  const end = async () => {
    activeSession = null;
  };
  const backEnd = {
    closeEmulatorSession: vi.fn(end),
    closeWindow: vi.fn(async () => {}),
    copySaveStateSlotToLibrary: vi.fn(),
    deleteSaveState: vi.fn(),
    forceStopEmulatorSession: vi.fn(end),
    launchLibraryGame: vi.fn(async (): Promise<string | undefined> => {
      // The session exists from here on, before the launch's promise is resolved; tests with a
      // late launch put their delay before this call.
      activeSession = {
        coreId: "mgba",
        gameId: game.id,
        platformId: game.systemId,
        runState: "running",
        sessionId: "session",
        title: game.title,
      };
      return activeSession.sessionId;
    }),
    listSaveStates: vi.fn(async () => slots),
    loadEmulatorState: vi.fn(async () => {}),
    pauseEmulatorSession: vi.fn(),
    resumeEmulatorSession: vi.fn(),
    saveEmulatorState: vi.fn(async () => {}),
    setEmulatorInputState: vi.fn(),
  };
  const loadAppSettings = async () => ({
    ...defaultDesktopAppSettingsSnapshot,
    gameplay: { ...defaultDesktopAppSettingsSnapshot.gameplay, ...gameplay },
  });
  // Read anew at each call, so all parts see a launch, a pause or an end at once.
  const getActiveSession = () => activeSession ?? undefined;
  const saveStates = new SaveStates({
    ...backEnd,
    getActiveSession,
    loadAppSettings,
    prepareSaveStatesPanel: () => () => {},
    showToast,
  });
  const intervalAutosave = new IntervalAutosave({
    getActiveSession,
    loadAppSettings,
    saveStates,
    showToast,
  });
  const session = new EmulatorSession({
    ...backEnd,
    createNeutralInputState: vi.fn(),
    getActiveSession,
    getLibrary: () => ({ libraryGames: [game], platformFilters: defaultPlatformDescriptors }),
    // A clip is being written in all these tests, which is why the slow close below reports one.
    isWritingClip: () => true,
    loadAppSettings,
    // Connects the two halves: through this the session can have a game's autosave protected, and
    // the save states keep to it.
    protectAutosaveOf: (gameId) => saveStates.protectAutosaveOf(gameId),
    refreshRunnerStatusSnapshot: async () => ({
      activeSession,
      detail: "",
      phase: "ready",
      supportedPlatformIds: [],
    }),
    runtimePlatform: "linux",
    saveExitAutosaveIfNeeded: saveStates.saveExitAutosaveIfNeeded,
    showToast,
    updatePlaybackSpeed: vi.fn(),
  });
  const setRunState = (runState: "paused" | "running") => {
    // A new object takes the old one's place, with the same sessionId, so it is still the same
    // game to whoever compares ids.
    if (activeSession) activeSession = { ...activeSession, runState };
    // Nothing else tells the interval autosave about the session, so a test that needs it has to
    // call this after the launch.
    intervalAutosave.followSession(getActiveSession());
  };
  return { backEnd, intervalAutosave, saveStates, session, setRunState, toasts };
}

test("asks before it resumes, launches once for many clicks, and goes on from the autosave", async () => {
  const { backEnd, session } = createPlay({ slots: [autosave] });
  // Two clicks at once test the time in which the save states are still being listed; the third
  // click comes when the question is already open.
  await Promise.all([session.playLibraryGame("game"), session.playLibraryGame("game")]);
  await session.playLibraryGame("game");
  expect(session.store.getState()).toMatchObject({
    pendingAutosaveResume: { libraryGameId: "game", title: "Night Ferry" },
    pendingLaunchGameId: "game",
  });
  expect(backEnd.launchLibraryGame).not.toHaveBeenCalled();
  // The dialog's button can be pressed twice as well; the second press must neither launch nor
  // load again.
  await Promise.all([session.resumeAutosaveLaunch("game"), session.resumeAutosaveLaunch("game")]);
  expect(backEnd.launchLibraryGame).toHaveBeenCalledOnce();
  expect(backEnd.loadEmulatorState).toHaveBeenCalledExactlyOnceWith("session", "autosave");
  expect(session.store.getState()).toMatchObject({
    pendingAutosaveResume: undefined,
    pendingLaunchGameId: undefined,
  });
});

test("always asks when the game has saved by itself since its autosave", async () => {
  // With "always" an autosave is otherwise resumed unasked, as the following tests rely on. An
  // autosave older than the game's own save is the exception.
  const { backEnd, session } = createPlay({
    gameplay: { resumeBehavior: "always" },
    slots: [{ ...autosave, isOlderThanGameSave: true }],
  });
  await session.playLibraryGame("game");
  expect(session.store.getState().pendingAutosaveResume?.isOlderThanGameSave).toBe(true);
  expect(backEnd.launchLibraryGame).not.toHaveBeenCalled();
});

test("an autosave that didn't load is kept until the user saves or loads, who is told so", async () => {
  const { backEnd, intervalAutosave, saveStates, session, setRunState } = createPlay({
    gameplay: { resumeBehavior: "always" },
    slots: [autosave],
  });
  // Says nothing about the state itself being useless, so the autosave may still be good and must
  // not be overwritten.
  backEnd.loadEmulatorState.mockRejectedValueOnce(new Error("Its core is missing."));
  await session.playLibraryGame("game");
  expect(session.store.getState().launchErrorMessage).toBe(
    "Its core is missing. Meanwhile your place in the game isn't kept.",
  );
  setRunState("running");
  // Two minutes of play with no save show that the interval autosave holds back, too.
  await vi.advanceTimersByTimeAsync(120_000);
  expect(backEnd.saveEmulatorState).not.toHaveBeenCalled();
  // Saving by hand ends the protection: the close right after it writes the autosave again, as the
  // second call shows.
  await saveStates.saveState("session", "slot-1");
  await session.closeSession("session");
  expect(backEnd.saveEmulatorState.mock.calls).toEqual([
    ["session", "slot-1"],
    ["session", "autosave"],
  ]);
  intervalAutosave.followSession(undefined);
});

test("an autosave that no longer fits the game's core gives way to the next", async () => {
  const { backEnd, session } = createPlay({
    gameplay: { resumeBehavior: "always" },
    slots: [autosave],
  });
  // The advice within the message is what differs from the test before: such a state can't be used
  // again, so nothing is gained by keeping it.
  const refusal = `This was saved with another core. ${uselessStateAdvice}`;
  backEnd.loadEmulatorState.mockRejectedValueOnce(new Error(refusal));
  await session.playLibraryGame("game");
  expect(session.store.getState().launchErrorMessage).toBe(refusal);
  // Writes the autosave although the user has neither saved nor loaded since the launch.
  await session.closeSession("session");
  expect(backEnd.saveEmulatorState).toHaveBeenCalledExactlyOnceWith("session", "autosave");
});

test("a game closed before its autosave was loaded is closed, and can be played anew", async () => {
  const { backEnd, session, toasts } = createPlay({
    gameplay: { resumeBehavior: "always" },
    slots: [autosave],
    systemId: "gamecube",
  });
  const launching = session.playLibraryGame("game");
  // Long enough for the game to be launched, but not for its autosave to be loaded.
  await vi.advanceTimersByTimeAsync(500);
  await session.closeSession("session");
  // Starts while the first launch is still unfinished, so it must not be taken for another click
  // on that one.
  const launchingAgain = session.playLibraryGame("game");
  await vi.advanceTimersByTimeAsync(5000);
  await Promise.all([launching, launchingAgain]);
  expect(toasts).toEqual([]);
  expect(backEnd.launchLibraryGame).toHaveBeenCalledTimes(2);
  // Two launches but one load: the first launch gives up its load without an error once its game
  // is closed.
  expect(backEnd.loadEmulatorState).toHaveBeenCalledOnce();
});

test("autosaves a game that is paused again and again", async () => {
  const { backEnd, intervalAutosave, session, setRunState } = createPlay();
  await session.playLibraryGame("game");
  // Seven stretches of 10 seconds make 70 seconds of play, none of them long enough by itself. The
  // single autosave shows that the time before a pause is counted on and not begun anew.
  for (let pause = 0; pause < 7; pause++) {
    setRunState("running");
    await vi.advanceTimersByTimeAsync(10_000);
    setRunState("paused");
  }
  expect(backEnd.saveEmulatorState).toHaveBeenCalledExactlyOnceWith("session", "autosave");
  intervalAutosave.followSession(undefined);
});

test("a game that refuses to close stays open and says why; closing it anyway ends the runner", async () => {
  const { backEnd, session, toasts } = createPlay();
  await session.playLibraryGame("game");
  // The autosave succeeds here and the close itself fails, so closing anyway has nothing gentler
  // left than to stop the runner.
  backEnd.closeEmulatorSession.mockRejectedValueOnce(new Error("The disk is full."));
  await session.closeSession("session");
  expect(session.store.getState().closeProblem).toMatchObject({
    kind: "refused",
    message: "The disk is full.",
  });
  expect(backEnd.forceStopEmulatorSession).not.toHaveBeenCalled();
  await session.closeAnyway();
  expect(backEnd.forceStopEmulatorSession).toHaveBeenCalledOnce();
  expect(toasts.at(-1)?.title).toBe("Core stopped");
});

// Both ways of closing run through the same steps; they differ in what is called, and in whether
// the window has to go at the end.
test.each([
  { closesWindow: false, name: "game" },
  { closesWindow: true, name: "window" },
])(
  "a full disk keeps the $name open until the user gives up the autosave, and then the rest",
  async ({ closesWindow }) => {
    const { backEnd, session, toasts } = createPlay();
    await session.playLibraryGame("game");
    // The session has to tell this failure from others, because here going on with the close would
    // lose the player's place.
    backEnd.saveEmulatorState.mockRejectedValueOnce(
      new Error(`${unwrittenStateProblem}: no space left on device.`),
    );
    if (closesWindow) expect(await session.beforeWindowClose()).toBe(false);
    else await session.closeSession("session");
    const refusal = { closesWindow, kind: "refused", sessionId: "session" };
    expect(session.store.getState().closeProblem).toMatchObject({ ...refusal, unwritten: "place" });
    // The question comes before the runner is asked to close, so the game can still go on.
    expect(backEnd.closeEmulatorSession).not.toHaveBeenCalled();

    backEnd.closeEmulatorSession.mockRejectedValueOnce(new Error("The disk is full."));
    // The first consent covers the autosave alone. The ordinary close still runs, and when that
    // fails as well, a second question asks about the game's own saves.
    await session.closeAnyway();
    expect(session.store.getState().closeProblem).toMatchObject({ ...refusal, unwritten: "saves" });
    session.keepPlaying(); // until there is room again
    // Keeping on playing takes the consent back: the next close tries the autosave again, and asks
    // again if it fails.
    backEnd.saveEmulatorState.mockRejectedValueOnce(
      new Error(`${unwrittenStateProblem}: no space left on device.`),
    );
    if (closesWindow) await session.beforeWindowClose();
    else await session.closeSession("session");
    await session.closeAnyway();
    expect(session.store.getState().closeProblem).toBeUndefined();
    expect(backEnd.closeWindow).toHaveBeenCalledTimes(closesWindow ? 1 : 0);
    // The last close went through in the ordinary way, so at no point did the runner have to be
    // stopped by force.
    expect(backEnd.forceStopEmulatorSession).not.toHaveBeenCalled();
    expect(toasts).toEqual([]);
  },
);

test.each([{ closesWindow: false }, { closesWindow: true }])(
  "a game stands still from its exit autosave on, without its menu; closes the window: $closesWindow",
  async ({ closesWindow }) => {
    const { backEnd, session } = createPlay();
    await session.playLibraryGame("game");
    const steps: string[] = [];
    // Notes the step together with the state at that moment: if isClosing were not yet set, the
    // entry would read "paused below the menu" and fail the comparison.
    const note = (step: string) => async () => {
      steps.push(session.store.getState().isClosing ? step : `${step} below the menu`);
    };
    backEnd.pauseEmulatorSession.mockImplementation(note("paused"));
    backEnd.saveEmulatorState.mockImplementation(note("saved"));
    await (closesWindow ? session.beforeWindowClose() : session.closeSession("session"));
    // The order counts: a game that ran on while its state was written would get ahead of its own
    // autosave.
    expect(steps).toEqual(["paused", "saved"]);
    expect(session.store.getState().isClosing).toBe(false);
  },
);

test("a game that closes slowly says so until it is closed", async () => {
  const { backEnd, session } = createPlay();
  await session.playLibraryGame("game");
  const { closeEmulatorSession } = backEnd;
  // Keeps the original close, which clears the active session, so the late one can still end the
  // game.
  const close = closeEmulatorSession.getMockImplementation();
  closeEmulatorSession.mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 20_000));
    await close?.();
  });
  const closed = session.closeSession("session");
  // After 3.1 of the 20 seconds the slow close must have been reported, with nothing having
  // failed.
  await vi.advanceTimersByTimeAsync(3100);
  expect(session.store.getState().closeProblem).toMatchObject({
    isWritingClip: true,
    kind: "slow",
  });
  // Brings the clock to 20.1 seconds, just past the end of the close.
  await vi.advanceTimersByTimeAsync(17_000);
  await closed;
  expect(session.store.getState().closeProblem).toBeUndefined();
  expect(backEnd.forceStopEmulatorSession).not.toHaveBeenCalled();
});

test("a launch that was stopped on its way closes the game without an autosave", async () => {
  const { backEnd, session } = createPlay();
  const launch = backEnd.launchLibraryGame.getMockImplementation();
  backEnd.launchLibraryGame.mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    return launch?.();
  });
  const launched = session.playLibraryGame("game");
  await vi.advanceTimersByTimeAsync(100);
  // Stops at 100 ms a launch that takes 500. The game counts as no longer pending at once, though
  // the back end can't be called back.
  session.stopPendingLaunch();
  expect(session.store.getState().pendingLaunchGameId).toBeUndefined();
  await vi.advanceTimersByTimeAsync(500);
  await launched;
  // When the launch does arrive, its session is closed by its id; there is no place in the game
  // worth an autosave yet.
  expect(backEnd.closeEmulatorSession).toHaveBeenCalledExactlyOnceWith("session");
  expect(backEnd.saveEmulatorState).not.toHaveBeenCalled();
});

test("a launch that was stopped while it waited for another neither plays nor closes the next", async () => {
  const { backEnd, session } = createPlay();
  const launch = backEnd.launchLibraryGame.getMockImplementation();
  backEnd.launchLibraryGame.mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    return launch?.();
  });
  const launches = [];
  // Clicks at 0, 100 and 200 ms, each stopping the one before. The first launch is already with
  // the back end, the second waits for it and is stopped while waiting, and the third is the one
  // that plays.
  for (let clicks = 0; clicks < 3; clicks++) {
    session.stopPendingLaunch();
    launches.push(session.playLibraryGame("game"));
    await vi.advanceTimersByTimeAsync(100);
  }
  await vi.advanceTimersByTimeAsync(500);
  await Promise.all(launches);
  // The first and the third launch reach the back end, and only the first one's game has to be
  // closed; the second must do neither.
  expect(backEnd.launchLibraryGame).toHaveBeenCalledTimes(2);
  expect(backEnd.closeEmulatorSession).toHaveBeenCalledOnce();
});

test("a stopped launch leaves a game alone that has begun in its place", async () => {
  const { backEnd, session } = createPlay();
  const launch = backEnd.launchLibraryGame.getMockImplementation();
  backEnd.launchLibraryGame.mockImplementationOnce(async () => {
    // The stop falls within the launch, and another session becomes active before the launch
    // returns its own id. As the two ids differ, closing would hit the wrong game.
    session.stopPendingLaunch();
    await launch?.(); // as a room does
    return "an earlier session";
  });
  await session.playLibraryGame("game");
  expect(backEnd.closeEmulatorSession).not.toHaveBeenCalled();
});

test("a launch that was stopped while it looked for an autosave asks nothing", async () => {
  const { backEnd, session } = createPlay();
  // Stops the launch while the list is being read, then still hands over an autosave that would
  // normally raise the question.
  backEnd.listSaveStates.mockImplementationOnce(async () => {
    session.stopPendingLaunch();
    return [autosave];
  });
  await session.playLibraryGame("game");
  expect(session.store.getState().pendingAutosaveResume).toBeUndefined();
  // The stopped launch leaves nothing behind that blocks the next. This time the list is empty, so
  // the game starts without a question.
  await session.playLibraryGame("game");
  expect(backEnd.launchLibraryGame).toHaveBeenCalledOnce();
});

test("a quick load waits for the first quick save before it looks for it", async () => {
  const { backEnd, saveStates, session, toasts } = createPlay();
  await session.playLibraryGame("game");
  const slots: SaveStateSlot[] = [];
  // The list is filled only when the save is done, so a load that looked at once would find no
  // quick save.
  backEnd.listSaveStates.mockImplementation(async () => slots);
  backEnd.saveEmulatorState.mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    slots.push({ ...autosave, slotId: "quick-save" });
  });
  const saved = [
    saveStates.saveQuickStateForActiveSession(),
    saveStates.saveQuickStateForActiveSession(),
  ];
  const loaded = saveStates.loadQuickStateForActiveSession();
  await vi.advanceTimersByTimeAsync(500);
  await Promise.all([...saved, loaded]);
  // The second press, made while the first save was being written, doesn't write again.
  expect(backEnd.saveEmulatorState).toHaveBeenCalledOnce();
  expect(toasts.at(-1)?.title).toBe("Quick Load complete");
});

// Known failures get a sentence of their own, and a message of 241 characters gives way to a
// general one. A short message that is already readable is passed on unchanged.
test.each([
  { error: "Library game not found: x", says: "That game is no longer in your library." },
  {
    error: "Core binary not found for retro/gb: /cores",
    says: "Game Boy support is not installed in this build.",
  },
  { error: "x".repeat(241), says: "Game could not be launched. Please try again." },
  { error: "It needs a BIOS: see Settings > BIOS.", says: "It needs a BIOS: see Settings > BIOS." },
])("a failed launch says: $says", async ({ error, says }) => {
  const { backEnd, session, toasts } = createPlay();
  backEnd.launchLibraryGame.mockRejectedValueOnce(new Error(error));
  await session.playLibraryGame("game");
  expect(session.store.getState()).toMatchObject({
    launchErrorMessage: says,
    pendingLaunchGameId: undefined,
  });
  // The last row alone speaks of a BIOS, and so it alone expects the other title.
  const title = says.includes("BIOS") ? "BIOS required" : "The game didn't start";
  expect(toasts).toMatchObject([{ message: says, title, tone: "danger" }]);
});

test("the window goes after its game, at the latest after eight seconds", async () => {
  const { backEnd, session } = createPlay();
  await session.playLibraryGame("game");
  // Neither promise ever settles, so only the session's own time limit can let the window go.
  backEnd.saveEmulatorState.mockReturnValue(new Promise(() => {}));
  backEnd.closeEmulatorSession.mockReturnValue(new Promise(() => {}));
  const mayClose = session.beforeWindowClose();
  await vi.advanceTimersByTimeAsync(8000);
  expect(await mayClose).toBe(true);
});

test("the window stays, and asks, while the game can't keep what it saved", async () => {
  const { backEnd, session } = createPlay();
  await session.playLibraryGame("game");
  backEnd.closeEmulatorSession.mockRejectedValueOnce(new Error("The disk is full."));
  // A refusal holds the window, unlike the mere silence in the test before, as here there is
  // something to tell the user.
  expect(await session.beforeWindowClose()).toBe(false);
  expect(session.store.getState().closeProblem).toMatchObject({ message: "The disk is full." });
  await session.closeAnyway();
  // The session remembers that the window was to close, so closing the game anyway closes the
  // window as well.
  expect(backEnd.closeWindow).toHaveBeenCalledOnce();
});
