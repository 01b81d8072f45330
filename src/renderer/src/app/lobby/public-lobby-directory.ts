/*
 * Holds the list of public lobbies in a store and keeps it current for as long as it is active.
 * setActive(true) subscribes to pushed lists and starts a timer; if no list has come when it
 * fires, refreshPublicLobbies asks directly and so gets either a list or an error to show.
 * setActive(false) undoes both and resets the store.
 */
import type { NetplayPublicLobbySummary } from "@retrovane/shared/netplay";
import { createStore, type StoreApi } from "zustand/vanilla";
import { describeFailure } from "../../plain-failures.ts";
import type { DesktopServices } from "../services/desktop-services.ts";

export interface PublicLobbyDirectoryState {
  publicLobbies: readonly NetplayPublicLobbySummary[];
  publicLobbyErrorMessage: string | undefined;
  publicLobbyListStatus: "idle" | "loading" | "ready" | "error";
}

interface PublicLobbyDirectoryDependencies
  extends Pick<
    DesktopServices,
    "listPublicDesktopNetplayLobbies" | "onDesktopNetplayPublicLobbiesChanged"
  > {}

const longestWaitForListMs = 10_000;

const idle: PublicLobbyDirectoryState = {
  publicLobbies: [],
  publicLobbyErrorMessage: undefined,
  publicLobbyListStatus: "idle",
};

/** The lobbies that anybody may join. The list is kept up to date while somebody looks at it. */
export class PublicLobbyDirectory {
  readonly store: StoreApi<PublicLobbyDirectoryState> = createStore(() => idle);
  readonly #dependencies: PublicLobbyDirectoryDependencies;
  /**
   * Doubles as the flag for being active, which makes repeated setActive calls with the same value
   * harmless.
   */
  #stop: (() => void) | undefined;

  constructor(dependencies: PublicLobbyDirectoryDependencies) {
    this.#dependencies = dependencies;
  }

  setActive(isActive: boolean): void {
    if (isActive === Boolean(this.#stop)) return;
    this.#stop?.();
    this.#stop = isActive ? this.#start() : undefined;
  }

  refreshPublicLobbies = async (): Promise<void> => {
    // Just the status changes, so lobbies already listed stay there during a refresh and after a
    // failed one.
    this.store.setState({ publicLobbyListStatus: "loading" });
    try {
      this.#show(await this.#dependencies.listPublicDesktopNetplayLobbies());
    } catch (error) {
      this.store.setState({
        publicLobbyErrorMessage: describeFailure(error),
        publicLobbyListStatus: "error",
      });
    }
  };

  #start(): () => void {
    // Set before subscribing, so that a list delivered during the subscription isn't overwritten
    // by the loading state.
    this.store.setState({ ...idle, publicLobbyListStatus: "loading" });
    const unsubscribe = this.#dependencies.onDesktopNetplayPublicLobbiesChanged(this.#show);
    // Nobody tells that the relay can't be reached, except to those who ask.
    const timer = setTimeout(() => {
      if (this.store.getState().publicLobbyListStatus === "loading") this.refreshPublicLobbies();
    }, longestWaitForListMs);
    return () => {
      clearTimeout(timer);
      unsubscribe();
      this.store.setState(idle);
    };
  }

  readonly #show = (publicLobbies: readonly NetplayPublicLobbySummary[]): void =>
    this.store.setState({
      publicLobbies,
      publicLobbyErrorMessage: undefined,
      publicLobbyListStatus: "ready",
    });
}
