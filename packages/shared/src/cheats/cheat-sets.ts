import type { PlatformId } from "../platform/index.ts";
import type { CheatType } from "./cheat-types.ts";

/** Code lines of one game that are switched on and off together. */
export interface CheatSet {
  createdAt: string;
  enabled: boolean;
  id: string;
  lines: string[];
  name: string;
  platformId: string;
  /** The catalog game from which the codes came; null for codes typed by hand. */
  remoteGameId: string | null;
  source: "server" | "manual";
  /** A `CheatType`, unless the stored set holds another. */
  type: string;
  updatedAt: string;
}

export interface ManualCheatSetInput {
  enabled: boolean;
  gameId: string;
  /** The text as typed. */
  input: string;
  name: string;
  platformId: PlatformId;
  type: CheatType;
}

/** A game of the cheat catalog that may be the one searched for. */
export interface CheatCandidate {
  displayName: string;
  gameId: string;
  similarity: number;
}
