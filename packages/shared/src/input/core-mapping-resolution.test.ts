import { expect, test } from "vitest";
import { completeSettings } from "./controller-settings.fixture.ts";
import {
  type CoreInputMappingProfile,
  defaultCoreInputMappingProfiles,
} from "./core-input-mapping-profiles.ts";
import {
  resolveCoreInputMappingProfileForController,
  resolveCoreInputMappingProfileForPlatform,
  resolveLibretroControllerDeviceIdForCoreInputMappingProfile,
} from "./core-mapping-resolution.ts";

const custom = (id: string, systemId: string, systemControlId = "wiiA") =>
  ({
    bindings: [{ controllerControlId: "faceSouth", systemControlId }],
    builtIn: false,
    id,
    systemId,
    title: id,
  }) as CoreInputMappingProfile;

test.each([
  ["n64", {}, "n64-modern"],
  ["wii", {}, "wii-remote-sideways"],
  ["ps2", {}, "ps2-standard"],
  [null, {}, "gba-standard"],
  ["unknown", {}, "gb-standard"],
  ["wii", { wii: "wii-classic-controller" }, "wii-classic-controller"],
  ["wii", { wii: "deleted" }, "wii-remote-sideways"],
])("%s with the defaults %j plays with %s", (platformId, defaults, expected) => {
  const systemMappingDefaults = Object.entries(defaults).map(([systemId, mappingProfileId]) => ({
    mappingProfileId,
    systemId,
  }));
  const settings = completeSettings({ systemMappingDefaults });
  expect(resolveCoreInputMappingProfileForPlatform(settings, platformId).id).toBe(expected);
});

test.each([
  ["the assignment stored first, also of a related console", "3:Pad", "gba-mine"],
  ["its mapping, also in another slot", "1:Twin", "gb-mine"],
  ["any mapping that fits, when the assigned one is gone", "Lost", "gb-standard"],
])("a controller plays with %s", (_, controllerId, expected) => {
  const settings = completeSettings({
    controllerSystemMappingAssignments: [
      { controllerId: "Pad", mappingProfileId: "gba-mine", systemId: "gba" },
      { controllerId: "Pad", mappingProfileId: "gb-mine", systemId: "gb" },
      { controllerId: "0:Twin", mappingProfileId: "gb-mine", systemId: "gb" },
      { controllerId: "Lost", mappingProfileId: "deleted", systemId: "gb" },
    ],
    coreMappingProfiles: [custom("gba-mine", "gba"), custom("gb-mine", "gb")],
  });
  const profile = resolveCoreInputMappingProfileForController(settings, "gb", controllerId);
  expect(profile.id).toBe(expected);
});

test("the emulated controller follows from the mapping's controls", () => {
  const deviceOf = (profile: CoreInputMappingProfile | undefined) =>
    resolveLibretroControllerDeviceIdForCoreInputMappingProfile(profile);
  const builtIn = (id: string) => defaultCoreInputMappingProfiles.find((it) => it.id === id);
  const sideways = "dolphin-wiimote-sideways";
  const classic = "dolphin-wiimote-classic-controller-pro";
  expect(deviceOf(builtIn("wii-remote-sideways"))).toBe(sideways);
  expect(deviceOf(builtIn("wii-classic-controller"))).toBe(classic);
  expect(deviceOf(custom("mine", "wii", "wiiZL"))).toBe(classic);
  expect(deviceOf(custom("mine", "wii", "wiiA"))).toBe(sideways);
  expect(deviceOf(builtIn("snes-standard"))).toBeNull();
  expect(deviceOf(undefined)).toBeNull();
});
