/*
 * Compares the runner's active session with the last one seen, resets what belongs to a session
 * when its id changes, and reloads the input mapping when the platform changes. The input is also
 * handed on again when the controllers or the temporary mappings change. Nothing runs until one of
 * the three stores changes.
 */
import { launchToastKey } from "../toasts/toast-queue.ts";
import type { Application } from "./create-application.ts";

/** Tells everybody who works for the running game that it started, changed or ended. */
export function followSession({
  cheats,
  controllers,
  discControl,
  frameRate,
  gameplayInput,
  getActiveSession,
  intervalAutosave,
  pauseMenu,
  pointerInput,
  runnerStatus,
  saveStates,
  temporaryCoreMappings,
  toasts,
}: Application): () => void {
  let sessionId: string | undefined;
  let platformId: string | undefined;

  const followInput = () => {
    const session = getActiveSession();
    const { controllerSettings, inputMappingProfile } = controllers.store.getState();
    gameplayInput.follow(
      session && {
        controllerSettings,
        inputMappingProfile,
        session,
        temporaryCoreMappings: temporaryCoreMappings.store.getState().overrides,
      },
    );
  };
  const follow = () => {
    const session = getActiveSession();
    // A new status for the same session, such as a pause, resets nothing. The end of a session
    // counts as a change and does.
    if (session?.sessionId !== sessionId) {
      sessionId = session?.sessionId;
      saveStates.resetForSessionChange();
      discControl.resetForSessionChange();
      cheats.resetForSessionChange();
      pauseMenu.resetForSessionChange();
      temporaryCoreMappings.resetForSessionChange();
      frameRate.setSession(sessionId);
      pointerInput.clearPointerState();
      if (session) toasts.dismissToastByKey(launchToastKey); // why an earlier one didn't start
    }
    // Going from "gb" to no session and back to "gb" refreshes the profile both times, because the
    // platform is undefined in between.
    if (session?.platformId !== platformId) {
      platformId = session?.platformId;
      controllers.refreshInputMappingProfile();
    }
    intervalAutosave.followSession(session);
    // Comes last, so that the input is built after the temporary mappings were reset.
    followInput();
  };

  const subscriptions = [
    runnerStatus.store.subscribe(({ runnerStatusSnapshot }, before) => {
      if (runnerStatusSnapshot !== before.runnerStatusSnapshot) follow();
    }),
    controllers.store.subscribe(followInput),
    temporaryCoreMappings.store.subscribe(followInput),
  ];
  return () => {
    for (const end of subscriptions) end();
    // Follows the unsubscribing, so that no store change can hand the input a session again.
    gameplayInput.follow(undefined);
  };
}
