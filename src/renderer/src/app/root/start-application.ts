/*
 * Connects the parts of the application to one another and to the back end, and then starts them.
 * Followers come before the start calls, so the first status and settings already find their
 * listeners; followHome, followRoom and followLobby start their own sources at their end. The
 * functions they return for stopping are dropped, so nothing here ends them.
 */
import { announceLostGame } from "./announce-lost-game.ts";
import type { Application } from "./create-application.ts";
import { followHome } from "./follow-home.ts";
import { followLobby } from "./follow-lobby.ts";
import { followRoom } from "./follow-room.ts";
import { followSession } from "./follow-session.ts";
import { followVoice } from "./follow-voice.ts";
import { offerNotices } from "./offer-notices.ts";
import { reportLibraryShown } from "./report-library-shown.ts";
import { reportLobbyActivity } from "./report-lobby-activity.ts";

/** Begins to follow the back end; the page lives as long as this does. */
export function startApplication(application: Application): void {
  const { audioVideo, clips, controllers, home, library, runnerStatus, services } = application;
  const { libraryView, romSettings, windowControls } = application;
  followSession(application);
  announceLostGame(application);
  home.store.subscribe(({ desktopHomeModel }, before) => {
    // The home store also changes for other reasons; the library is handed on only when there is a
    // model and it is a new one.
    if (desktopHomeModel && desktopHomeModel !== before.desktopHomeModel) {
      library.showHome(desktopHomeModel);
      romSettings.followLibrary(desktopHomeModel.libraryGames);
    }
  });
  library.store.subscribe((now, before) => {
    const isSameList =
      now.filteredLibraryGames === before.filteredLibraryGames && now.viewMode === before.viewMode;
    if (!isSameList) libraryView.clearAnyHoveredLibraryGameTooltip(); // its game may be gone
  });
  followHome(application);
  reportLibraryShown(application);
  services.onLibraryMetadataEnrichmentProgressChanged(library.updateMetadataProgress);
  // The event tells of later changes; this asks for progress already made. If it fails, the events
  // still come.
  services.getLibraryMetadataEnrichmentProgress().then(library.updateMetadataProgress, () => {});
  followVoice(application);
  followRoom(application);
  reportLobbyActivity(application);
  followLobby(application);
  offerNotices(application);
  windowControls.start();
  // followSession reacts to store changes only, so it has to be subscribed before the first status
  // arrives.
  runnerStatus.start();
  clips.start();
  controllers.start();
  audioVideo.refreshAudioVideoSettings().catch(() => {}); // read again before the first change
  services.onWindowCloseRequested(async () => {
    // Awaited before the closing work begins, so that the back end has agreed to wait by then.
    await services.postponeWindowClose();
    await windowControls.close(application.beforeWindowClose);
  });
}
