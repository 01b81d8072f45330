/*
 * Checks the toasts about pads that come and go, with ControllerInputProfile on a real toast queue
 * and fake timers. Each plugIn replaces the whole set of pads and refreshes by hand, so start with
 * its listeners and polling isn't used.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createToastQueue } from "../toasts/toast-queue.ts";
import type { ControllerDeviceDescriptor } from "./controller-descriptor.ts";
import { ControllerInputProfile } from "./controller-input-profile.ts";

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function createControllers() {
  const toasts = createToastQueue();
  let padIds: string[] = [];
  const controllers = new ControllerInputProfile({
    ...toasts,
    getActivePlatformId: () => null,
    loadControllerSettings: async () => null,
    loadControllerState: async () => ({
      connectedControllers: padIds.map(
        (id) => ({ id, isConnected: true, label: id }) as ControllerDeviceDescriptor,
      ),
      primaryControllerPresetId: "",
    }),
    loadInputMappingProfile: async () => null,
  });
  const plugIn = async (...ids: string[]) => {
    // Calling plugIn without ids unplugs everything.
    padIds = ids;
    await controllers.refreshControllerState();
  };
  const listToasts = (change: "connected" | "disconnected") =>
    toasts.store
      .getState()
      .toasts.flatMap(({ message, title }) => (title === `Controller ${change}` ? [message] : []));
  return { listToasts, plugIn };
}

test("a pad is no longer said to be away once it is back, also in another slot", async () => {
  const { listToasts, plugIn } = createControllers();
  const listMissing = () => listToasts("disconnected");
  // The first refresh sets the starting point and is told by no toast.
  await plugIn("0:Stick", "1:Pad");
  await plugIn();
  await plugIn("0:Pad");
  // "1:Pad" is back as "0:Pad", yet its toast is still there: retiring it takes effect once the
  // clock moves on.
  expect(listMissing()).toEqual(["0:Stick", "1:Pad"]);
  vi.advanceTimersByTime(2200);
  expect(listMissing()).toEqual(["0:Stick"]);
  await plugIn("0:Pad", "1:Stick");
  // One millisecond is enough here, as this toast has already been shown for over two seconds.
  vi.advanceTimersByTime(1);
  expect(listMissing()).toEqual([]);
});

test("a pad that drops again at once is no longer said to be connected", async () => {
  const { listToasts, plugIn } = createControllers();
  // An empty first refresh, so that the pads plugged in next count as arriving.
  await plugIn();
  await plugIn("0:Stick", "1:Pad");
  await plugIn("0:Stick");
  // The toast that "1:Pad" is connected is gone without the clock moving: it is dismissed, not
  // retired.
  expect([listToasts("connected"), listToasts("disconnected")]).toEqual([["0:Stick"], ["1:Pad"]]);
});
