/*
 * Runs ControllerSettings against an in-memory settings file that a test can block, with fake
 * timers in place of the real waits between save attempts. Each of the store tests builds its own
 * file and store, loads, changes something, lets the timers run out and then compares the store's
 * state with what reached the file. The last test needs no store: it passes snapshots through the
 * functions that list and save connected inputs.
 */
import {
  type DesktopControllerSettingsSnapshot,
  migrateDesktopControllerSettingsSnapshot,
} from "@retrovane/shared/input";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createControllerSettingsChanger } from "../controllers/change-controller-settings.ts";
import type { ControllerDeviceDescriptor } from "../controllers/controller-descriptor.ts";
import { listConnectedInputs, saveConnectedInput } from "./connected-inputs.ts";
import { ControllerSettings } from "./controller-settings.ts";

// Retries wait on setTimeout, so with real timers these tests would take seconds. Failed loads and
// saves are logged through console.error, which is muted because some tests cause them on purpose.
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const pad = (id: string): ControllerDeviceDescriptor => ({
  batteryLabel: null,
  id,
  isConnected: true,
  label: id,
  layout: "generic",
  transport: "usb",
});

/** A settings file that the test can block, and what was written to it. */
function createFile(connected: ControllerDeviceDescriptor[] = []) {
  // Shared by reference: a test flips isBlocked or replaces stored in the middle of its run, and
  // the next access sees it.
  const file = {
    isBlocked: false,
    saveCount: 0,
    stored: migrateDesktopControllerSettingsSnapshot({}),
  };
  // Loading and saving both come through here, so one flag makes both fail.
  const access = async () => {
    if (file.isBlocked) throw new Error("EISDIR");
    return file.stored;
  };
  const controllerSettings = new ControllerSettings({
    changeControllerSettings: createControllerSettingsChanger({
      loadControllerSettings: access,
      refresh: async () => {},
      saveControllerSettings: async (settings) => {
        // Counted before the access that may throw, so a save that fails counts too.
        file.saveCount++;
        await access();
        file.stored = settings as DesktopControllerSettingsSnapshot;
        return file.stored;
      },
    }),
    getConnectedControllers: () => connected,
    loadControllerSettings: access,
  });
  const setDeadzone = (deadzone: number) =>
    controllerSettings.change((settings) => ({
      ...settings,
      advanced: { ...settings.advanced, deadzone },
    }));
  // state is the getter itself and has to be called anew for each check; a result kept from
  // earlier would be an old snapshot.
  return { controllerSettings, file, setDeadzone, state: controllerSettings.store.getState };
}

// The failed load leaves the store without settings, so the change is dropped rather than queued.
// The new pad isn't stored either, as the load throws before it looks for new pads.
test("nothing is changed before the settings could be read", async () => {
  const { controllerSettings, file, setDeadzone, state } = createFile([pad("0:New")]);
  file.isBlocked = true;
  await controllerSettings.load();
  setDeadzone(0.25);
  await vi.runAllTimersAsync();
  expect([state().hasLoadFailed, state().settings, file.saveCount]).toEqual([true, null, 0]);
});

test("a change that can't be stored is tried four times, kept, and goes with the next", async () => {
  const { controllerSettings, file, setDeadzone, state } = createFile();
  await controllerSettings.load();
  file.isBlocked = true;
  setDeadzone(0.25);
  // Advancing by 0 ms lets the pending promises settle without reaching the first retry, so the
  // status in between can be seen.
  await vi.advanceTimersByTimeAsync(0);
  expect(state().saveStatus).toBe("Save failed - retrying");
  await vi.runAllTimersAsync();
  expect([state().saveStatus, state().settings?.advanced.deadzone]).toEqual(["Save failed", 0.25]);

  // Only axisThreshold is changed here. That deadzone arrives in the file as well shows that the
  // earlier change was still waiting.
  file.isBlocked = false;
  controllerSettings.change((settings) => ({
    ...settings,
    advanced: { ...settings.advanced, axisThreshold: 0.65 },
  }));
  await vi.runAllTimersAsync();
  expect(state().saveStatus).toBe("Saved");
  expect(file.stored.advanced).toMatchObject({ axisThreshold: 0.65, deadzone: 0.25 });
});

test("changes made while another is stored go together, over what others changed meanwhile", async () => {
  const { controllerSettings, file, setDeadzone } = createFile();
  await controllerSettings.load();
  // Written after the load, so the store's own copy knows nothing of this macro. It survives only
  // because changes are applied to the settings handed over at saving, not to that copy.
  file.stored = { ...file.stored, macros: [{ id: "theirs" } as never] };
  for (const deadzone of [0.12, 0.18, 0.25]) setDeadzone(deadzone);
  await vi.runAllTimersAsync();
  // The first change is sent alone at once. The other two queue up behind it and go in a second
  // save: two saves for three changes.
  expect(file.saveCount).toBe(2);
  expect(file.stored).toMatchObject({ advanced: { deadzone: 0.25 }, macros: [{ id: "theirs" }] });
});

test("opening the page keeps who plays with what, and remembers a new pad", async () => {
  const connected = [pad("0:Friend's"), pad("1:Unused")];
  const { controllerSettings, file } = createFile(connected);
  file.stored = {
    ...file.stored,
    knownControllers: [pad("0:Own"), pad("1:Unused")],
    playerAssignments: [{ playerIndex: 0, primaryControllerId: "0:Own" }],
  };
  // Loading is what opens the page here; it also looks for pads that aren't known yet and stores
  // them without any change by the user.
  await controllerSettings.load();
  await vi.runAllTimersAsync();
  const inputs = listConnectedInputs(file.stored, connected);
  // The unknown pad becomes Player 2 (index 1) and doesn't take the place of "0:Own", which is
  // away but keeps Player 1.
  expect(inputs.map(({ id, playerIndex }) => [id, playerIndex])).toEqual([
    ["0:Friend's", 1],
    ["1:Unused", null],
    ["keyboard", 0],
    ["0:Own", 0],
  ]);
});

test("a pad made Player 1's backup plays; the keyboard goes on for Player 1, another pad doesn't", () => {
  const connected = [pad("0:A"), pad("1:B"), pad("2:C")];
  const change = (settings: DesktopControllerSettingsSnapshot, id: string) => {
    const input = listConnectedInputs(settings, connected).find((it) => it.id === id);
    return saveConnectedInput(settings, { ...input, playerIndex: 0, role: "backup" } as never);
  };
  // Player indexes count from 0 and are shown from 1. The order is the three pads, then the
  // keyboard.
  const inShort = (settings: DesktopControllerSettingsSnapshot) =>
    listConnectedInputs(settings, connected).map(({ playerIndex, role }) =>
      playerIndex === null ? "-" : `${playerIndex + 1} ${role}`,
    );
  const settings = migrateDesktopControllerSettingsSnapshot({
    knownControllers: connected,
    playerAssignments: [
      { backupControllerId: "keyboard", playerIndex: 0, primaryControllerId: "0:A" },
      { playerIndex: 1, primaryControllerId: "1:B" },
    ],
  });
  const withB = change(settings, "1:B");
  expect(inShort(withB)).toEqual(["1 primary", "1 backup", "-", "1 backup"]);
  const canKeyboardHaveProfile = (of: DesktopControllerSettingsSnapshot) =>
    listConnectedInputs(of, connected).find(({ id }) => id === "keyboard")?.canChooseProfile;
  // The keyboard can have a profile while it is the assigned backup, and no longer once pad B has
  // that place, though it still plays for Player 1.
  expect([settings, withB].map(canKeyboardHaveProfile)).toEqual([true, false]);
  expect(inShort(change(withB, "2:C"))).toEqual(["1 primary", "-", "1 backup", "1 backup"]);
});
