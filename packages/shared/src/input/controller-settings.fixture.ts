import type { DesktopControllerSettingsSnapshot } from "./controller-settings.ts";

/** The least that a settings file can hold, with the members of a test. */
export function storedSettings(
  members: Partial<DesktopControllerSettingsSnapshot> = {},
): DesktopControllerSettingsSnapshot {
  return {
    advanced: { axisThreshold: 0.55, deadzone: 0.18, menuButtonOpensOnRelease: true },
    knownControllers: [],
    macros: [],
    playerAssignments: [],
    profiles: [],
    shortcuts: [],
    systemDefaults: [],
    ...members,
  };
}
