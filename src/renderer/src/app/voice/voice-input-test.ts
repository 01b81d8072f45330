/*
 * Captures the chosen microphone for a test and publishes its level, recent samples and any error
 * through a store. start opens the capture and hands its first audio track to a level monitor,
 * whose levels go into the store; stop releases both and may be called at any time. Since opening
 * takes a while, a start holds a symbol by which it notices that it was stopped meanwhile.
 */
import { systemDefaultDeviceId } from "@retrovane/shared/settings";
import type { VoiceSettings } from "@retrovane/voice-sdk";
import { createStore, type StoreApi } from "zustand/vanilla";
import { VoiceInputLevelMonitor } from "./input-level-monitor.ts";

/**
 * At one level every 100 ms, 80 of them make eight seconds.
 */
const mostSamples = 80;

interface VoiceInputTestState {
  errorMessage: string | null;
  inputLevel: number;
  running: boolean;
  /** Of the last eight seconds. */
  samples: readonly number[];
}

/** Listens to the microphone beside any voice chat, so that the user can see what it hears. */
export class VoiceInputTest {
  readonly store: StoreApi<VoiceInputTestState> = createStore(() => ({
    errorMessage: null,
    inputLevel: 0,
    running: false,
    samples: [],
  }));
  #capture: MediaStream | undefined;
  #monitor: VoiceInputLevelMonitor | undefined;
  #attempt: symbol | undefined;

  start = async (settings: VoiceSettings): Promise<void> => {
    if (this.#attempt) return;
    // Has to come before the new symbol is stored, because stop clears #attempt.
    this.stop();
    const attempt = Symbol("start");
    this.#attempt = attempt;
    this.store.setState({ errorMessage: null, samples: [] });
    try {
      const capture = await captureMicrophone(settings);
      if (this.#attempt !== attempt) {
        // stop never saw this capture, so its tracks are ended here or the microphone would stay
        // on.
        stopTracks(capture);
        return;
      }
      this.#capture = capture;
      const [track] = capture.getAudioTracks();
      if (!track) throw new Error("No microphone track was returned.");
      this.#monitor = new VoiceInputLevelMonitor(track, this.#follow);
      this.store.setState({ running: true });
    } catch (error) {
      if (this.#attempt !== attempt) return;
      this.stop();
      const message = error instanceof Error ? error.message : "";
      this.store.setState({ errorMessage: message || "Microphone test could not start." });
    } finally {
      // A newer start may own the field by now and must keep it.
      if (this.#attempt === attempt) this.#attempt = undefined;
    }
  };

  stop = (): void => {
    this.#attempt = undefined;
    this.#monitor?.dispose();
    this.#monitor = undefined;
    if (this.#capture) stopTracks(this.#capture);
    this.#capture = undefined;
    this.store.setState({ inputLevel: 0, running: false });
  };

  #follow = (inputLevel: number): void =>
    this.store.setState(({ samples }) => ({
      inputLevel,
      samples: [...samples, inputLevel].slice(-mostSamples),
    }));
}

async function captureMicrophone(settings: VoiceSettings): Promise<MediaStream> {
  if (!navigator.mediaDevices?.getUserMedia) {
    throw new Error("Microphone access is not available in this window.");
  }
  // A named device is asked for with exact, so one that is gone makes the call fail instead of
  // another microphone being tested.
  const { inputDeviceId } = settings;
  return navigator.mediaDevices.getUserMedia({
    audio: {
      ...(inputDeviceId !== systemDefaultDeviceId && { deviceId: { exact: inputDeviceId } }),
      echoCancellation: settings.echoCancellationEnabled,
      noiseSuppression: settings.noiseSuppressionEnabled,
    },
  });
}

function stopTracks(capture: MediaStream): void {
  for (const track of capture.getTracks()) track.stop();
}
