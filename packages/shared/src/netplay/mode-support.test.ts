/*
 * Checks the answers for hosting and joining a room, including the exact sentence that the user
 * gets when a mode is refused. The expected support always follows from the reason: null means
 * supported.
 */
import { expect, test } from "vitest";
import type { NetplayCoreIdentity } from "./core-policies.ts";
import { resolveCreateNetplayModeSupport, resolveJoinNetplayModeSupport } from "./mode-support.ts";

const snes: NetplayCoreIdentity = { coreId: "snes9x", platformId: "snes" };
const noController = "Controller netplay is not supported by this core.";

// Support belongs to the pair of core and console, not to either alone: genesis-plus-gx has a
// policy for "genesis" and "sms", yet is refused for "gg".
test.each<[NetplayCoreIdentity, "linkCable" | undefined, string | null]>([
  [{ coreId: "mupen64plus-next", platformId: "n64" }, undefined, null],
  [{ coreId: "mgba", platformId: "n64" }, undefined, noController],
  [{ coreId: "genesis-plus-gx", platformId: "gg" }, undefined, noController],
  [
    { coreId: "mgba", platformId: "gba" },
    "linkCable",
    "Link Cable netplay is not supported by this core in this Retrovane build.",
  ],
])("hosting %o in mode %s: %s", (identity, mode, reason) => {
  expect(resolveCreateNetplayModeSupport(identity, mode)).toEqual({
    mode: mode ?? "controllerNetplay",
    reason,
    supported: reason === null,
  });
});

/**
 * Complete details, so that the last case gets past the check for missing ones and fails on the
 * lookup instead.
 */
const link = { linkProtocol: "gba-link", maxPlayers: 2, runtimeProfile: "a", systemFamily: "gba" };

// A room that names no format is accepted, and a mode of null counts as controller netplay.
test.each([
  ["the same state format", { core: { stateFormat: "snes9x:snes:s9x-freeze-stream-v1" } }, null],
  ["no state format", { core: {}, mode: null }, null],
  [
    "another state format",
    { core: { stateFormat: "snes9x:snes:libretro-serialize-v1" } },
    "This controller netplay state format is not supported by this Retrovane build.",
  ],
  [
    "a link cable without details",
    { core: {}, link: null, mode: "linkCable" as const },
    "Link Cable room is missing runtime details.",
  ],
  [
    "an unknown link cable",
    { core: {}, link, mode: "linkCable" as const },
    "This Link Cable runtime is not supported by this Retrovane build.",
  ],
])("joining a room with %s", (_name, session, reason) => {
  expect(resolveJoinNetplayModeSupport(snes, session)).toMatchObject({
    reason,
    supported: reason === null,
  });
});
