/*
 * Tests which failures the bridge reports to the main process and what a report says. Requests
 * fail through the fake's invoke, and errors of the page are dispatched on the window, where the
 * handlers are registered once for all tests. Reports travel through the same invoke, so failWith
 * collects them there.
 */
import type { DesktopPreloadIssueReport } from "@retrovane/shared/observability";
import { beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import {
  createDesktopPreloadIssueReport,
  registerDesktopPreloadErrorReporting,
  summarizeDesktopSentryPayload,
} from "./failure-report.ts";
import { invokeDesktopIpc } from "./invoke.ts";
import { ipcRenderer } from "./testing/fake-shell.ts";

vi.mock("electron", () => import("./testing/fake-shell.ts"));

let reports: DesktopPreloadIssueReport[];

beforeAll(() => registerDesktopPreloadErrorReporting());
beforeEach(() => {
  reports = [];
});

/** Every request fails with this error; reports can't be delivered either. */
function failWith(error: unknown): void {
  // The report is noted before the throw, so a test sees what was sent although the delivery
  // fails.
  ipcRenderer.invoke.mockImplementation(async (channel, report) => {
    if (channel === "retrovane:report-desktop-preload-issue") {
      reports.push(report as DesktopPreloadIssueReport);
    }
    throw error;
  });
}

const prefix = "Error invoking remote method 'retrovane:load-rom': Error: ";

// Reported are faults of the connection itself: no handler, a payload that can't be cloned,
// something destroyed. A handler's own refusal, like the one about the replay buffer, is an
// ordinary answer. "clonedeep" shows that only whole words count. The last two channels stay
// silent whatever fails; a failing report that was reported would call forth the next.
it.each([
  ["load-rom", `${prefix}Replay buffer is not active for this session.`, false],
  ["load-rom", `${prefix}No handler registered for 'retrovane:load-rom'`, true],
  ["load-rom", "An object could not be cloned.", true],
  ["load-rom", "The IPC channel destroyed itself", true],
  ["load-rom", "Cannot send to a window that was destroyed", true],
  ["load-rom", "The list could not be clonedeep", false],
  ["set-input-state", "An object could not be cloned.", false],
  ["report-desktop-preload-issue", "An object could not be cloned.", false],
])("%s failing with %j is reported: %s", async (name, message, isReported) => {
  const error = new Error(message);
  failWith(error);
  const channel = `retrovane:${name}`;
  // The caller must get the same error object, not a wrapped one. The payload holds "secret" to
  // show that a summary names the members but leaves out their values.
  await expect(invokeDesktopIpc(channel, { coreId: "mgba", gameId: "secret" })).rejects.toBe(error);
  const expected = {
    channel,
    durationMs: expect.any(Number),
    kind: "ipc-failure",
    message,
    name: "Error",
    payloadSummary: { keys: ["coreId", "gameId"], kind: "object" },
    stack: error.stack,
  };
  // The payload above isn't a report, whichever channel it took.
  const faults = reports.filter(({ kind }) => kind);
  expect(faults).toEqual(isReported ? [expected] : []);
});

it("reports no payload where there was none", async () => {
  failWith("Object has been destroyed");
  await expect(invokeDesktopIpc("retrovane:get-app-version")).rejects.toBe(
    "Object has been destroyed",
  );
  // A thrown string has neither name nor stack, so its type serves as the name.
  expect(reports).toMatchObject([{ name: "string", payloadSummary: null, stack: null }]);
});

// An array is described by its length alone, and text only by its kind.
it.each([
  [null, { kind: "null" }],
  [undefined, { kind: "undefined" }],
  ["text", { kind: "string" }],
  [[1, 2, 3], { kind: "array", length: 3 }],
])("sums up %j as %j", (value, summary) => {
  expect(summarizeDesktopSentryPayload(value)).toEqual(summary);
});

// Of 30 members the first 25 are named, in their own order, which keeps a report small.
it("names no more than 25 members", () => {
  const names = Array.from({ length: 30 }, (_, index) => `member${index}`);
  const summary = summarizeDesktopSentryPayload(Object.fromEntries(names.map((name) => [name, 1])));
  expect(summary).toEqual({ keys: names.slice(0, 25), kind: "object" });
});

// Even undefined gives a full report: a standard message, its type as the name, and null for what
// isn't known.
it("can report that nothing was thrown", () => {
  expect(createDesktopPreloadIssueReport({ error: undefined, kind: "preload-error" })).toEqual({
    channel: null,
    durationMs: null,
    kind: "preload-error",
    message: "Unknown preload error",
    name: "undefined",
    payloadSummary: null,
    stack: null,
  });
});

describe("an error of the page", () => {
  // The stack is written by hand, because it is what tells the bridge's errors from those of the
  // page.
  const errorIn = (source: string) => Object.assign(new Error("broken"), { stack: `at ${source}` });
  // A plain event with a reason is all that the handler needs.
  const reject = (reason: unknown) => Object.assign(new Event("unhandledrejection"), { reason });

  // The bridge is known by its function's name in the stack or by the path preload/index.js, with
  // slashes of either kind. Without an error object the event's file name decides. The rejected
  // string isn't reported although it holds the function's name, since it has no stack.
  it.each([
    [new ErrorEvent("error", { error: errorIn("createRetrovaneDesktopApi") }), "preload-error"],
    [
      new ErrorEvent("error", { filename: "/app/preload/index.js", message: "broken" }),
      "preload-error",
    ],
    [new ErrorEvent("error", { error: errorIn("renderer/index.js") }), undefined],
    [reject(errorIn("C:\\app\\preload\\index.js")), "preload-unhandled-rejection"],
    [reject("createRetrovaneDesktopApi"), undefined],
  ])("is reported when the bridge is its source: %#", (event, kind) => {
    failWith(new Error("No crash reporting."));
    window.dispatchEvent(event);
    // Exactly one report may come of an event, or none when the page is its source.
    expect(reports.map((report) => [report.kind, report.message])).toEqual(
      kind ? [[kind, "broken"]] : [],
    );
  });
});
