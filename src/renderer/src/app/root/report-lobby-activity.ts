/*
 * Reports speech and gameplay to the back end while a lobby is connected, at most once in five
 * minutes for each lobby and kind. Changes in four stores lead to a check, and so does the timer
 * set with each report, which keeps reports coming when no store changes. If the activity has
 * ended by then, nothing is sent and no new timer starts.
 */
import type { LobbyActivityKind } from "@retrovane/shared/netplay";
import { isGameplayActive } from "../pause-menu/shared-room.ts";
import type { Application } from "./create-application.ts";

const reportIntervalMs = 300_000;

/** Tells the lobby that its players are still there. */
export function reportLobbyActivity(application: Application): () => void {
  const { getActiveSession, lobby, netplay, runnerStatus, services, voice } = application;

  // A key in this map means that its report went out less than one interval ago. Another invite
  // code makes another key, so a new lobby is told at once.
  const nextReports = new Map<string, ReturnType<typeof setTimeout>>();
  const report = (kind: LobbyActivityKind) => {
    const key = `${lobby.store.getState().snapshot.inviteCode ?? "lobby"}:${kind}`;
    if (nextReports.has(key)) return;
    const reportAgain = () => {
      // Has to happen before the check, or report would still find the key and return.
      nextReports.delete(key);
      reportActivity();
    };
    nextReports.set(key, setTimeout(reportAgain, reportIntervalMs));
    // The key is already set, so a failed report isn't repeated before the interval is over.
    services.reportDesktopNetplayLobbyActivity({ kind }).catch(() => {});
  };
  const reportActivity = () => {
    const { connected, lobby: record } = lobby.store.getState().snapshot;
    if (!connected || !record) return;
    const { muted, speaking } = voice.store.getState();
    if (speaking && !muted) report("voiceSpeaking");
    if (isGameplayActive(getActiveSession(), netplay.store.getState().snapshot)) {
      report("gameplayActive");
    }
  };

  const stores = [lobby.store, netplay.store, runnerStatus.store, voice.store];
  const subscriptions = stores.map((store) => store.subscribe(reportActivity));
  return () => {
    for (const timer of nextReports.values()) clearTimeout(timer);
    for (const end of subscriptions) end();
  };
}
