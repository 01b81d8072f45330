/*
 * Checks how stored controller settings turn into the mapping that a running game reads, through
 * one function alone. The first test follows old settings, which hold whole mappings, from the
 * console's default down to each player's bindings. The second covers what ends in null and what
 * already counts as the new form.
 */
import { expect, test } from "vitest";
import { storedSettings } from "./controller-settings.fixture.ts";
import { buttonSource } from "./input-binding-source.ts";
import { resolveInputMappingProfileForPlatform } from "./input-mapping-resolution.ts";

/**
 * Binds one button for players 0 and 1 and for the menu, so the button number in a result tells
 * which profile it came from.
 */
const legacyProfile = (id: string, button: number) => ({
  builtIn: false,
  id,
  inputMappingProfile: {
    gameplayBindings: [0, 1].map((playerIndex) => ({
      buttonId: "a" as const,
      playerIndex,
      source: buttonSource(button),
    })),
    id,
    maxControllers: 4,
    menuBindings: [{ actionId: "confirm" as const, source: buttonSource(button) }],
    title: id,
  },
  systemIds: [],
  title: id,
});

test("settings that were never migrated give each player a legacy profile", () => {
  // No default is stored for gb itself. Its candidates are gb and then gba, so the default of gba
  // selects "first".
  const settings = storedSettings({
    playerAssignments: [{ playerIndex: 1, profileId: "second" }],
    profiles: [legacyProfile("first", 1), legacyProfile("second", 2)],
    systemDefaults: [{ profileId: "first", systemId: "gba" }],
  });
  const mapping = resolveInputMappingProfileForPlatform(settings, "gb");
  expect(mapping?.id).toBe("first:resolved:gb");
  expect(mapping?.gameplayBindings.map((it) => [it.playerIndex, it.source])).toEqual([
    [0, buttonSource(1)],
    [1, buttonSource(2)],
  ]);
  expect(mapping?.shortcutBindings).toEqual(mapping?.gameplayBindings);
  expect(mapping?.menuBindings).toEqual([{ actionId: "confirm", source: buttonSource(1) }]);
});

test("without settings, or without a profile in old ones, there is no mapping", () => {
  expect(resolveInputMappingProfileForPlatform(null, "gb")).toBeNull();
  expect(resolveInputMappingProfileForPlatform(storedSettings(), "gb")).toBeNull();
  // An empty list is still a stored list, so these settings take the new path and get a mapping.
  const current = storedSettings({ coreMappingProfiles: [] });
  expect(resolveInputMappingProfileForPlatform(current, null)?.id).toBe(
    "runtime:gba-standard:default",
  );
});
