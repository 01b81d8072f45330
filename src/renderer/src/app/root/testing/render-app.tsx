/*
 * Builds the application over a scripted back end, starts it and renders the page, for use in
 * tests. Events sent with tell run inside act, so React has applied their updates once the promise
 * resolves.
 */
import type { DesktopIpcEventKey } from "@retrovane/shared/ipc";
import { act, render } from "@testing-library/react";
import { onTestFinished } from "vitest";
import { App } from "../App.tsx";
import { ApplicationContext } from "../ApplicationContext.ts";
import { createApplication } from "../create-application.ts";
import { startApplication } from "../start-application.ts";
import { createScriptedDesktop, idleRunner } from "./scripted-desktop.ts";

export { idleRunner };
export const playingRunner = {
  ...idleRunner,
  activeSession: { platformId: "gb", runState: "running", sessionId: "1", title: "Star Orchard" },
};

/** The whole page over a scripted back end. */
export function renderApp(answers: Record<string, unknown>) {
  // Read anew at each request, so a later request gets the status last told. A test that scripts
  // getRunnerStatusSnapshot itself overrides this, and its answer then stays its own.
  let runnerStatus: object = idleRunner;
  const scripted = createScriptedDesktop({
    getRunnerStatusSnapshot: async () => runnerStatus,
    ...answers,
  });
  const application = createApplication(scripted.desktop);
  startApplication(application);
  onTestFinished(() => application.gameplayInput.follow(undefined)); // or it outlives the window
  render(
    <ApplicationContext value={application}>
      <App />
    </ApplicationContext>,
  );
  const tell = (key: DesktopIpcEventKey, payload?: object) =>
    act(async () => scripted.tell(key, payload));
  return {
    application,
    tell,
    tellRunnerStatus(status: object) {
      // Set before the event goes out, so that a listener that asks again gets the same status.
      runnerStatus = status;
      return tell("runnerStatusChanged", status);
    },
  };
}
