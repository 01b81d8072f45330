import type { PlatformId } from "../platform/index.ts";
import type { RomSourceDescriptor } from "./rom-source.ts";

export interface LibraryGameDiscSummary {
  /** The disc's place in its set, from 1. */
  discNumber: number;
  fileName: string;
  label: string;
  libraryGameId: string;
  source: RomSourceDescriptor;
}

/** The discs of a game that comes on several, on the one game of them that the library shows. */
export interface LibraryGameDiscSetSummary {
  bootDiscLibraryGameId: string;
  discCount: number;
  discs: LibraryGameDiscSummary[];
  id: string;
  parentLibraryGameId: string;
  systemId: PlatformId;
  title: string;
}

export type LibraryDiscSetUpdatePayload = { parentLibraryGameId: string } & (
  | { action: "attach" | "detach"; childLibraryGameId: string }
  | { action: "reorder"; orderedLibraryGameIds: string[] }
  | { action: "setBootDisc"; bootDiscLibraryGameId: string }
  | { action: "split" }
);
