/*
 * Checks that settings stored in an older or broken shape come out of the migration complete and
 * in the current schema. Most tests put a few members into a fixture of stored settings and look
 * at the parts of the result that these members influence. Some call the migration directly
 * instead, on its own output or on settings that lack most members. The expected values also pin
 * down which side wins where stored, legacy and built-in entries meet.
 */
import { describe, expect, test } from "vitest";
import { storedSettings } from "./controller-settings.fixture.ts";
import type { DesktopControllerSettingsSnapshot } from "./controller-settings.ts";
import { migrateDesktopControllerSettingsSnapshot } from "./controller-settings-migration.ts";
import { defaultCoreInputMappingProfiles } from "./core-input-mapping-profiles.ts";
import { buttonSource } from "./input-binding-source.ts";
import { composeRuntimeInputMappingProfile } from "./runtime-input-mapping.ts";

/** Migrates members as a settings file may hold them, whatever their types. */
const migrate = (members: Record<string, unknown> = {}) =>
  migrateDesktopControllerSettingsSnapshot(
    storedSettings(members as Partial<DesktopControllerSettingsSnapshot>),
  );

/**
 * Has no id; each use adds its own.
 */
const padProfile = { bindings: [], builtIn: false, maxControllers: 4, title: "Mine" };
const menuHeldWith = (buttonId: string) => ({ buttonId, kind: "menuHeldWithButton" });

test("old settings come back in the current schema, without what is broken or retired", () => {
  // The lists mix sound elements with broken ones and with ids that were given up. The id
  // n64-modern plays two parts: it is no longer a controller profile, but it is still a built-in
  // core mapping.
  const migrated = migrate({
    controllerProfiles: [
      { ...padProfile, id: "n64-modern" },
      null,
      { ...padProfile, id: "mine" },
      { ...padProfile, bindings: [5, { controlId: "menu", source: buttonSource(3) }], id: "half" },
    ],
    coreMappingProfiles: [{ bindings: [], id: "n64-modern", systemId: "n64", title: "Changed" }],
    futureMember: { kept: true },
    macros: [
      { id: "record-macro" },
      "broken",
      { id: "long", maxSteps: 100, steps: Array(100).fill({ controlId: "faceEast" }) },
    ],
    playerAssignments: [
      { playerIndex: 0, primaryControllerId: "0:Pad", primaryProfileId: "mine" },
      { playerIndex: 1, primaryControllerId: "1:Pad", primaryProfileId: "n64-modern" },
    ],
    profiles: [{ id: "snes-diamond" }, { id: "no-mapping" }],
    schemaVersion: 5,
    systemMappingDefaults: [{ mappingProfileId: "wii-classic-controller", systemId: "wii" }],
  });

  expect(migrated.schemaVersion).toBe(7);
  expect(migrated).toHaveProperty("futureMember.kept", true);
  // The built-in profiles lead, and the user's follow in their stored order.
  expect(migrated.controllerProfiles?.map(({ id }) => id)).toEqual([
    "standard",
    "keyboard",
    "mine",
    "half",
  ]);
  // Index 3 is "half": the 5 among its bindings is dropped and the menu binding stays.
  expect(migrated.controllerProfiles?.[3]?.bindings).toHaveLength(1);
  // The stored n64-modern titled "Changed" gives way to the built-in mapping of that id.
  expect(migrated.coreMappingProfiles).toEqual(defaultCoreInputMappingProfiles);
  // The limit of 100 is lowered to 64 and the steps are cut with it.
  expect(migrated.macros.map(({ id, steps }) => [id, steps.length])).toEqual([["long", 64]]);
  // "mine" is among the migrated profiles, so the first player keeps it; n64-modern isn't, so the
  // second gets the automatic choice.
  expect(migrated.playerAssignments.map((it) => it.primaryProfileId)).toEqual(["mine", "auto"]);
  // One legacy profile is retired and the other has no input mapping, so neither survives and
  // entries for the two built-in profiles take their place.
  expect(migrated.profiles.map(({ id }) => id)).toEqual(["standard", "keyboard"]);
  expect(migrated.shortcuts).toHaveLength(11);
  // Schema 5 is older than 6, so the stored classic controller gives way to the sideways remote.
  expect(migrated.systemMappingDefaults).toContainEqual({
    mappingProfileId: "wii-remote-sideways",
    systemId: "wii",
  });

  // A second run must change nothing. The result carries the current version, so steps meant for
  // older schemas no longer apply, and a trip through JSON, which loses undefined members, makes
  // no difference.
  expect(migrateDesktopControllerSettingsSnapshot(migrated)).toEqual(migrated);
  expect(migrateDesktopControllerSettingsSnapshot(JSON.parse(JSON.stringify(migrated)))).toEqual(
    migrated,
  );
});

test("a broken member costs a player, a profile or a mapping only itself", () => {
  const sound = { controlId: "menu", source: buttonSource(3) };
  // Lacks the buttons of the chord, so this binding is dropped while its neighbour and the profile
  // stay.
  const chord = { controlId: "menu", source: { kind: "gamepadButtonChord" } };
  const binding = { controllerControlId: "faceSouth", systemControlId: "genericX" };
  const migrated = migrate({
    controllerProfiles: [{ ...padProfile, bindings: [chord, sound], id: "mine" }],
    coreMappingProfiles: [{ bindings: [binding, null], id: "untitled", systemId: "snes" }],
    playerAssignments: [
      {
        backupControllerId: 7,
        playerIndex: 0,
        primaryControllerId: "0:Pad",
        primaryProfileId: "mine",
      },
    ],
  });
  expect(migrated.controllerProfiles?.at(-1)?.bindings).toEqual([sound]);
  // A mapping without a title takes its id for one.
  expect(migrated.coreMappingProfiles?.at(-1)).toMatchObject({
    bindings: [binding],
    title: "untitled",
  });
  // The backup controller id 7 isn't text, so it alone goes from the slot; the profile ids that
  // weren't stored become "auto".
  expect(migrated.playerAssignments).toEqual([
    {
      backupProfileId: "auto",
      playerIndex: 0,
      primaryControllerId: "0:Pad",
      primaryProfileId: "mine",
      profileId: "auto",
    },
  ]);
});

test("nothing that a file can hold makes the migration fail", () => {
  // The member names come from a migrated result, so a member that is added there later is covered
  // here without a change.
  const lists = Object.keys(migrate()).filter((member) => member !== "schemaVersion");
  const odd = [null, 3, "text", [], {}, { id: "x" }, { id: "x", systemId: "wii", title: "x" }];
  // Each odd value first replaces a whole member, then all of them together are the elements of
  // one list, and last they are the bindings of one element that is otherwise sound.
  for (const value of [...odd, odd, [{ bindings: odd, id: "y", systemId: "wii", title: "y" }]]) {
    const migrated = migrate(Object.fromEntries(lists.map((member) => [member, value])));
    expect(migrated.shortcuts.length).toBeGreaterThanOrEqual(11);
    // Composing a mapping reads the migrated settings, so this shows that whatever survived can
    // also be used.
    expect(() => composeRuntimeInputMappingProfile(migrated, "wii")).not.toThrow();
  }
});

// Text isn't taken for a number, so "0.3" gives the default 0.55, while the 2 is a number out of
// range and moves to the upper limit, 0.95. In the second case the shared sensitivity 3 is limited
// to 1.5 and fills in for the missing vertical value; the horizontal one keeps its 0.7.
test.each([
  [
    { axisThreshold: "0.3", deadzone: 2 },
    { axisThreshold: 0.55, deadzone: 0.95 },
  ],
  [
    { leftStickHorizontalSensitivity: 0.7, leftStickSensitivity: 3 },
    { leftStickHorizontalSensitivity: 0.7, leftStickVerticalSensitivity: 1.5 },
  ],
  [{}, { deadzone: 0.18, leftStickSensitivityLinked: true, menuButtonOpensOnRelease: true }],
])("the advanced settings %j become %j", (advanced, expected) => {
  expect(migrate({ advanced }).advanced).toMatchObject(expected);
});

test("a legacy profile becomes one of physical controls", () => {
  const gameplayBindings = [
    { buttonId: "a", playerIndex: 0, source: buttonSource(1) },
    { buttonId: "a", playerIndex: 1, source: buttonSource(1) },
    { buttonId: "cUp", playerIndex: 0, source: buttonSource(4) },
    { buttonId: "turbo", playerIndex: 0, source: buttonSource(5) },
  ];
  const inputMappingProfile = { gameplayBindings, maxControllers: 2 };
  const { controllerProfiles } = migrate({ profiles: [{ id: "old", inputMappingProfile }] });
  // Both players bind "a" to button 1, which leaves a single faceEast binding because the player
  // index isn't carried over. "turbo" has no matching control and is dropped.
  expect(controllerProfiles?.at(-1)).toMatchObject({
    bindings: [
      { controlId: "faceEast", source: buttonSource(1) },
      { controlId: "rightStickUp", source: buttonSource(4) },
    ],
    id: "old",
    maxControllers: 2,
  });
});

describe("console mappings", () => {
  // The pad's side is faceSouth throughout; what varies is the console's controls.
  const core = (id: string, systemId: string, ...controls: string[]) => ({
    bindings: controls.map((systemControlId) => ({
      controllerControlId: "faceSouth",
      systemControlId,
    })),
    builtIn: false,
    id,
    systemId,
    title: id,
  });

  // wiiOne marks the first mapping as one for the remote, so its wiiA is renamed too. The second
  // has neither wiiOne nor wiiTwo and keeps wiiA.
  test("A and B of an old Wii remote mapping become the remote's", () => {
    const { coreMappingProfiles } = migrate({
      coreMappingProfiles: [
        core("remote", "wii", "wiiOne", "wiiA"),
        core("classic", "wii", "wiiA"),
      ],
    });
    // Stored mappings follow the built-in ones, so the last two are "remote" and "classic".
    const controls = coreMappingProfiles
      ?.slice(-2)
      .map(({ bindings }) => bindings.map(({ systemControlId }) => systemControlId));
    expect(controls).toEqual([["wiiRemoteOne", "wiiRemoteA"], ["wiiA"]]);
  });

  test("legacy defaults count until there are current ones", () => {
    const { systemMappingDefaults } = migrate({
      schemaVersion: 6,
      systemDefaults: [
        { profileId: "snes-diamond", systemId: "snes" },
        { profileId: "standard", systemId: "sega" },
        { profileId: "standard", systemId: "wii" },
      ],
      systemMappingDefaults: [{ mappingProfileId: "wii-classic-controller", systemId: "wii" }],
    });
    const defaults = Object.fromEntries(
      (systemMappingDefaults ?? []).map((it) => [it.systemId, it.mappingProfileId]),
    );
    // The legacy ids name controller profiles, so they lead to each console's own mapping instead
    // of being taken over. The Wii has a default of both sorts and the current one counts; in
    // schema 6 the classic controller is a choice and stays.
    expect(defaults).toMatchObject({
      sega: "sega-standard",
      snes: "snes-standard",
      wii: "wii-classic-controller",
    });
  });

  const stick = { id: "0:Arcade Stick", label: "Arcade Stick" };
  // The id holds the pad's name between hyphens, which is what ties the mapping to the pad. The
  // title is the same text as the id and doesn't equal the pad's label.
  const mine = core("custom-snes-arcade-stick-1", "snes");
  // An inferred assignment names the pad without its slot, so "0:Arcade Stick" becomes "Arcade
  // Stick".
  const inferred = { controllerId: "Arcade Stick", mappingProfileId: mine.id, systemId: "snes" };

  // In the last case the first assignment of A for snes stands and the second gives way to it. The
  // third names a console that the mapping isn't for, and the fourth has a blank controller id.
  test.each([
    ["its only namesake", { knownControllers: [stick] }, [inferred]],
    ["none of two", { knownControllers: [stick, { ...stick, id: "1:Arcade Stick" }] }, []],
    [
      "no pad whose name has no Latin letters",
      { knownControllers: [{ id: "手", label: "手" }] },
      [],
    ],
    [
      "the pad that the user chose, once and for the right console",
      {
        controllerSystemMappingAssignments: [
          { controllerId: "A", mappingProfileId: mine.id, systemId: "snes" },
          { controllerId: "A", mappingProfileId: "snes-standard", systemId: "snes" },
          { controllerId: "A", mappingProfileId: mine.id, systemId: "nes" },
          { controllerId: " ", mappingProfileId: mine.id, systemId: "snes" },
        ],
      },
      [{ controllerId: "A", mappingProfileId: mine.id, systemId: "snes" }],
    ],
  ])("a mapping made for one pad goes to %s", (_, members, expected) => {
    // The second title has no Latin letters or digits, so its key is empty, just like that of the
    // pad "手"; two empty keys must not count as a match.
    const coreMappingProfiles = [mine, { ...core("other", "snes"), title: "私の" }];
    const migrated = migrate({ coreMappingProfiles, ...members });
    expect(migrated.controllerSystemMappingAssignments).toEqual(expected);
  });

  test.each([
    ["mapping that a pad already uses", mine.id],
    ["pad that uses another mapping", "other"],
  ])("a %s gets no second assignment", (_, mappingProfileId) => {
    // The stick's name is in the id of the first mapping, so without a choice it would be inferred
    // for it. The chosen id has a slot and an inferred one hasn't, so this also checks that the
    // comparison ignores the slot.
    const chosen = { controllerId: stick.id, mappingProfileId, systemId: "snes" };
    const migrated = migrate({
      controllerSystemMappingAssignments: [chosen],
      coreMappingProfiles: [mine, core("other", "snes")],
      knownControllers: [stick],
    });
    expect(migrated.controllerSystemMappingAssignments).toEqual([chosen]);
  });
});

// The title of a built-in shortcut can't be changed, but its triggers can. A stored null means no
// trigger and doesn't bring back the default y, and a button that can't be used ends as null as
// well. A keyboard trigger that isn't stored is the default Digit3.
test.each([
  ["a new title", { title: "Mine" }, { title: "Mute Audio", trigger: menuHeldWith("y") }],
  ["a cleared trigger", { trigger: null }, { keyboardTrigger: { keyId: "Digit3" }, trigger: null }],
  ["an unknown button", { trigger: menuHeldWith("menu") }, { trigger: null }],
  [
    "a key of its own",
    { keyboardTrigger: { keyId: "Digit9", kind: "singleKey" } },
    { keyboardTrigger: { keyId: "Digit9" } },
  ],
])("the mute shortcut with %s", (_, members, expected) => {
  const [shortcut, ...others] = migrate({ shortcuts: [{ id: "mute", ...members }] }).shortcuts;
  expect(shortcut).toMatchObject(expected);
  // The other ten built-in shortcuts are added although only "mute" was stored.
  expect(others).toHaveLength(10);
});

test("a shortcut for what is gone goes, and frees its button", () => {
  const gone = { custom: true, id: "custom-quick-save-slot-2", trigger: menuHeldWith("r3") };
  const { shortcuts } = migrate({ shortcuts: [gone] });
  expect(shortcuts.filter(({ trigger }) => trigger?.buttonId === "r3")).toEqual([]);
});

test("a retired shader shortcut lives on only where the user gave it a trigger", () => {
  const shortcuts = [
    { id: "shader-vhs-lite" },
    { id: "shader-dim-crt", keyboardTrigger: { keyId: "Digit3", kind: "singleKey" } },
  ];
  // The entry without a trigger is gone, so the one with a key moves up to first place and now
  // counts as custom.
  expect(migrate({ shortcuts }).shortcuts[0]).toMatchObject({ custom: true, id: "shader-dim-crt" });
});

// Times out of range move to the nearest limit, 900 to 500 and 1 to 16, and a blank title becomes
// "Macro". The step "a" is an emulator button and not a control of the pad, so only "menu" stays.
// A turbo entry gets its default trigger only where none is stored.
test.each([
  [
    { delayMs: 900, holdMs: 1, timingPresetId: "turbo", title: " " },
    { custom: true, delayMs: 500, holdMs: 16, timingPresetId: "normal", title: "Macro" },
  ],
  [{ steps: [{ controlId: "a" }, { controlId: "menu" }] }, { steps: [{ controlId: "menu" }] }],
  [{ scope: { kind: "system" } }, { scope: { kind: "global" } }],
  [{ scope: { kind: "core", coreId: "c" } }, { scope: { kind: "core", coreId: "c" } }],
  [{ id: "turbo-assign", trigger: null }, { trigger: menuHeldWith("a") }],
  [{ id: "turbo-assign", trigger: menuHeldWith("x") }, { trigger: menuHeldWith("x") }],
])("the macro %j becomes %j", (macro, expected) => {
  expect(migrate({ macros: [{ id: "mine", ...macro }] }).macros[0]).toMatchObject(expected);
});

test("stored profiles and shortcuts that lack members are completed", () => {
  // Passed straight to the migration and not through the fixture, so lists such as the macros and
  // the player assignments are missing altogether.
  const migrated = migrateDesktopControllerSettingsSnapshot({
    profiles: [{ id: "old", inputMappingProfile: {} }],
    shortcuts: [{ custom: true, id: "mine" }, { id: "mute" }],
  } as never);
  expect(migrated.profiles).toMatchObject([
    {
      inputMappingProfile: { gameplayBindings: [], menuBindings: [] },
      systemIds: [],
      title: "old",
    },
  ]);
  // A custom shortcut falls back to its own id for the title, a built-in one to its definition.
  expect(migrated.shortcuts.slice(0, 2)).toMatchObject([
    { actionId: "custom", title: "mine" },
    { actionId: "muteAudio", title: "Mute Audio" },
  ]);
});
