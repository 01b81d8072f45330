/*
 * Reads parts of the home model out of the application's store for components that need a loaded
 * library. The selectors hand out references that the model already holds: zustand compares
 * results by identity, so one that builds a new object on each call would keep the component
 * rendering.
 */
import { useMemo } from "react";
import { useStore } from "zustand";
import type { DesktopHomeModel } from "../home/desktop-home.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { createPlatformLabels } from "./library-game-presentation.ts";

/** For what is drawn only once there is a library, which then stays. */
export function useDesktopHomeModel<Part>(select: (model: DesktopHomeModel) => Part): Part {
  const { home } = useApplication();
  return useStore(home.store, ({ desktopHomeModel }) => {
    if (!desktopHomeModel) throw new Error("The library isn't loaded yet.");
    return select(desktopHomeModel);
  });
}

export const selectLibraryGames = (model: DesktopHomeModel) => model.libraryGames;
export const selectPlatformFilters = (model: DesktopHomeModel) => model.platformFilters;

export function usePlatformLabels() {
  const platforms = useDesktopHomeModel(selectPlatformFilters);
  // Made anew only when the filters change, so that memos depending on the labels hold.
  return useMemo(() => createPlatformLabels(platforms), [platforms]);
}
