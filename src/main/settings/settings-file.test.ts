/*
 * Checks how the settings file reads damaged or incomplete records, recovers from its backup and
 * orders simultaneous updates. Each test gets its own folder as Electron's user data path and a
 * new `DesktopSettingsFile`, so no record or queue carries over. Records are either written
 * straight to disk, past all checks, or saved through the services.
 */
import { readFile } from "node:fs/promises";
import path from "node:path";
import { createTestFolder, writeFiles } from "@retrovane/node-kit/testing/test-files";
import { migrateDesktopControllerSettingsSnapshot } from "@retrovane/shared/input";
import {
  createDefaultDesktopSettingsRecord,
  type DesktopSettingsRecord,
} from "@retrovane/shared/settings";
import { app } from "electron";
import { beforeEach, describe, expect, it } from "vitest";
import { DesktopAppSettingsService } from "./app-settings.ts";
import { DesktopAudioVideoSettingsService } from "./audio-video-settings.ts";
import { DesktopSettingsFile } from "./settings-file.ts";

const fileName = "retrovane-desktop-settings.json";
const defaults = createDefaultDesktopSettingsRecord();
const { audio, video, voice } = defaults.audioVideoSettings;
const { clips, gameplay, library, services } = defaults.appSettings;
/**
 * `knownControllers` is left out on purpose: the check accepts its absence, while the five lists
 * here must be arrays.
 */
const controllerSettings = {
  advanced: { axisThreshold: 0.5, deadzone: 0.2, menuButtonOpensOnRelease: true },
  macros: [],
  playerAssignments: [],
  profiles: [],
  shortcuts: [],
  systemDefaults: [],
};

let folder: string;
let settingsFile: DesktopSettingsFile;

beforeEach(async () => {
  folder = await createTestFolder();
  // The file's path is built from `userData`, so this has to point at the new folder before the
  // test reads or saves.
  app.setPath("userData", folder);
  settingsFile = new DesktopSettingsFile();
});

/**
 * Goes around the services, which would repair or refuse the damaged values these tests need on
 * disk. `JSON.stringify` leaves out object members that are undefined, so such a member is simply
 * absent from the file.
 */
const store = (content: unknown) => writeFiles(folder, { [fileName]: JSON.stringify(content) });

describe("a stored record", () => {
  it("keeps its mappings when another value of the controller settings is damaged", async () => {
    const macro = { id: "dash", steps: [], title: "Dash" };
    // `advanced` has a string for a number and lacks its other members. The check looks at the
    // lists alone and passes it on to the migration. Were `advanced` checked there too, the whole
    // section would become null and the macro would be gone.
    await store({
      controllerSettings: { ...controllerSettings, advanced: { deadzone: "0.2" }, macros: [macro] },
    });
    const stored = (await settingsFile.read()).controllerSettings;
    expect(stored?.macros).toMatchObject([{ id: "dash" }]);
    expect(stored?.advanced.deadzone).toBeTypeOf("number");
  });

  // The third element of a case holds just the parts that differ from the default record. In the
  // damaged case a volume of 150 becomes 100, and the controller settings become null because one
  // of their lists is missing. Of the three folder paths, the empty one and the number are
  // dropped, while "games/../roms" is resolved to an absolute path ending in "roms".
  it.each<[string, unknown, Partial<DesktopSettingsRecord>]>([
    ["that is no record is the default one", [], {}],
    [
      "may have a speed of an older version, and lack newer sections",
      { appSettings: { gameplay: { ...gameplay, defaultGameSpeed: "1-5x" }, library, services } },
      {
        appSettings: {
          ...defaults.appSettings,
          gameplay: { ...gameplay, defaultGameSpeed: "1.5x" },
        },
      },
    ],
    [
      "loses only what is damaged",
      {
        appSettings: {
          clips: null,
          gameplay: { ...gameplay, autosaveTiming: "never", resumeBehavior: "always" },
          library: undefined,
          services: { ...services, cheatsEnabled: false },
        },
        audioVideoSettings: { audio: { ...audio, emulatorVolume: 150 }, video },
        controllerSettings: { ...controllerSettings, systemDefaults: undefined },
        inputMappingProfile: { id: "mine" },
        watchFolderPaths: ["", 5, "games/../roms"],
      },
      {
        appSettings: {
          ...defaults.appSettings,
          gameplay: { ...gameplay, resumeBehavior: "always" },
          services: { ...services, cheatsEnabled: false },
        },
        audioVideoSettings: { audio: { ...audio, emulatorVolume: 100 }, video, voice },
        watchFolderPaths: [path.resolve("roms")],
      },
    ],
    [
      "may lack the newer video members, and never keeps another frame-rate limit",
      {
        audioVideoSettings: {
          audio,
          video: {
            aspectRatio: "wide",
            displayMode: "fullscreen",
            hardwareRenderFrameRateLimit: 45,
            scaling: "integer",
          },
        },
      },
      {
        audioVideoSettings: {
          audio,
          video: { ...video, aspectRatio: "wide", displayMode: "fullscreen", scaling: "integer" },
          voice,
        },
      },
    ],
    [
      "has its controller settings brought to the current schema",
      { controllerSettings },
      {
        controllerSettings: migrateDesktopControllerSettingsSnapshot({
          ...controllerSettings,
          knownControllers: [],
        } as never),
      },
    ],
  ])("%s", async (_what, stored, expected) => {
    await store(stored);
    // The spread is shallow, so an expected section replaces the default one completely and must
    // be spelled out in full.
    expect(await settingsFile.read()).toEqual({ ...defaults, ...expected });
  });

  it("that was cut in half is read from its backup, which the next save leaves alone", async () => {
    const appSettings = new DesktopAppSettingsService(settingsFile);
    // Two saves are needed: the assertions below want a backup that already holds the first one.
    await appSettings.saveGameplaySettings({ ...gameplay, autosaveEnabled: false });
    await appSettings.saveServiceSettings({ ...services, cheatsEnabled: false });
    // Taken before the damage, to be compared later with what the next save leaves behind.
    const backup = await readFile(path.join(folder, `${fileName}.bak`), "utf8");
    const text = await readFile(settingsFile.filePath, "utf8");
    // Half of a JSON object lacks its closing brace, so it can't be parsed and the backup has to
    // be used.
    await writeFiles(folder, { [fileName]: text.slice(0, text.length / 2) });

    expect((await appSettings.getSettings()).gameplay.autosaveEnabled).toBe(false);
    // This save finds a broken main file. Copying that over the backup would destroy the last good
    // record.
    await appSettings.saveClipSettings({ ...clips, quality: "high" });
    expect(await readFile(path.join(folder, `${fileName}.bak`), "utf8")).toBe(backup);
    // The earlier gameplay value must still be there, which shows that the save built on the
    // recovered record and not on the defaults.
    expect(await appSettings.getSettings()).toMatchObject({
      clips: { quality: "high" },
      gameplay: { autosaveEnabled: false },
    });
  });
});

describe("updates", () => {
  it("of several sections at the same moment all last", async () => {
    const appSettings = new DesktopAppSettingsService(settingsFile);
    const audioVideoSettings = new DesktopAudioVideoSettingsService(settingsFile);
    // All three are started before any is awaited. If each read the record at once and wrote its
    // own copy, the last write would undo the others; two of them even change the same
    // `appSettings` part.
    await Promise.all([
      appSettings.saveGameplaySettings({ ...gameplay, autosaveEnabled: false }),
      audioVideoSettings.saveAudioSettings({ ...audio, startMuted: true }),
      appSettings.saveLibrarySettings({ ...library, zipArchivesEnabled: false }),
    ]);
    expect(await settingsFile.read()).toEqual({
      ...defaults,
      appSettings: {
        ...defaults.appSettings,
        gameplay: { ...gameplay, autosaveEnabled: false },
        library: { ...library, zipArchivesEnabled: false },
      },
      audioVideoSettings: { audio: { ...audio, startMuted: true }, video, voice },
    });
  });

  it("without a record fail", async () => {
    // The cast gets undefined past the type check, as a careless updater might return it. The
    // update must reject with its own message instead of storing nothing.
    await expect(settingsFile.update(() => undefined as never)).rejects.toThrow(
      "Desktop settings update did not produce a settings record.",
    );
  });
});
