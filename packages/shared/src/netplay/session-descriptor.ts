import type { CoreId, PlatformId } from "../platform/index.ts";
import type { NetplayStateFormat } from "./core-policies.ts";
import type { NetplayVoiceMode } from "./voice.ts";

/** Two players at one emulated console, or two consoles joined by a link cable. */
export type NetplaySessionMode = "controllerNetplay" | "linkCable";

export function normalizeNetplaySessionMode(
  mode: NetplaySessionMode | null | undefined,
): NetplaySessionMode {
  return mode ?? "controllerNetplay";
}

/** What a build must have in common with a room to join its link cable. */
export interface NetplayLinkRuntime {
  linkProtocol: string;
  runtimeProfile: string;
  systemFamily: string;
}

/** What a room plays, as its host describes it to the relay. */
export interface NetplaySessionDescriptor {
  controller: { inputDelayFrames: number };
  core: {
    coreId: CoreId;
    coreName: string;
    coreOptionsSha256: string;
    coreVersion: string;
    stateFormat?: NetplayStateFormat | null;
  };
  game: { contentKey: string; romSha256: string; systemId: PlatformId; title: string };
  hostAppVersion: string;
  hostClientKind?: "desktop" | "android" | null;
  link?: (NetplayLinkRuntime & { maxPlayers: number }) | null;
  mode?: NetplaySessionMode | null;
  romIdentity?: { contentHash: string; coreId: CoreId; system: PlatformId } | null;
  voice: NetplayVoiceDescriptor | null;
}

/** The voice room that a host asks for. */
export interface NetplayVoiceDescriptor {
  enabled: boolean;
  mode: NetplayVoiceMode;
}
