import { createStore, type StoreApi } from "zustand/vanilla";
import type { ToastTone } from "../../ui-kit/index.ts";

export interface DesktopToast {
  tone: ToastTone;
  title: string;
  message: string;
  /** Toasts with the same key take each other's place; without one, those with equal texts do. */
  dedupeKey?: string;
  /** Stays until it is dismissed. */
  persistent?: boolean;
  loading?: boolean;
  icon?: "controllerConnected" | "controllerDisconnected";
}

export interface QueuedToast extends DesktopToast {
  id: number;
}

/** What becomes of a launch: the next one takes its place. */
export const launchToastKey = "desktop-game-launch";

/** Why a game didn't start can be read until it is launched again. */
export const keptLaunchFailure = { dedupeKey: launchToastKey, persistent: true } as const;

const desktopToastDismissMs = 2200;
const longestQueue = 3;

export type ShowToast = (toast: DesktopToast) => void;

export interface ToastQueue {
  store: StoreApi<{ toasts: readonly QueuedToast[] }>;
  showToast: ShowToast;
  dismissToast(id: number): void;
  dismissToastByKey(key: string): void;
}

export function createToastQueue(): ToastQueue {
  const store = createStore<{ toasts: readonly QueuedToast[] }>(() => ({ toasts: [] }));
  const timers = new Map<number, ReturnType<typeof setTimeout>>();
  let lastId = 0;

  const keepOnly = (isKept: (toast: QueuedToast) => boolean) => {
    const { toasts } = store.getState();
    const dropped = toasts.filter((toast) => !isKept(toast));
    if (dropped.length === 0) return;
    for (const { id } of dropped) stopTimer(id);
    store.setState({ toasts: toasts.filter(isKept) });
  };
  const stopTimer = (id: number) => {
    clearTimeout(timers.get(id));
    timers.delete(id);
  };
  const dismissToast = (id: number) => keepOnly((toast) => toast.id !== id);

  return {
    store,
    showToast(toast) {
      const { toasts } = store.getState();
      const key = createToastKey(toast);
      const shown = toasts.find((other) => createToastKey(other) === key);
      const id = shown?.id ?? ++lastId;
      const queued = { ...toast, id };
      store.setState({
        toasts: shown
          ? toasts.map((other) => (other.id === id ? queued : other))
          : [...toasts, queued],
      });
      stopTimer(id);
      if (!toast.persistent) {
        timers.set(
          id,
          setTimeout(() => dismissToast(id), desktopToastDismissMs),
        );
      }
      const newest = store.getState().toasts.slice(-longestQueue);
      keepOnly((other) => newest.includes(other));
    },
    dismissToast,
    dismissToastByKey: (key) => keepOnly((toast) => createToastKey(toast) !== key),
  };
}

function createToastKey({ dedupeKey, message, title, tone }: DesktopToast): string {
  return dedupeKey ?? [tone, title, message].join("\n");
}
