import { listPlayablePlatforms } from "../home/load-home-model.ts";
import type { Application } from "./create-application.ts";

/**
 * Keeps the home model true. The library changes with every pause of a game, since its play time is
 * part of it: what changes during play is read once the game has ended.
 */
export function followHome({ controllers, home, runnerStatus, services }: Application): () => void {
  let isOutdated = false;
  const refreshUnlessPlaying = () => {
    const status = runnerStatus.store.getState().runnerStatusSnapshot;
    const isPlaying = Boolean(status?.activeSession) || status?.phase === "loading";
    if (isOutdated && !isPlaying) {
      isOutdated = false;
      home.refreshDesktopHomeModel();
    }
  };
  const subscriptions = [
    services.onLibrarySnapshotChanged(() => {
      isOutdated = true;
      refreshUnlessPlaying();
    }),
    runnerStatus.store.subscribe(({ runnerStatusSnapshot: status }, before) => {
      if (status === before.runnerStatusSnapshot) return;
      const platformFilters = listPlayablePlatforms(services, status);
      home.updateDesktopHomeModel((model) => ({ ...model, platformFilters }));
      refreshUnlessPlaying();
    }),
    controllers.store.subscribe(({ connectedControllers }, before) => {
      if (connectedControllers === before.connectedControllers) return;
      home.updateDesktopHomeModel((model) => ({ ...model, connectedControllers }));
    }),
  ];
  home.refreshDesktopHomeModel();
  return () => {
    for (const end of subscriptions) end();
  };
}
