/*
 * Turns reports of presented frames into an average rate over a sliding window. Each accepted
 * sample joins the list, drops those older than three seconds and restarts the timer that clears a
 * stale rate; the store is updated less often than samples arrive. Samples count only for the
 * session last given to setSession, and a change of session starts the measurement anew.
 */
import { createStore, type StoreApi } from "zustand/vanilla";

/** A frame that reached the screen. */
export interface FramePresentedSample {
  frameIndex: number;
  presentedAtMs: number;
  sessionId: string;
}

const sampleWindowMs = 3000;
const minimumWindowMs = 600;
const stateUpdateIntervalMs = 250;
const staleResetMs = 1000;

export interface PresentationFrameRate {
  /** Frames a second, or undefined while too few were seen. */
  store: StoreApi<{ averageFrameRate: number | undefined }>;
  recordFramePresented(sample: FramePresentedSample): void;
  setSession(sessionId: string | undefined): void;
}

/** Measures how many frames of the running game the screen really shows. */
export function createPresentationFrameRate(): PresentationFrameRate {
  const store = createStore<{ averageFrameRate: number | undefined }>(() => ({
    averageFrameRate: undefined,
  }));
  let currentSessionId: string | undefined;
  let samples: FramePresentedSample[] = [];
  let lastUpdateAt = 0;
  let staleTimer: ReturnType<typeof setTimeout> | undefined;

  const reset = () => {
    clearTimeout(staleTimer);
    samples = [];
    lastUpdateAt = 0;
    store.setState({ averageFrameRate: undefined });
  };

  return {
    store,
    setSession(sessionId) {
      if (sessionId === currentSessionId) return;
      currentSessionId = sessionId;
      reset();
    },
    recordFramePresented(sample) {
      if (!currentSessionId || sample.sessionId !== currentSessionId) return;
      // The same frame drawn twice in a row counts once, or redraws would raise the rate.
      if (samples.at(-1)?.frameIndex === sample.frameIndex) return;
      const oldestTime = sample.presentedAtMs - sampleWindowMs;
      samples = [...samples.filter((kept) => kept.presentedAtMs >= oldestTime), sample];
      clearTimeout(staleTimer);
      // When no new frame comes for a second, as in a pause, the rate becomes undefined instead of
      // keeping its last value.
      staleTimer = setTimeout(reset, staleResetMs);
      if (sample.presentedAtMs - lastUpdateAt < stateUpdateIntervalMs) return;
      const spanMs = sample.presentedAtMs - (samples[0] ?? sample).presentedAtMs;
      // A short span would give a jumpy rate. The update time isn't touched here, so the next
      // sample tries again.
      if (spanMs < minimumWindowMs) return;
      lastUpdateAt = sample.presentedAtMs;
      // The frames are one more than the gaps between them: 61 samples over 1000 ms make 60 a
      // second.
      const frameRate = ((samples.length - 1) / spanMs) * 1000;
      store.setState({ averageFrameRate: Math.min(240, Math.max(1, frameRate)) });
    },
  };
}
