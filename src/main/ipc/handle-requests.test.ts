/*
 * Registers a single handler that fails and checks the message the asking page gets: a system
 * error loses its code and path, while the app's own message stays as it is.
 */
import { expect, it, vi } from "vitest";
import { handleRequests, type PageRequestHandlers } from "./handle-requests.ts";
import { receivePageRequests } from "./testing/page-requests.ts";

const { ask } = receivePageRequests();
const saveState = vi.fn();
handleRequests({ saveState } as unknown as PageRequestHandlers<"saveStates">);

it.each([
  ["ENOSPC: no space left on device, write", "No space left on device."],
  ["EACCES: permission denied, open '/home/user/state.ss'", "Permission denied."],
  ["No Quick Save exists yet.", "No Quick Save exists yet."],
])('tells "%s" as "%s"', async (message, told) => {
  // Rejects one call only, so each case sets its own error.
  saveState.mockRejectedValueOnce(new Error(message));
  await expect(ask("saveState")).rejects.toMatchObject({ message: told });
});
