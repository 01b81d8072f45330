/*
 * Checks how a mapping is chosen, first for a console alone, then for a given controller, and last
 * which emulated device follows from a mapping. Settings pass through the real migration by way of
 * `completeSettings`, so built-in profiles are there beside those of a test.
 */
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

/**
 * A user's mapping with a single binding, so that one console control alone decides the outcome.
 * The cast lets the tables pass plain strings as ids.
 */
const custom = (id: string, systemId: string, systemControlId = "wiiA") =>
  ({
    bindings: [{ controllerControlId: "faceSouth", systemControlId }],
    builtIn: false,
    id,
    systemId,
    title: id,
  }) as CoreInputMappingProfile;

// Without a console the result is the "gba" profile, while an unknown console gets the very first
// of the list, "gb-standard". A default that names a deleted profile falls back to the console's
// first one.
test.each([
  ["n64", {}, "n64-modern"],
  ["wii", {}, "wii-remote-sideways"],
  ["ps2", {}, "ps2-standard"],
  [null, {}, "gba-standard"],
  ["unknown", {}, "gb-standard"],
  ["wii", { wii: "wii-classic-controller" }, "wii-classic-controller"],
  ["wii", { wii: "deleted" }, "wii-remote-sideways"],
])("%s with the defaults %j plays with %s", (platformId, defaults, expected) => {
  // Turns the short form of the table into stored rows; `{}` gives an empty list, so only built-in
  // defaults apply.
  const systemMappingDefaults = Object.entries(defaults).map(([systemId, mappingProfileId]) => ({
    mappingProfileId,
    systemId,
  }));
  const settings = completeSettings({ systemMappingDefaults });
  expect(resolveCoreInputMappingProfileForPlatform(settings, platformId).id).toBe(expected);
});

// "3:Pad" has to find rows stored as plain "Pad", and "1:Twin" one stored for slot 0, so the id
// text counts when the slot differs.
test.each([
  [
    "its mapping for the console, also when a related one's was stored first",
    "gb",
    "3:Pad",
    "gb-mine",
  ],
  ["that for a related console, when it has no other", "gbc", "3:Pad", "gba-mine"],
  ["none that lacks buttons of the console", "saturn", "3:Pad", "saturn-standard"],
  ["its mapping, also in another slot", "gb", "1:Twin", "gb-mine"],
  ["any mapping that fits, when the assigned one is gone", "gb", "Lost", "gb-standard"],
])("a controller plays with %s", (_, platformId, controllerId, expected) => {
  // The order matters: the "gba" row precedes the "gb" one, so taking the first related row would
  // fail the first case. "Pad" also has a "genesis" mapping, whose single button is not enough for
  // "saturn".
  const settings = completeSettings({
    controllerSystemMappingAssignments: [
      { controllerId: "Pad", mappingProfileId: "gba-mine", systemId: "gba" },
      { controllerId: "Pad", mappingProfileId: "gb-mine", systemId: "gb" },
      { controllerId: "Pad", mappingProfileId: "genesis-mine", systemId: "genesis" },
      { controllerId: "0:Twin", mappingProfileId: "gb-mine", systemId: "gb" },
      { controllerId: "Lost", mappingProfileId: "deleted", systemId: "gb" },
    ],
    coreMappingProfiles: ["gba", "gb", "genesis"].map((it) => custom(`${it}-mine`, it)),
  });
  const profile = resolveCoreInputMappingProfileForController(settings, platformId, controllerId);
  expect(profile.id).toBe(expected);
});

// "wiiZL" occurs only in the classic built-in, and one such binding is enough to select that
// device. "wiiA" alone is not, although the classic profile binds it too. Other consoles and an
// absent profile give null.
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
