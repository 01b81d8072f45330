/*
 * Flattens the cheats panel into one list of selectable rows, each tagged with a kind that tells
 * the action code what it carries.
 */
import type { CheatCandidate, CheatSet } from "@retrovane/shared/cheats";
import type { CheatsState } from "../../session/cheats.ts";

export type CheatPanelRow =
  | { kind: "search" }
  | { candidate: CheatCandidate; kind: "candidate" }
  | { cheatSet: CheatSet; kind: "cheatSet" };

/** What can be selected in the panel, from top to bottom. */
export function createCheatPanelRows({
  cheatCandidates,
  cheatSets,
}: Pick<CheatsState, "cheatCandidates" | "cheatSets">): CheatPanelRow[] {
  // With two candidates and three sets, search is 0, candidates are 1 and 2, sets 3 to 5.
  return [
    { kind: "search" },
    ...cheatCandidates.map((candidate) => ({ candidate, kind: "candidate" as const })),
    ...cheatSets.map((cheatSet) => ({ cheatSet, kind: "cheatSet" as const })),
  ];
}
