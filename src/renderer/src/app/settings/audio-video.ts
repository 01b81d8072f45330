/*
 * Joins the saved audio, video and voice settings with what holds for the running game only. An
 * audio change is saved and told to the game, where #tellGame bundles requests that come close
 * together. Video overrides lie in the store on top of the saved settings, until they are reset or
 * a differing saved value replaces them; resolveEffectiveVideoSettings puts both together. Shader
 * choices pass through #chooseShader, which uses what noteUnavailableShader has recorded to pick
 * the fitting toast.
 */
import type { DesktopAudioVideoSettingsSnapshot } from "@retrovane/shared/settings";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopServices } from "../services/desktop-services.ts";
import { attempt } from "../toasts/attempt.ts";
import type { DesktopToast, ShowToast } from "../toasts/toast-queue.ts";
import type { SavedSettings } from "./saved-settings.ts";

type AudioVideoSettings = DesktopAudioVideoSettingsSnapshot;
type VideoSettings = AudioVideoSettings["video"];

type ShaderId = VideoSettings["shaderPresetId"];

/** What the running game is drawn with in place of the saved settings, until it ends. */
export type SessionVideoOverrides = Partial<
  Pick<VideoSettings, "hardwareRenderFrameRateLimit" | "performanceMode" | "shaderPresetId">
>;

export interface AudioVideoDependencies
  extends Pick<
    DesktopServices,
    | "setRunningAudioSettings"
    | "setRunningHardwareRenderFrameRateLimit"
    | "setRunningVideoPerformanceMode"
  > {
  settings: SavedSettings<{ [Section in keyof AudioVideoSettings]: AudioVideoSettings[Section] }>;
  showToast: ShowToast;
}

/** Sound and picture, of the settings and of the running game. */
export class AudioVideo {
  readonly settings: AudioVideoDependencies["settings"];
  readonly store: StoreApi<{ overrides: SessionVideoOverrides }> = createStore(() => ({
    overrides: {},
  }));
  readonly #dependencies: AudioVideoDependencies;
  /**
   * Settles when the request last sent to the game is over. Its errors are swallowed, so a refused
   * request doesn't keep the next from starting.
   */
  #telling: Promise<void> = Promise.resolve();
  /**
   * The request that waits for its turn. It is set until that request starts, and whoever asks
   * meanwhile shares it.
   */
  #nextTelling: Promise<void> | undefined;
  /** In the running game. */
  #chosenShaderId: ShaderId | undefined;
  /**
   * The shader last reported as undrawable, kept until a different one is chosen or the session's
   * overrides are reset.
   */
  #unavailableShaderId: ShaderId | undefined;

  constructor(dependencies: AudioVideoDependencies) {
    this.settings = dependencies.settings;
    this.#dependencies = dependencies;
  }

  refreshAudioVideoSettings = async (): Promise<void> => {
    // If this fails, the overrides stay, as the reset is never reached.
    await this.settings.refresh();
    this.resetSessionOverrides();
  };

  resetSessionOverrides = (): void => {
    this.#chosenShaderId = undefined;
    this.#unavailableShaderId = undefined;
    this.store.setState({ overrides: {} });
  };

  /** The game follows at once, so that a volume is heard while it is being chosen. */
  setAudioSettings = async (
    changes: Partial<AudioVideoSettings["audio"]>,
    toast?: DesktopToast,
  ): Promise<void> => {
    const { settings } = this;
    await attempt(this.#dependencies.showToast, "Audio update failed", async () => {
      const { isLoaded } = settings.store.getState();
      // Not awaited yet, so that the game can be told while the save is running; settings.current
      // already carries the change by then.
      const saving = settings.update("audio", changes);
      try {
        // With loaded settings both run side by side. Otherwise the false in the list counts as
        // done, and the game is told only after the save.
        await Promise.all([saving, isLoaded && this.#tellGame()]);
        if (!isLoaded) await this.#tellGame();
      } catch (error) {
        // It may have followed a change that isn't stored.
        await saving.catch(() => this.#tellGame()).catch(() => {});
        // The game was told again above only if the save had failed; when the game alone refused,
        // the stored change stands. Throwing the first error again lets attempt report it and
        // skips the success toast.
        throw error;
      }
      if (toast) this.#dependencies.showToast(toast);
    });
  };

  /** One request at a time, each with the newest settings. */
  #tellGame(): Promise<void> {
    // Volumes of 10, 20 and 30 set while a request is running lead to one further request, which
    // carries 30, because the settings are read only when it starts.
    this.#nextTelling ??= this.#telling.then(async () => {
      // Cleared before the settings are read: a change from here on needs a request of its own, as
      // this one may go out without it.
      this.#nextTelling = undefined;
      const telling = this.#dependencies.setRunningAudioSettings(this.settings.current.audio);
      this.#telling = telling.catch(() => {});
      await telling;
    });
    return this.#nextTelling;
  }

  /**
   * Rounds first and then keeps the result within 0 to 100: 12.6 gives 13, 140 gives 100 and -3
   * gives 0.
   */
  setEmulatorVolume = (volume: number) =>
    this.setAudioSettings({ emulatorVolume: Math.min(100, Math.max(0, Math.round(volume))) });

  /** A muted game starts muted the next time, too. */
  setAudioMuted = (startMuted: boolean) => this.setAudioSettings({ startMuted });

  toggleAudioMuted = () => {
    const startMuted = !this.settings.current.audio.startMuted;
    // The toast is shown only when both the save and the game's answer went well.
    return this.setAudioSettings({ startMuted }, startMuted ? mutedToast : restoredToast);
  };

  setVideoSettings = async (changes: Partial<VideoSettings>): Promise<void> => {
    // Read before the update, which replaces the current settings; the comparison below needs the
    // old values.
    const saved = this.settings.current.video;
    // Only a value that differs from the saved one ends its override. With "crtGlow" saved and
    // "vhsLite" chosen for the session, saving "crtGlow" again leaves "vhsLite" on screen.
    this.store.setState(({ overrides }) => ({
      overrides: omit(overrides, (name) => name in changes && changes[name] !== saved[name]),
    }));
    await attempt(this.#dependencies.showToast, "Video update failed", async () => {
      await this.settings.update("video", changes);
    });
  };

  setVoiceSettings = async (changes: Partial<AudioVideoSettings["voice"]>): Promise<void> => {
    await attempt(this.#dependencies.showToast, "Voice update failed", async () => {
      await this.settings.update("voice", changes);
    });
  };

  setRuntimeShaderPreset = (shaderPresetId: ShaderId): void =>
    this.#chooseShader(shaderPresetId, shaderChangedToast);

  /** The game is shown without it, which only who has chosen it needs to know. */
  noteUnavailableShader = (shaderPresetId: ShaderId): void => {
    // Noted even when nobody chose it, so that choosing the same shader later is answered with the
    // warning straight away.
    this.#unavailableShaderId = shaderPresetId;
    const isChosen = shaderPresetId === this.#chosenShaderId;
    if (isChosen && shaderPresetId !== "off") this.#dependencies.showToast(shaderUnavailableToast);
  };

  setRuntimeHardwareRenderFrameRateLimit = (limit: VideoSettings["hardwareRenderFrameRateLimit"]) =>
    this.#overrideInGame("hardwareRenderFrameRateLimit", limit, () =>
      this.#dependencies.setRunningHardwareRenderFrameRateLimit(limit),
    );

  setRuntimeVideoPerformanceMode = (mode: VideoSettings["performanceMode"]) =>
    this.#overrideInGame("performanceMode", mode, () =>
      this.#dependencies.setRunningVideoPerformanceMode(mode),
    );

  /** Shows the running game with the saved shader, or as it is. */
  toggleDefaultShaderPreset = (): void => {
    const { showToast } = this.#dependencies;
    const { shaderPresetId: savedId } = this.settings.current.video;
    // With "off" saved there is no shader to return to, so this only gives a hint and leaves the
    // session's shader alone.
    if (savedId === "off") {
      showToast({
        message: "Choose a shader preset in Video settings first.",
        title: "No shader selected",
        tone: "warning",
      });
      return;
    }
    // Any shader on screen, saved or chosen for the session, is switched off; from "off" it goes
    // back to the saved one.
    this.#chooseShader(this.#shownShaderId === "off" ? savedId : "off", shaderRestoredToast);
  };

  get #shownShaderId(): ShaderId {
    return (
      this.store.getState().overrides.shaderPresetId ?? this.settings.current.video.shaderPresetId
    );
  }

  /**
   * The comparison has to come before the override, because #shownShaderId changes with it.
   * Choosing the shader that is already shown keeps the note that it can't be drawn, so the user
   * gets the warning instead of the given toast.
   */
  #chooseShader(shaderPresetId: ShaderId, toast: DesktopToast): void {
    // Another one is worth another try.
    if (shaderPresetId !== this.#shownShaderId) this.#unavailableShaderId = undefined;
    this.#chosenShaderId = shaderPresetId;
    this.#override("shaderPresetId", shaderPresetId);
    const { showToast } = this.#dependencies;
    if (shaderPresetId === "off") showToast(shaderOffToast);
    else showToast(shaderPresetId === this.#unavailableShaderId ? shaderUnavailableToast : toast);
  }

  #override<Name extends keyof SessionVideoOverrides>(name: Name, value: VideoSettings[Name]) {
    // A value equal to the saved one isn't kept as an override, so that a later change of the
    // settings shows through.
    const isSaved = value === this.settings.current.video[name];
    this.store.setState(({ overrides }) => ({
      overrides: isSaved
        ? omit(overrides, (other) => other === name)
        : { ...overrides, [name]: value },
    }));
  }

  /**
   * Shows the new value at once and takes it back if the game refuses it.
   */
  async #overrideInGame<Name extends keyof SessionVideoOverrides>(
    name: Name,
    value: VideoSettings[Name],
    tellGame: () => Promise<void>,
  ): Promise<void> {
    // Must be read before the override; it is what a refusal returns to, be it an earlier override
    // or the saved value.
    const before = this.store.getState().overrides[name] ?? this.settings.current.video[name];
    this.#override(name, value);
    const isDone = await attempt(this.#dependencies.showToast, "Video update failed", tellGame);
    const { overrides } = this.store.getState();
    // Another value may have been chosen while the game was answering. If A was changed to B, then
    // to C, a late refusal of B leaves C in place.
    const isStillShown = (overrides[name] ?? this.settings.current.video[name]) === value;
    if (!isDone && isStillShown) this.#override(name, before);
  }
}

/** The settings that the running game is shown with. */
export function resolveEffectiveVideoSettings(
  video: VideoSettings,
  overrides: SessionVideoOverrides,
): VideoSettings {
  // An override wins over the saved value, and names without one keep theirs. Each call gives a
  // new object, so results can't be compared by identity.
  return { ...video, ...overrides };
}

const mutedToast: DesktopToast = {
  message: "Game audio is muted.",
  title: "Audio muted",
  tone: "violet",
};
const restoredToast: DesktopToast = {
  message: "Game audio is playing again.",
  title: "Audio restored",
  tone: "success",
};
/** Of these messages the newest takes the place of the last. */
const shaderToastKey = "desktop-shader";
const shaderChangedToast: DesktopToast = {
  dedupeKey: shaderToastKey,
  message: "Live gameplay shader changed for this session.",
  title: "Shader changed",
  tone: "success",
};
const shaderUnavailableToast: DesktopToast = {
  dedupeKey: shaderToastKey,
  message: "This computer can't draw this shader. The game is shown without it.",
  title: "Shader unavailable",
  tone: "warning",
};
const shaderOffToast: DesktopToast = {
  dedupeKey: shaderToastKey,
  message: "Live gameplay is using the raw image.",
  title: "Shader off",
  tone: "violet",
};
const shaderRestoredToast: DesktopToast = {
  dedupeKey: shaderToastKey,
  message: "Live gameplay is using your saved shader again.",
  title: "Shader restored",
  tone: "success",
};

/**
 * Builds a new object and leaves the given one untouched, as it still belongs to the store's
 * previous state.
 */
function omit(
  overrides: SessionVideoOverrides,
  isOmitted: (name: keyof SessionVideoOverrides) => boolean,
): SessionVideoOverrides {
  const kept = Object.entries(overrides).filter(
    ([name]) => !isOmitted(name as keyof SessionVideoOverrides),
  );
  return Object.fromEntries(kept);
}
