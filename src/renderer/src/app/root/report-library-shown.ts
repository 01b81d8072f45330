import type { Application } from "./create-application.ts";

/** Once the first cover is there, the back end may use the processor for other things. */
export function reportLibraryShown({ home, services }: Application): void {
  const unsubscribe = home.store.subscribe(({ desktopHomeModel, loadError }) => {
    if (!desktopHomeModel && !loadError) return;
    unsubscribe();
    requestAnimationFrame(async () => {
      const cover = document.querySelector<HTMLImageElement>("main img");
      await cover?.decode().catch(() => {});
      await services.reportLibraryShown().catch(() => {}); // it doesn't wait for ever
    });
  });
}
