/*
 * Runs a real `SettingsDialog` on stubbed services to pin down where a failure is told: on its
 * page, in a toast, or nowhere. A promise that a test can fail by hand decides whether the failure
 * comes before or after the page is left. Messages are read from the dialog's store, toasts from
 * the recorded calls of `showToast`.
 */
import { expect, test, vi } from "vitest";
import { SettingsDialog } from "./settings-dialog.ts";

function createDialog() {
  const showToast = vi.fn();
  const dialog = new SettingsDialog({
    getAppVersion: async () => "1.2.3",
    // Each `open` meets this rejection and has to swallow it, since vitest fails a run on
    // unhandled rejections.
    getDesktopServiceConfigurationSnapshot: () => Promise.reject(new Error("gone")),
    showToast,
  });
  // The executor below runs synchronously, so the placeholder is already replaced when `fail` is
  // returned.
  let fail = () => {};
  const promise = new Promise<void>((_, reject) => {
    fail = () => reject(new Error("The disk is full."));
  });
  return { dialog, fail, promise, showToast };
}

const readError = (dialog: SettingsDialog) => dialog.store.getState().errorMessage;

test("opens where it was left, or where it is told to", () => {
  const { dialog } = createDialog();
  const { store } = dialog;
  dialog.open();
  expect(store.getState()).toMatchObject({ isOpen: true, pageId: "library" });
  dialog.selectPage("gameplay");
  dialog.close();
  dialog.open();
  expect(store.getState()).toMatchObject({ isOpen: true, pageId: "gameplay" });
  dialog.open("about");
  expect(store.getState().pageId).toBe("about");
});

test("a failed save stands on its page, and is a toast once that was left", async () => {
  for (const leave of [undefined, "close", "selectPage"] as const) {
    const { dialog, fail, promise, showToast } = createDialog();
    dialog.open("clips");
    const saved = dialog.save(
      () => promise,
      () => "Clip settings could not be saved.",
    );
    // `close` ignores the argument. Either way the visit count has moved on before the save fails.
    if (leave) dialog[leave]("about");
    fail();
    expect(await saved).toBe(false);
    const message = "Clip settings could not be saved.";
    expect(readError(dialog)).toBe(leave ? null : message);
    expect(showToast.mock.calls).toEqual(
      leave ? [[{ message, title: "Not saved", tone: "danger" }]] : [],
    );
  }
});

test("a failure that nobody had time to read is told again outside", async () => {
  const { dialog, showToast } = createDialog();
  const fail = () =>
    dialog.save(
      () => Promise.reject(new Error()),
      () => "Clip settings could not be saved.",
    );
  // Fake timers also replace `Date.now`, by which the dialog measures reading time: 300 ms is
  // below its 1500 ms, 3000 ms is above.
  vi.useFakeTimers();
  dialog.open("clips");
  await fail();
  vi.advanceTimersByTime(300);
  dialog.close();
  expect(showToast).toHaveBeenCalledOnce();
  dialog.open();
  await fail();
  vi.advanceTimersByTime(3000);
  dialog.close();
  expect(showToast).toHaveBeenCalledOnce();
  vi.useRealTimers();
});

test("what couldn't be read is told only on its page, until the next change", async () => {
  const { dialog, fail, promise, showToast } = createDialog();
  dialog.open("clips");
  const loaded = dialog.load(() => promise, "Clip settings could not be loaded.");
  fail();
  await loaded;
  expect(readError(dialog)).toBe("Clip settings could not be loaded.");
  await dialog.save(
    async () => {},
    () => "",
  );
  expect(readError(dialog)).toBeNull();
  // The promise is already rejected, but its handlers run as microtasks, so `close` still comes
  // first.
  const read = dialog.load(() => promise, "Clip settings could not be loaded.");
  dialog.close();
  await read;
  expect(readError(dialog)).toBeNull();
  expect(showToast).not.toHaveBeenCalled();
});
