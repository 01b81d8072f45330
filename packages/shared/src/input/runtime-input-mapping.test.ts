/*
 * Checks the mapping that is composed for a running game from the stored slots, the controllers'
 * profiles and the console. The tests build settings, compose them for a platform and then ask
 * which player's buttons a single physical input presses. They go from empty settings through
 * assigned pads and keyboards to edited profiles and session overrides. What matters throughout is
 * which device a binding is for, since a pad and a keyboard can share a slot or a profile.
 */
import { describe, expect, test } from "vitest";
import {
  type ControllerInputProfile,
  keyboardControllerInputProfile,
  standardControllerInputProfile,
} from "./controller-input-profiles.ts";
import { completeSettings } from "./controller-settings.fixture.ts";
import type { ControllerPlayerAssignment } from "./controller-settings.ts";
import { migrateDesktopControllerSettingsSnapshot } from "./controller-settings-migration.ts";
import { axisSource, buttonSource, keySource, sourceKey } from "./input-binding-source.ts";
import type { DesktopInputMappingProfile } from "./input-mapping-profile.ts";
import { assignBackupToPlayerSlot } from "./player-slots.ts";
import { composeRuntimeInputMappingProfile } from "./runtime-input-mapping.ts";

/**
 * Two of these pads differ only in the number before the colon, as two equal pads do. The tests
 * with a single digit there can cut it off with slice(2).
 */
const standardPad = (slot: number) =>
  `${slot}:Xbox One S Controller (STANDARD GAMEPAD Vendor: 045e Product: 02ea)`;

/**
 * The position gives the player. An empty object is a slot that is stored but has no controller,
 * which is not the same as a slot that is missing.
 */
const players = (...slots: Partial<ControllerPlayerAssignment>[]) =>
  slots.map((slot, playerIndex) => ({ playerIndex, ...slot }));

/** The buttons that a source presses, as "player:button". */
function pressedBy(
  bindings: DesktopInputMappingProfile["gameplayBindings"] = [],
  source = buttonSource(0),
): string[] {
  // Sources are objects without an identity of their own, so they are compared by their JSON text.
  // The result keeps the order of the bindings.
  return bindings
    .filter((it) => sourceKey(it.source) === sourceKey(source))
    .map((it) => `${it.playerIndex}:${it.buttonId}`);
}

describe("with nothing stored", () => {
  const runtime = composeRuntimeInputMappingProfile(completeSettings(), "snes");

  test("any pad plays for its player, and the keyboard for the first", () => {
    expect(runtime.id).toBe("runtime:snes-standard:snes");
    // Button 0 is the lower face button in the standard layout, which is b on this console; it is
    // bound once for each of the four players.
    expect(pressedBy(runtime.gameplayBindings)).toEqual(["0:b", "1:b", "2:b", "3:b"]);
    // The keyboard is a single device, so its keys must not press buttons for the other three
    // players as well.
    expect(pressedBy(runtime.gameplayBindings, keySource("KeyZ"))).toEqual(["0:b"]);
    expect(pressedBy(runtime.shortcutBindings, keySource("KeyZ"))).toEqual(["0:b"]);
  });

  test("any pad and the keyboard steer the menu", () => {
    const toggles = runtime.menuBindings.filter(({ actionId }) => actionId === "toggleMenu");
    expect(toggles.map(({ source }) => source)).toContainEqual(buttonSource(16));
    expect(toggles.map(({ source }) => source)).toContainEqual(keySource("Escape"));
    // A binding without a controllerId is open to any pad, which is right as long as none is
    // assigned.
    expect(toggles.every(({ controllerId }) => controllerId === undefined)).toBe(true);
  });

  test("pads go on playing when the keyboard is switched on and off as a second input", () => {
    // Assigning fills up the list to four slots, and they stay stored when the keyboard is taken
    // out again. Both settings thus have empty slots but no assigned pad, and these slots must not
    // shut the pads out.
    const withKeyboard = assignBackupToPlayerSlot(completeSettings(), "keyboard", 1);
    const without = assignBackupToPlayerSlot(withKeyboard, "keyboard", null);
    for (const settings of [withKeyboard, without]) {
      const { gameplayBindings, shortcutBindings } = composeRuntimeInputMappingProfile(
        settings,
        "snes",
      );
      expect(pressedBy(gameplayBindings)).toEqual(["0:b", "1:b", "2:b", "3:b"]);
      expect(pressedBy(shortcutBindings)).toEqual(["0:b", "1:b", "2:b", "3:b"]);
    }
  });
});

test("a slot left empty beside an assigned pad stays empty", () => {
  const settings = completeSettings({
    playerAssignments: players({ primaryControllerId: standardPad(0) }, {}),
  });
  const { gameplayBindings } = composeRuntimeInputMappingProfile(settings, "snes");
  // Player 1 has a stored slot with nothing in it and gets no binding. Players 2 and 3 have no
  // stored slot and keep theirs.
  expect(pressedBy(gameplayBindings)).toEqual(["0:b", "2:b", "3:b"]);
});

describe("a pad in the browser's standard layout", () => {
  const settings = completeSettings({
    playerAssignments: players({ primaryControllerId: standardPad(0) }),
  });

  // The numbers follow the browser's standard layout: 6 and 7 are the triggers, 8 is the left one
  // of the middle buttons, and axis 3 pushed to -1 is the right stick held up.
  test.each([
    ["snes", buttonSource(8), "select"],
    ["ps1", buttonSource(6), "l2"],
    ["n64", buttonSource(7), "z"],
    ["n64", axisSource(3, -1), "cUp"],
    ["wii", buttonSource(0), "b"],
  ])("on %s: %o presses %s", (platformId, source, buttonId) => {
    const { gameplayBindings } = composeRuntimeInputMappingProfile(settings, platformId);
    expect(pressedBy(gameplayBindings, source)).toContain(`0:${buttonId}`);
  });

  test("moves a console's stick, while its d-pad presses buttons", () => {
    const { gameplayBindings } = composeRuntimeInputMappingProfile(settings, "n64");
    const targetOf = (source: ReturnType<typeof buttonSource>) =>
      gameplayBindings.find((it) => sourceKey(it.source) === sourceKey(source))?.analogTarget;
    // Axis 1 at -1 is the left stick held up, and it must arrive as a stick movement, not as a
    // button.
    expect(targetOf(axisSource(1, -1))).toMatchObject({
      axis: "y",
      direction: -1,
      stickId: "left",
    });
    // Button 12 is up on the d-pad. Null also proves that the binding exists, since a missing one
    // would give undefined.
    expect(targetOf(buttonSource(12))).toBeNull();
  });
});

test("a pad that the browser leaves in its own order plays by the controller database", () => {
  // The id lacks the words STANDARD GAMEPAD, so the button numbers are the pad's own. Here 1
  // presses b and 0 presses a, where a standard pad has b on 0.
  const settings = completeSettings({
    playerAssignments: players({ primaryControllerId: "0:Pad (Vendor: 2dc8 Product: 6001)" }),
  });
  const { gameplayBindings } = composeRuntimeInputMappingProfile(settings, "snes");
  expect(pressedBy(gameplayBindings, buttonSource(1))).toContain("0:b");
  expect(pressedBy(gameplayBindings, buttonSource(0))).toContain("0:a");
});

test("of two equal pads, one remapped, each plays its own way and both reach the menu", () => {
  // Button 0 acts as the right face button here, which is a on this console, while Menu stays on
  // button 16.
  const swapped: ControllerInputProfile = {
    ...standardControllerInputProfile,
    bindings: [
      { controlId: "faceEast", source: buttonSource(0) },
      { controlId: "menu", source: buttonSource(16) },
    ],
    builtIn: false,
    id: "swapped",
  };
  const settings = migrateDesktopControllerSettingsSnapshot(
    completeSettings({
      controllerProfiles: [swapped],
      playerAssignments: players(
        { primaryControllerId: standardPad(0) },
        { primaryControllerId: standardPad(1), primaryProfileId: "swapped" },
      ),
    }),
  );
  const { gameplayBindings, menuBindings } = composeRuntimeInputMappingProfile(settings, "snes");
  // Players 2 and 3 have no stored slot and still answer to button 0, so only the first two
  // presses are compared.
  expect(pressedBy(gameplayBindings).slice(0, 2)).toEqual(["0:b", "1:a"]);
  const toggles = menuBindings.filter(
    ({ actionId, source }) =>
      actionId === "toggleMenu" && sourceKey(source) === sourceKey(buttonSource(16)),
  );
  // Each toggle names its own pad and player, so equal buttons on two equal pads remain two
  // bindings.
  expect(toggles.map((it) => [it.controllerId, it.playerIndex])).toEqual([
    [standardPad(0), 0],
    [standardPad(1), 1],
  ]);
});

test("a keyboard in a slot plays there alone, and a pad with its profile plays as pads do", () => {
  // Player 0 has a pad that carries the keyboard's profile; player 1 has the real keyboard and a
  // pad beside it.
  const settings = completeSettings({
    playerAssignments: players(
      { primaryControllerId: standardPad(0), primaryProfileId: "keyboard" },
      { backupControllerId: standardPad(1), primaryControllerId: "keyboard" },
    ),
  });
  const { gameplayBindings, menuBindings } = composeRuntimeInputMappingProfile(settings, "snes");
  // Neither the profile of player 0 nor the usual first-player keyboard may bind the key a second
  // time.
  expect(pressedBy(gameplayBindings, keySource("KeyZ"))).toEqual(["1:b"]);
  expect(pressedBy(gameplayBindings)).toEqual(["0:b", "1:b", "2:b", "3:b"]);
  expect(menuBindings[0]).toMatchObject({ controllerId: standardPad(0), playerIndex: 0 });
});

test("of a profile with keys and buttons each device takes its own", () => {
  // This profile has the keyboard's id but holds only a pad button and no key.
  const keyboard = {
    bindings: [{ controlId: "faceEast" as const, source: buttonSource(0) }],
    builtIn: true,
    id: "keyboard",
    maxControllers: 1,
    title: "Keyboard",
  };
  // Button 0 and KeyB both stand for the right face button, so either device should press a.
  const mixed = {
    ...keyboard,
    bindings: [...keyboard.bindings, { controlId: "faceEast" as const, source: keySource("KeyB") }],
    builtIn: false,
    id: "mixed",
  };
  // Gives the pad and the keyboard of player 0 the same profile, so a difference in the result
  // comes from the device.
  const compose = (profileId: string) => {
    const settings = completeSettings({
      controllerProfiles: [keyboard, mixed],
      playerAssignments: players({
        backupControllerId: "keyboard",
        backupProfileId: profileId,
        primaryControllerId: standardPad(0),
        primaryProfileId: profileId,
      }),
    });
    return composeRuntimeInputMappingProfile(settings, "snes").gameplayBindings;
  };
  expect(pressedBy(compose("mixed"))[0]).toBe("0:a");
  expect(pressedBy(compose("mixed"), keySource("KeyB"))).toEqual(["0:a"]);
  // The profile offers the keyboard no key, and KeyZ presses b just as it does with nothing
  // stored.
  expect(pressedBy(compose("keyboard"), keySource("KeyZ"))).toEqual(["0:b"]);
});

test.each([
  ["a pad", standardPad(0), buttonSource(4)],
  ["the keyboard", "keyboard", keySource("Enter")],
])("what is remapped to Menu on %s opens the menu and does nothing else", (_, id, source) => {
  // Menu is added after the full standard and keyboard bindings, so a source that already had a
  // use now appears twice in the profile. The Menu binding has to win.
  const remapped: ControllerInputProfile = {
    ...standardControllerInputProfile,
    bindings: [
      ...standardControllerInputProfile.bindings,
      ...keyboardControllerInputProfile.bindings,
      { controlId: "menu", source },
    ],
    builtIn: false,
    id: "remapped",
  };
  const settings = completeSettings({
    controllerProfiles: [remapped],
    playerAssignments: players(
      { primaryControllerId: id, primaryProfileId: "remapped" },
      {},
      {},
      {},
    ),
  });
  const { gameplayBindings, menuBindings, shortcutBindings } = composeRuntimeInputMappingProfile(
    settings,
    "snes",
  );
  // Shortcut bindings are searched too, because a button left there could still act together with
  // Menu.
  const ofPlayer1 = [...gameplayBindings, ...(shortcutBindings ?? [])].filter(
    (it) => it.playerIndex === 0 && sourceKey(it.source) === sourceKey(source),
  );
  expect(ofPlayer1).toEqual([]);
  // These are not filtered by player, so the source must appear in a single menu binding in all.
  const actions = menuBindings.filter((it) => sourceKey(it.source) === sourceKey(source));
  expect(actions.map(({ actionId }) => actionId)).toEqual(["toggleMenu"]);
});

test("pads without a profile of their own follow an edited Standard Gamepad", () => {
  // Keeps the id of the built-in profile and cuts its bindings down to one. The slot below names
  // no profile, so the a on button 0 shows that the stored edit is used.
  const edited = {
    ...standardControllerInputProfile,
    bindings: [{ controlId: "faceEast" as const, source: buttonSource(0) }],
  };
  const settings = completeSettings({
    controllerProfiles: [edited],
    playerAssignments: players({ primaryControllerId: standardPad(0) }),
  });
  const { gameplayBindings } = composeRuntimeInputMappingProfile(settings, "snes");
  expect(pressedBy(gameplayBindings)[0]).toBe("0:a");
});

describe("an override", () => {
  // Turns the lower face button from b into x, for pad 0 of player 0 on this console.
  const override = {
    bindings: [{ controllerControlId: "faceSouth", systemControlId: "genericX" } as const],
    controllerId: standardPad(0),
    coreId: "core",
    playerIndex: 0,
    sessionId: "session",
    systemId: "snes" as const,
  };
  const compose = (platformId: string | null, ...slots: Partial<ControllerPlayerAssignment>[]) => {
    const settings = completeSettings({ playerAssignments: players(...slots) });
    const runtime = composeRuntimeInputMappingProfile(settings, platformId, [override]);
    // The first two presses are enough to show the overridden player and the next one who is
    // bound.
    return pressedBy(runtime.gameplayBindings).slice(0, 2);
  };
  const slots = [{ primaryControllerId: standardPad(0) }, { primaryControllerId: standardPad(1) }];

  test("changes one controller of one player on one console", () => {
    // The override applies on its own console only; another console, or none, leaves b in place.
    expect(compose("snes", ...slots)).toEqual(["0:x", "1:b"]);
    expect(compose("nes", ...slots)).toEqual(["0:b", "1:b"]);
    expect(compose(null, ...slots)).toEqual(["0:b", "1:b"]);
  });

  test("changes the player's pad while none is assigned", () => {
    // The override names a pad that no slot holds. It still takes effect for player 0, with no
    // slots stored as well as with two empty ones.
    expect(compose("snes")).toEqual(["0:x", "1:b"]);
    expect(compose("snes", {}, {})).toEqual(["0:x", "1:b"]);
  });

  test("reaches a pad that is stored without its slot", () => {
    // Cuts off "0:", which leaves the id without its slot number; the override holds the full id
    // and must still match.
    const primaryControllerId = standardPad(0).slice(2);
    // The second press is player 2's, because player 1's stored slot is empty beside an assigned
    // pad.
    expect(compose("snes", { primaryControllerId }, {})).toEqual(["0:x", "2:b"]);
  });
});
