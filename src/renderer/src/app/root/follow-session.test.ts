/*
 * Checks that the toast about a failed launch stays until a game runs: it is shown by hand, and
 * the playing status then makes followSession dismiss it by its key.
 */
import { cleanup } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { keptLaunchFailure } from "../toasts/toast-queue.ts";
import { playingRunner, renderApp } from "./testing/render-app.tsx";

afterEach(cleanup);

test("why a game didn't start is told until one runs", async () => {
  const { application, tellRunnerStatus } = renderApp({});
  const { showToast, store } = application.toasts;
  showToast({ ...keptLaunchFailure, message: "", title: "Joining failed", tone: "danger" });
  expect(store.getState().toasts).toHaveLength(1);
  await tellRunnerStatus(playingRunner);
  expect(store.getState().toasts).toEqual([]);
});
