import type { Application } from "./create-application.ts";

/** The welcome comes with the first library; updates are looked for once it is closed. */
export function offerNotices({ home, modals, updates }: Application): () => void {
  const follow = () => {
    if (!home.store.getState().desktopHomeModel) return;
    modals.queueInitialModal();
    if (!modals.store.getState().activeModalId) updates.checkAtStart();
  };
  const subscriptions = [home.store.subscribe(follow), modals.store.subscribe(follow)];
  return () => {
    for (const end of subscriptions) end();
  };
}
