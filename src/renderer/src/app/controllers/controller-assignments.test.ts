/*
 * Runs ControllerAssignments with the real createControllerSettingsChanger on a slow back end held
 * in a variable. The tests check that overlapping changes are neither lost nor saved more often
 * than needed, when the user is told, and that a failed change disappears again. What is shown is
 * read before the promises are awaited, what is stored after.
 */
import type { DesktopControllerSettingsSnapshot } from "@retrovane/shared/input";
import { expect, test, vi } from "vitest";
import { createControllerSettingsChanger } from "./change-controller-settings.ts";
import { ControllerAssignments } from "./controller-assignments.ts";
import type { ControllerDeviceDescriptor } from "./controller-descriptor.ts";

/** A back end that takes its time, and two equal pads. */
function createAssignments() {
  // Null makes both the changer and readSettings start from the default settings.
  let stored: DesktopControllerSettingsSnapshot | null = null;
  // Resolves in a later turn of the event loop, so that calls made in one turn overlap with the
  // loading and saving.
  const later = () => new Promise((resolve) => setTimeout(resolve));
  const saveControllerSettings = vi.fn(async (settings) => {
    await later();
    stored = settings;
    return stored;
  });
  const showToast = vi.fn();
  const assignments = new ControllerAssignments({
    changeControllerSettings: createControllerSettingsChanger({
      loadControllerSettings: async () => {
        // Taken before the wait: a load that begins while a save is under way gives the older
        // record. Without the changer's queue, the later save would then overwrite the earlier
        // one.
        const settings = stored;
        await later();
        return settings;
      },
      refresh: async () => {},
      saveControllerSettings,
    }),
    getConnectedControllers: () =>
      ["0:Pad", "1:Pad"].map((id) => ({ id }) as ControllerDeviceDescriptor),
    getControllerSettings: () => stored,
    showToast,
  });
  return { assignments, getStored: () => stored, saveControllerSettings, showToast };
}

test("changes made while another is stored are all kept, those of the sticks in one save", async () => {
  const { assignments, getStored, saveControllerSettings } = createAssignments();
  // These can be taken off the object because they are arrow functions in fields and keep their
  // this.
  const { assignKeyboardBackup, assignPlayerController, setControllerAdvancedSettings } =
    assignments;
  // Five calls in one turn lead to three saves: one for the player, one for the three stick
  // changes and one for the keyboard. The stick's 0.9 is replaced by 0.7 before it is ever stored.
  const changes = Promise.all([
    assignPlayerController(0, "1:Pad"),
    setControllerAdvancedSettings({ leftStickSensitivity: 0.9 }),
    setControllerAdvancedSettings({ leftStickSensitivity: 0.7 }),
    setControllerAdvancedSettings({ leftStickSensitivityLinked: false }),
    assignKeyboardBackup(1, true),
  ]);
  // Nothing is stored at this point, so this holds the pending changes alone on top of the
  // defaults.
  const shownAtOnce = assignments.readSettings();
  await changes;
  expect(saveControllerSettings).toHaveBeenCalledTimes(3);
  expect(getStored()).toEqual(shownAtOnce);
  expect(getStored()).toMatchObject({
    advanced: { leftStickSensitivity: 0.7, leftStickSensitivityLinked: false },
    playerAssignments: [
      { primaryControllerId: "1:Pad" },
      { backupControllerId: "keyboard", primaryControllerId: "0:Pad" },
      { primaryControllerId: null },
      { primaryControllerId: null },
    ],
  });
  // Nothing may stay pending, or it would go on covering later settings.
  expect(assignments.store.getState()).toEqual({ advancedChanges: {}, assignments: [] });
});

test("only a player who gets another controller is told so", async () => {
  const { assignments, showToast } = createAssignments();
  // With both pads free, the first one already belongs to the first player, so this assignment
  // changes nothing that is worth telling.
  await assignments.assignPlayerController(0, "0:Pad");
  expect(showToast).not.toHaveBeenCalled();
  await assignments.assignPlayerController(0, "1:Pad");
  expect(showToast).toHaveBeenCalledExactlyOnceWith({
    message: "Player 1 input updated.",
    title: "Controller updated",
    tone: "success",
  });
});

test("a stick's change that can't be stored is told and taken back, and the next one counts", async () => {
  const { assignments, getStored, saveControllerSettings, showToast } = createAssignments();
  // Only the first save fails; the next one uses the slow back end again.
  saveControllerSettings.mockRejectedValueOnce(new Error("full"));
  vi.spyOn(console, "error").mockImplementationOnce(() => {});
  const failing = assignments.setControllerAdvancedSettings({ leftStickSensitivity: 0.5 });
  expect(assignments.readSettings().advanced.leftStickSensitivity).toBe(0.5);
  await failing;
  expect(showToast).toHaveBeenCalledExactlyOnceWith({
    message: "Controller feel could not be saved.",
    title: "Controller update failed",
    tone: "danger",
  });
  // Back at the default of 1, since nothing was ever stored.
  expect(assignments.readSettings().advanced.leftStickSensitivity).toBe(1);
  await assignments.setControllerAdvancedSettings({ leftStickVerticalSensitivity: 1.2 });
  // The 0.5 that failed must not slip in with the next save.
  expect(getStored()?.advanced).toMatchObject({
    leftStickSensitivity: 1,
    leftStickVerticalSensitivity: 1.2,
  });
});
