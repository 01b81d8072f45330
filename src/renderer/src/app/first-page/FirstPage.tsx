import { Activity, useEffect } from "react";
import { useStore } from "zustand";
import { selectActiveSession } from "../player/frames/runner-status.ts";
import { PlayerPanel } from "../player/PlayerPanel.tsx";
import { useApplication } from "../root/ApplicationContext.ts";
import { GameList } from "./GameList.tsx";

/** The library as a list and the game that runs, until the real screens take its place. */
export function FirstPage() {
  const application = useApplication();
  const session = useStore(application.runnerStatus.store, selectActiveSession);
  const launchError = useStore(application.session.store, (state) => state.launchErrorMessage);
  const { getActiveSession } = application;
  const { showToast } = application.toasts;

  useEffect(() => {
    if (!launchError) return;
    showToast({
      dedupeKey: "launch-error",
      message: launchError,
      title: getActiveSession() ? "Your place couldn't be loaded" : "The game didn't start",
      tone: "danger",
    });
  }, [getActiveSession, launchError, showToast]);

  return (
    <>
      {/* Only hidden while a game runs, so that the list is found again as it was left. */}
      <Activity mode={session ? "hidden" : "visible"}>
        <GameList />
      </Activity>
      {session && <PlayerPanel session={session} />}
    </>
  );
}
