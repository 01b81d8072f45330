/*
 * Takes the store through one game with two players: a second mapping replaces the first, a reset
 * removes a single player's entry, and a reset without a session changes nothing. The getter reads
 * `session` at each call, so the test ends the game by clearing that variable.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { TemporaryCoreMappingOverride } from "@retrovane/shared/input";
import { expect, test } from "vitest";
import { TemporaryCoreMappings } from "./temporary-core-mappings.ts";

test("keeps one mapping for each player's controller in the running game", () => {
  let session = { platformId: "snes", sessionId: "1" } as RunnerActiveSession | undefined;
  const mappings = new TemporaryCoreMappings(() => session);
  const apply = (playerIndex: number, systemControlId: string) =>
    mappings.applyTemporaryCoreMappingOverride({
      bindings: [{ controllerControlId: "faceSouth", systemControlId }],
      controllerId: "0:Pad",
      coreId: "snes9x",
      playerIndex,
      sessionId: "1",
      systemId: "snes",
    } as TemporaryCoreMappingOverride);
  const list = () =>
    mappings.store
      .getState()
      .overrides.map(({ bindings, playerIndex }) => [playerIndex, bindings[0]?.systemControlId]);
  apply(0, "genericA");
  apply(1, "genericA");
  apply(0, "genericB");
  // Player 0 comes last because the replacement is appended after the entries that stay.
  expect(list()).toEqual([
    [1, "genericA"],
    [0, "genericB"],
  ]);
  mappings.resetTemporaryCoreMappingOverride(1, "2:Pad"); // plugged in anew
  expect(list()).toEqual([[0, "genericB"]]);
  session = undefined;
  mappings.resetTemporaryCoreMappingOverride(0, "0:Pad");
  expect(list()).toHaveLength(1);
});
