/*
 * Keeps the playable library in a store: the games of the latest snapshot, joined with the
 * platforms this computer can run. The platforms are filtered once, in the constructor, and show
 * puts that same list beside the games each time.
 */
import type { DesktopLibrarySnapshot } from "@retrovane/shared/library";
import {
  defaultPlatformDescriptors,
  filterDesktopPlatformDescriptorsForRuntime,
} from "@retrovane/shared/platform";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { PlayableLibrary } from "../session/emulator-session.ts";

/** The games and the consoles that this computer can play. */
export class LibraryHome {
  /**
   * Undefined until the first call of show, which keeps a library not yet read apart from an empty
   * one.
   */
  readonly store: StoreApi<{ library: PlayableLibrary | undefined }> = createStore(() => ({
    library: undefined,
  }));
  readonly #platformFilters;

  constructor({ architecture, platform }: Pick<DesktopServices, "architecture" | "platform">) {
    this.#platformFilters = filterDesktopPlatformDescriptorsForRuntime(defaultPlatformDescriptors, {
      arch: architecture,
      platform,
    });
  }

  show({ libraryGames }: DesktopLibrarySnapshot): void {
    this.store.setState({ library: { libraryGames, platformFilters: this.#platformFilters } });
  }
}
