import { createStore, type StoreApi } from "zustand/vanilla";
import type { ToastTone } from "../../ui-kit/index.ts";
import { Countdown } from "./countdown.ts";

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
/** Problems are read, not only noticed. */
const shortestProblemMs = 6000;
const problemMsPerCharacter = 110;
const longestQueue = 3;

export type ShowToast = (toast: DesktopToast) => void;

export interface ToastQueue {
  store: StoreApi<{ toasts: readonly QueuedToast[] }>;
  showToast: ShowToast;
  dismissToast(id: number): void;
  dismissToastByKey(key: string): void;
  /** For a problem that is over: it goes, but not before it could be noticed. */
  retireToast(key: string): void;
  /** A problem stays for as long as the mouse or the focus is on it. */
  holdToast(id: number, isHeld: boolean): void;
}

export function createToastQueue(): ToastQueue {
  const store = createStore<{ toasts: readonly QueuedToast[] }>(() => ({ toasts: [] }));
  const countdowns = new Map<number, Countdown>();
  const heldIds = new Set<number>();
  let lastId = 0;

  const keepOnly = (isKept: (toast: QueuedToast) => boolean) => {
    const { toasts } = store.getState();
    const dropped = toasts.filter((toast) => !isKept(toast));
    if (dropped.length === 0) return;
    for (const { id } of dropped) {
      endCountdown(id);
      heldIds.delete(id);
    }
    store.setState({ toasts: toasts.filter(isKept) });
  };
  const endCountdown = (id: number) => {
    countdowns.get(id)?.hold();
    countdowns.delete(id);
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
      endCountdown(id);
      if (!toast.persistent) {
        const countdown = new Countdown(chooseDuration(toast), () => dismissToast(id));
        countdowns.set(id, countdown);
        if (!isProblem(toast) || !heldIds.has(id)) countdown.run();
      }
      const earlier = store.getState().toasts.slice(0, -1);
      if (earlier.length < longestQueue) return;
      const dropped = earlier.find((other) => !other.persistent) ?? earlier[0];
      keepOnly((other) => other !== dropped);
    },
    dismissToast,
    dismissToastByKey: (key) => keepOnly((toast) => createToastKey(toast) !== key),
    retireToast(key) {
      const toast = store.getState().toasts.find((other) => createToastKey(other) === key);
      if (toast) countdowns.get(toast.id)?.shortenTo(desktopToastDismissMs);
    },
    holdToast(id, isHeld) {
      const toast = store.getState().toasts.find((other) => other.id === id);
      if (!toast) return;
      if (isHeld) heldIds.add(id);
      else heldIds.delete(id);
      if (isHeld && isProblem(toast)) countdowns.get(id)?.hold();
      else countdowns.get(id)?.run();
    },
  };
}

function isProblem({ tone }: DesktopToast): boolean {
  return tone === "danger" || tone === "warning";
}

function chooseDuration(toast: DesktopToast): number {
  if (!isProblem(toast)) return desktopToastDismissMs;
  const characterCount = toast.title.length + toast.message.length;
  return Math.max(shortestProblemMs, characterCount * problemMsPerCharacter);
}

function createToastKey({ dedupeKey, message, title, tone }: DesktopToast): string {
  return dedupeKey ?? [tone, title, message].join("\n");
}
