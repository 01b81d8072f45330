/*
 * Turns a platform's controller settings into the list of keys that play, then answers two
 * questions from it: whether a key code plays at all, and what input state a set of held codes
 * amounts to. The bindings are worked out once, on creation, so changed settings or another
 * platform need a new keyboard. The caller owns the set of held codes; nothing here remembers a
 * key.
 */
import type { EmulatorInputState, EmulatorPlayerInputState } from "@retrovane/shared/emulation";
import {
  composeRuntimeInputMappingProfile,
  controllerPlayerIndexes,
  type DesktopControllerSettingsSnapshot,
  emulatorButtonIds,
  migrateDesktopControllerSettingsSnapshot,
} from "@retrovane/shared/input";
import type { PlatformId } from "@retrovane/shared/platform";

/** The keys that play, and what the runner is told while some of them are held. */
export function createKeyboard(
  settings: DesktopControllerSettingsSnapshot | null,
  platformId: PlatformId,
) {
  // The migration fills empty settings with the built-in profiles.
  const builtIn = {} as DesktopControllerSettingsSnapshot;
  const { gameplayBindings } = composeRuntimeInputMappingProfile(
    settings ?? migrateDesktopControllerSettingsSnapshot(builtIn),
    platformId,
  );
  const keys = gameplayBindings.flatMap(({ buttonId, playerIndex, source }) =>
    source.kind === "keyboardCode" ? { buttonId, code: source.code, playerIndex } : [],
  );

  // A button may have several keys; any one of them held is enough to press it.
  const isPressed = (heldCodes: ReadonlySet<string>, playerIndex: number, buttonId: string) =>
    keys.some(
      (key) =>
        key.playerIndex === playerIndex && key.buttonId === buttonId && heldCodes.has(key.code),
    );

  return {
    plays: (code: string) => keys.some((key) => key.code === code),
    readInputState(heldCodes: ReadonlySet<string>): EmulatorInputState {
      const players = controllerPlayerIndexes.map(
        (playerIndex): EmulatorPlayerInputState => ({
          analog: { left: { x: 0, y: 0 }, right: { x: 0, y: 0 } },
          buttons: emulatorButtonIds.map((buttonId) => ({
            buttonId,
            pressed: isPressed(heldCodes, playerIndex, buttonId),
          })),
          playerIndex,
        }),
      );
      // The state repeats the first player's sticks and buttons at its top level, so there must be
      // at least one player index: destructuring an empty list would throw.
      const [{ analog, buttons }] = players as [EmulatorPlayerInputState];
      return { analog, buttons, capturedAt: new Date().toISOString(), players, pointer: null };
    },
  };
}
