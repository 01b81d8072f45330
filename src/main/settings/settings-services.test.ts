import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import type { DesktopInputMappingProfile, StoredControllerSettings } from "@retrovane/shared/input";
import {
  defaultDesktopAppSettingsSnapshot as appDefaults,
  defaultDesktopAudioVideoSettingsSnapshot as audioVideoDefaults,
} from "@retrovane/shared/settings";
import { app } from "electron";
import { beforeEach, expect, it } from "vitest";
import { DesktopAppSettingsService } from "./app-settings.ts";
import { DesktopAudioVideoSettingsService } from "./audio-video-settings.ts";
import { DesktopControllerSettingsService } from "./controller-settings.ts";
import { type DesktopDisplayMode, DesktopDisplayModeService } from "./display-mode.ts";
import { DesktopInputMappingProfileService } from "./input-mapping-profile.ts";
import { DesktopSettingsFile } from "./settings-file.ts";

let settingsFile: DesktopSettingsFile;

beforeEach(async () => {
  // The folder must be set before the first read or save, because the settings file derives its
  // path from `userData`.
  app.setPath("userData", await createTestFolder());
  settingsFile = new DesktopSettingsFile();
});

const controllerSettings: StoredControllerSettings = {
  advanced: { axisThreshold: 0.5, deadzone: 0.2, menuButtonOpensOnRelease: true },
  knownControllers: [],
  macros: [],
  playerAssignments: [{ playerIndex: 0, primaryControllerId: "0:Pad" }],
  profiles: [],
  shortcuts: [],
  systemDefaults: [],
};

type Changes = Record<string, Record<string, unknown>>;

/** A snapshot with some members changed; `undefined` in them is what a page may send, too. */
function change<Snapshot extends object>(snapshot: Snapshot, changes: Changes): Snapshot {
  // Goes through the sections of the snapshot, so a change for a section it doesn't have is
  // ignored. A member given as undefined still overrides the original, because a spread copies it.
  const sections = Object.entries(snapshot).map(([name, section]) => [
    name,
    { ...section, ...changes[name] },
  ]);
  return Object.fromEntries(sections);
}

// An empty second object means that everything given falls back to the defaults. Some values are
// adjusted instead: an interval of 7 is raised to 15, 29.5 is rounded to 30, and the gamer tag
// loses its surrounding spaces. Text isn't converted to a number, so an interval of "90" gives the
// default. In the last case the sound `metadataEnabled` survives beside the wrong `cheatsEnabled`.
it.each<[given: Changes, kept: Changes]>([
  [{ gameplay: { autosaveIntervalSeconds: 7 } }, { gameplay: { autosaveIntervalSeconds: 15 } }],
  [{ gameplay: { autosaveIntervalSeconds: 29.5 } }, { gameplay: { autosaveIntervalSeconds: 30 } }],
  [{ gameplay: { defaultGameSpeed: ".5x" } }, { gameplay: { defaultGameSpeed: "0.5x" } }],
  [{ clips: { outputFormat: "avi", quality: "best", replayLengthSeconds: 40 } }, {}],
  [{ clips: { replayLengthSeconds: 45 } }, { clips: { replayLengthSeconds: 45 } }],
  [
    {
      netplay: {
        enabled: false,
        gamerTag: "  Ace_01 ",
        inputDelayFrames: 5,
        relayBaseUrl: "https://elsewhere.example",
      },
    },
    { netplay: { gamerTag: "Ace_01" } },
  ],
  [{ netplay: { gamerTag: "ab" } }, {}],
  [
    {
      gameplay: { autosaveIntervalSeconds: "90", autosaveTiming: "never", resumeBehavior: null },
      library: { artworkSource: undefined, zipArchivesEnabled: "no" },
      services: { cheatsEnabled: 0, metadataEnabled: false },
    },
    { services: { metadataEnabled: false } },
  ],
])("of the app settings %j, keeps %j beside the defaults", async (given, kept) => {
  const service = new DesktopAppSettingsService(settingsFile);
  const expected = change(appDefaults, kept);
  expect(await service.saveSettings(change(appDefaults, given))).toEqual(expected);
  // Read back from the settings file too, so that the answer and the stored record can't differ
  // unnoticed.
  expect((await settingsFile.read()).appSettings).toEqual(expected);
});

it("refuses what is no settings section, and keeps the stored ones", async () => {
  const service = new DesktopAppSettingsService(settingsFile);
  // One section is saved first, so there is something a refused payload could damage.
  const clips = { ...appDefaults.clips, replayBufferEnabled: true };
  const stored = await service.saveClipSettings(clips);
  for (const payload of [undefined, null, 5, []]) {
    await expect(service.saveClipSettings(payload as never)).rejects.toThrow("clips");
    await expect(service.saveSettings(payload as never)).rejects.toThrow("incomplete");
  }
  // Here the payload is an object but has just one section, so the message names a missing one.
  await expect(service.saveSettings({ clips } as never)).rejects.toThrow("gameplay");
  expect(await service.getSettings()).toEqual(stored);
});

it("says what is wrong with an input profile, and keeps the stored one", async () => {
  const mappings = new DesktopInputMappingProfileService(settingsFile);
  // `shortcutBindings` is absent, which its test allows; the other members are required.
  const profile = {
    gameplayBindings: [],
    id: "a",
    maxControllers: 4,
    menuBindings: [],
    title: "A",
  };
  await mappings.saveProfile(profile);
  // The first title has the wrong type. The second is text but, at 20 million characters, far
  // beyond the 100,000 that `isText` accepts.
  for (const title of [5, "x".repeat(20_000_000)]) {
    await expect(mappings.saveProfile({ ...profile, title } as never)).rejects.toThrow('"title"');
  }
  expect(await mappings.getProfile()).toEqual(profile);
});

// Volumes are brought into range: 150 gives 100, -3 gives 0 and 62.5 gives 63. The string "50"
// fails its type test and gives the default, while NaN passes as a number and is replaced later by
// `toPercent`. A frame rate limit of 30 is dropped even though it is a number, and a label beside
// the system default device is dropped with it.
it.each<[given: Changes, kept: Changes]>([
  [{ audio: { emulatorVolume: 150 } }, { audio: { emulatorVolume: 100 } }],
  [{ audio: { emulatorVolume: -3 } }, { audio: { emulatorVolume: 0 } }],
  [{ audio: { emulatorVolume: 62.5 } }, { audio: { emulatorVolume: 63 } }],
  [{ audio: { emulatorVolume: "50", startMuted: "yes" } }, {}],
  [{ audio: { outputDeviceId: "", outputDeviceLabel: "Speakers" } }, {}],
  [{ voice: { inputDeviceId: "systemDefault", inputDeviceLabel: "Microphone" } }, {}],
  [
    { audio: { outputDeviceId: "usb-1", outputDeviceLabel: "Headset" } },
    { audio: { outputDeviceId: "usb-1", outputDeviceLabel: "Headset" } },
  ],
  [{ video: { hardwareRenderFrameRateLimit: 30, scaling: "huge", shaderPresetId: null } }, {}],
  [{ video: { displayMode: "fullscreen" } }, { video: { displayMode: "fullscreen" } }],
  [{ voice: { activationThreshold: undefined, mode: "loud", outputVolume: Number.NaN } }, {}],
])("of the audio and video settings %j, keeps %j beside the defaults", async (given, kept) => {
  const service = new DesktopAudioVideoSettingsService(settingsFile);
  // Changes are laid over the defaults, so members not mentioned in a case are checked as well.
  const expected = change(audioVideoDefaults, kept);
  expect(await service.saveSettings(change(audioVideoDefaults, given))).toEqual(expected);
  expect((await settingsFile.read()).audioVideoSettings).toEqual(expected);
});

it("composes the input mapping from saved controller settings, and keeps it without them", async () => {
  const controllers = new DesktopControllerSettingsService(settingsFile);
  const mappings = new DesktopInputMappingProfileService(settingsFile);
  const own = {
    gameplayBindings: [],
    id: "own",
    maxControllers: 1,
    menuBindings: [],
    title: "Own",
  };
  await mappings.saveProfile(own as unknown as DesktopInputMappingProfile);
  // Null clears the controller settings, but the update then carries over the record's own
  // mapping, so "own" has to survive.
  expect(await controllers.saveSettings(null)).toBeNull();
  expect(await mappings.getProfile()).toEqual(own);

  const saved = await controllers.saveSettings(controllerSettings);
  // The given settings have no `schemaVersion`; the migration adds it before they are stored.
  expect(saved?.schemaVersion).toBe(7);
  expect(await controllers.getSettings()).toEqual(saved);
  // It is enough that the profile has changed: with settings present, the composed mapping takes
  // the place of the user's own.
  expect(await mappings.getProfile()).not.toEqual(own);
});

it("refuses incomplete controller settings, and keeps the stored ones", async () => {
  const controllers = new DesktopControllerSettingsService(settingsFile);
  const saved = await controllers.saveSettings(controllerSettings);
  // Destructuring is used to leave out one required list. The service throws before it migrates or
  // updates anything, so a default can't cover the gap.
  const { playerAssignments, ...incomplete } = controllerSettings;
  await expect(controllers.saveSettings(incomplete)).rejects.toThrow("incomplete");
  expect(await controllers.getSettings()).toEqual(saved);
});

it.each<[DesktopDisplayMode, isFullScreen: boolean, change: string[]]>([
  ["fullscreen", true, []],
  ["fullscreenWindow", false, ["maximize"]],
  ["windowed", false, ["unmaximize"]],
])("brings a maximised window to the display mode %s", (displayMode, isFullScreen, change) => {
  // Both the full screen flag and the names of the other calls go into this one list, so their
  // order is tested too.
  const calls: unknown[] = [];
  new DesktopDisplayModeService().applyDisplayMode(
    {
      // The window has to report itself as maximized, or "windowed" would skip `unmaximize`.
      isMaximized: () => true,
      maximize: () => calls.push("maximize"),
      setFullScreen: (flag) => calls.push(flag),
      unmaximize: () => calls.push("unmaximize"),
    },
    displayMode,
  );
  // The flag must come first, as full screen is set or left before the size changes.
  expect(calls).toEqual([isFullScreen, ...change]);
});
