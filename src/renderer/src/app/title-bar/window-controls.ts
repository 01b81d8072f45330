import type { RetrovaneDesktopApi } from "@retrovane/shared/ipc";
import type { DesktopWindowStateSnapshot } from "@retrovane/shared/window";
import { createStore, type StoreApi } from "zustand/vanilla";

type WindowFunctions = Pick<
  RetrovaneDesktopApi,
  | "closeWindow"
  | "getWindowState"
  | "minimizeWindow"
  | "onWindowStateChanged"
  | "toggleMaximizeWindow"
>;

/** What must be done before the window closes; false keeps it open. */
export type BeforeClose = () => Promise<boolean>;

export const defaultWindowStateSnapshot: DesktopWindowStateSnapshot = {
  isFocused: true,
  isMaximized: false,
};

/** The window as its title bar shows and steers it. */
export class WindowControls {
  readonly store: StoreApi<DesktopWindowStateSnapshot> = createStore(
    () => defaultWindowStateSnapshot,
  );
  readonly #window: WindowFunctions;
  #isClosing = false;

  constructor(window: WindowFunctions) {
    this.#window = window;
  }

  /** Follows the window; gives what ends that. */
  start(): () => void {
    const stop = this.#window.onWindowStateChanged((state) => this.store.setState(state));
    this.#window.getWindowState().then(
      (state) => {
        const isNews = this.store.getState() === defaultWindowStateSnapshot;
        if (isNews) this.store.setState(state);
      },
      () => {}, // the next change tells
    );
    return stop;
  }

  minimize = (): Promise<void> => this.#window.minimizeWindow();

  toggleMaximize = async (): Promise<void> =>
    this.store.setState(await this.#window.toggleMaximizeWindow());

  /** A step that fails doesn't keep the window open. */
  close = async (beforeClose?: BeforeClose): Promise<void> => {
    if (this.#isClosing) return;
    this.#isClosing = true;
    try {
      const mayClose = !beforeClose || (await beforeClose().catch(() => true));
      if (mayClose) await this.#window.closeWindow();
    } finally {
      this.#isClosing = false;
    }
  };
}
