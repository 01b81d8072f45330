/*
 * Checks AudioVideo together with a real SavedSettings whose storage is an object in memory. The
 * tests look at what the running game is told, what ends up stored and which toasts appear, above
 * all when changes overlap or fail. To steer the order of events they replace single saves or game
 * calls with ones that wait or reject.
 */
import { defaultDesktopAudioVideoSettingsSnapshot } from "@retrovane/shared/settings";
import { expect, test, vi } from "vitest";
import type { DesktopToast } from "../toasts/toast-queue.ts";
import { AudioVideo, resolveEffectiveVideoSettings } from "./audio-video.ts";
import { SavedSettings } from "./saved-settings.ts";

function createAudioVideo(video: Partial<typeof defaultDesktopAudioVideoSettingsSnapshot.video>) {
  const defaults = defaultDesktopAudioVideoSettingsSnapshot;
  // A new object with its own video section, so that saving in one test doesn't alter the shared
  // defaults.
  const stored = { ...defaults, video: { ...defaults.video, ...video } };
  // Replaces a whole section, then answers with a copy, so that later saves can't reach into what
  // was handed out before.
  const save = vi.fn(async (section: keyof typeof stored, value: object) =>
    structuredClone(Object.assign(stored, { [section]: value })),
  );
  const game = {
    setRunningAudioSettings: vi.fn(async () => {}),
    setRunningHardwareRenderFrameRateLimit: vi.fn(async () => {}),
    setRunningVideoPerformanceMode: vi.fn(async () => {}),
  };
  const toasts: DesktopToast[] = [];
  const audioVideo = new AudioVideo({
    ...game,
    settings: new SavedSettings({
      defaults: { ...defaults },
      load: async () => structuredClone(stored),
      save: {
        audio: (value) => save("audio", value),
        video: (value) => save("video", value),
        voice: (value) => save("voice", value),
      },
    }),
    showToast: (toast) => toasts.push(toast),
  });
  // The shader that the picture is drawn with: the one of the session if there is one, otherwise
  // the saved one.
  const readShader = () => {
    const { overrides } = audioVideo.store.getState();
    return resolveEffectiveVideoSettings(audioVideo.settings.current.video, overrides)
      .shaderPresetId;
  };
  return { audioVideo, game, readShader, save, stored, toasts };
}

test("mutes the game also when voice and video settings are changed meanwhile", async () => {
  const { audioVideo, game, stored, toasts } = createAudioVideo({});
  await Promise.all([
    audioVideo.toggleAudioMuted(),
    audioVideo.setVoiceSettings({}),
    audioVideo.setVideoSettings({ shaderPresetId: "crtGlow" }),
  ]);
  // Of the three changes only the audio one speaks to the game, hence exactly one call.
  expect(game.setRunningAudioSettings).toHaveBeenCalledExactlyOnceWith(stored.audio);
  expect(stored).toMatchObject({
    audio: { startMuted: true },
    video: { shaderPresetId: "crtGlow" },
  });
  expect(toasts.map(({ title }) => title)).toEqual(["Audio muted"]);
});

test("the game hears only the last of several volumes, and a refusal keeps what was saved", async () => {
  const { audioVideo, game, stored, toasts } = createAudioVideo({});
  game.setRunningAudioSettings.mockRejectedValueOnce(new Error("The game has ended."));
  // 12.6 is rounded to 13 and 140 is cut to 100. Both changes share one request, and its refusal
  // brings no second one, because the saves themselves succeeded.
  await Promise.all([audioVideo.setEmulatorVolume(12.6), audioVideo.setEmulatorVolume(140)]);
  expect(game.setRunningAudioSettings).toHaveBeenCalledOnce();
  expect(stored.audio.emulatorVolume).toBe(100);
  expect(audioVideo.settings.current.audio.emulatorVolume).toBe(100);
  expect(toasts[0]).toEqual({
    message: "The game has ended.",
    title: "Audio update failed",
    tone: "danger",
  });
});

test("the game follows a volume while it is being stored, and comes back when that fails", async () => {
  const { audioVideo, game, save } = createAudioVideo({});
  // Once the settings are loaded, the game is told without waiting for the save, which this test
  // depends on.
  await audioVideo.refreshAudioVideoSettings();
  let failToSave = () => {};
  // Holds the save open until failToSave is called, so the volume can be heard before it is
  // stored.
  save.mockImplementationOnce(
    () =>
      new Promise((_resolve, reject) => {
        failToSave = () => reject(new Error("The disk is full."));
      }),
  );
  const changed = audioVideo.setEmulatorVolume(5);
  // The request starts a little later than the change, so this polls until the newest call carries
  // the volume.
  const heard = (emulatorVolume: number) =>
    vi.waitFor(() =>
      expect(game.setRunningAudioSettings).toHaveBeenLastCalledWith(
        expect.objectContaining({ emulatorVolume }),
      ),
    );
  await heard(5);
  failToSave();
  await changed;
  // The failed save takes the settings back to the volume from before, 80, and the game is told
  // once more.
  await heard(80);
});

test("a saved mute is heard, also when a volume changed meanwhile can't be saved", async () => {
  const { audioVideo, game, save, stored } = createAudioVideo({});
  let volumeChanged: Promise<void> | undefined;
  save.mockImplementationOnce(async (_section, audio) => {
    // The volume changes while the mute is still being saved, and the save that follows is the one
    // that fails. Only the volume may fall back then.
    volumeChanged = audioVideo.setEmulatorVolume(5);
    save.mockRejectedValueOnce(new Error("The disk is full."));
    return structuredClone(Object.assign(stored, { audio }));
  });
  await audioVideo.toggleAudioMuted();
  await volumeChanged;
  expect(game.setRunningAudioSettings).toHaveBeenLastCalledWith(
    expect.objectContaining({ emulatorVolume: 80, startMuted: true }),
  );
});

test("a shader of the running game gives way to one that is saved, and can be switched off", async () => {
  const { audioVideo, readShader } = createAudioVideo({ shaderPresetId: "crtGlow" });
  await audioVideo.refreshAudioVideoSettings();
  audioVideo.setRuntimeShaderPreset("vhsLite");
  // The first press finds "vhsLite" shown and switches it off; the second finds "off" and returns
  // to the saved "crtGlow".
  const shown = [readShader()];
  for (let press = 0; press < 2; press++) {
    audioVideo.toggleDefaultShaderPreset();
    shown.push(readShader());
  }
  expect(shown).toEqual(["vhsLite", "off", "crtGlow"]);
  audioVideo.setRuntimeShaderPreset("vhsLite");
  // Differs from the saved "crtGlow", so the session's "vhsLite" has to make way.
  await audioVideo.setVideoSettings({ shaderPresetId: "posterized" });
  expect(readShader()).toBe("posterized");
});

test("only a shader that was chosen during play, and can't be drawn, is told of", async () => {
  const { audioVideo, toasts } = createAudioVideo({ shaderPresetId: "crtGlow" });
  await audioVideo.refreshAudioVideoSettings();
  // Empties the list as it reads, so each check sees only the toasts since the last one.
  const listTitles = () => toasts.splice(0).map(({ title }) => title);
  // This shader comes from the settings and wasn't chosen during play, so nothing is said.
  audioVideo.noteUnavailableShader("crtGlow");
  expect(listTitles()).toEqual([]);
  // Already shown and already noted as undrawable, so the choice is answered with the warning at
  // once.
  audioVideo.setRuntimeShaderPreset("crtGlow"); // isn't drawn anew
  expect(listTitles()).toEqual(["Shader unavailable"]);
  audioVideo.setRuntimeShaderPreset("off");
  // Adds no toast: the one expected next comes from choosing "off".
  audioVideo.noteUnavailableShader("off");
  expect(listTitles()).toEqual(["Shader off"]);
  audioVideo.toggleDefaultShaderPreset();
  audioVideo.noteUnavailableShader("crtGlow");
  // A shared key lets the newer shader message replace the older one.
  expect(new Set(toasts.map(({ dedupeKey }) => dedupeKey)).size).toBe(1);
  expect(listTitles()).toEqual(["Shader restored", "Shader unavailable"]);
  // Forgets that the shader was chosen, so the same report is silent again.
  audioVideo.resetSessionOverrides();
  audioVideo.noteUnavailableShader("crtGlow");
  expect(listTitles()).toEqual([]);
});
