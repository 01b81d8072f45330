/*
 * Runs `WindowControls` on a fake window to check two matters of order: a pushed state against a
 * slower first answer, and closing against the work that comes before it.
 */
import type { DesktopWindowStateSnapshot } from "@retrovane/shared/window";
import { expect, test, vi } from "vitest";
import { WindowControls } from "./window-controls.ts";

function createWindow() {
  let push = (_state: DesktopWindowStateSnapshot) => {};
  const window = {
    closeWindow: vi.fn(async () => {}),
    // Differs from the state pushed below, so the test can tell which one won.
    getWindowState: async () => ({ isFocused: false, isMaximized: false }),
    minimizeWindow: async () => {},
    onWindowStateChanged: (listener: typeof push) => {
      push = listener;
      return () => {};
    },
    toggleMaximizeWindow: async () => ({ isFocused: true, isMaximized: true }),
  };
  // Wrapped, because `push` is replaced once a listener registers; returned directly, it would
  // stay the empty placeholder.
  return { push: (state: DesktopWindowStateSnapshot) => push(state), window };
}

test("a change counts for more than the late answer about what was before", async () => {
  const { push, window } = createWindow();
  const controls = new WindowControls(window);
  controls.start();
  push({ isFocused: true, isMaximized: true });
  // A timer fires after pending microtasks, so the late answer has arrived by then.
  await new Promise((resolve) => setTimeout(resolve));
  expect(controls.store.getState().isMaximized).toBe(true);
});

test("closes once what comes before is done or has failed, but not against its answer", async () => {
  const { window } = createWindow();
  const controls = new WindowControls(window);
  await controls.close(async () => false);
  expect(window.closeWindow).not.toHaveBeenCalled();

  const beforeClose = vi.fn(() => Promise.reject(new Error("The room didn't answer.")));
  // The second call comes while the first is pending: the work runs once, and its failure still
  // closes the window once.
  await Promise.all([controls.close(beforeClose), controls.close(beforeClose)]);
  expect([beforeClose, window.closeWindow].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});
