import {
  type NetplayCompatibilityFingerprint,
  netplayProtocolVersion,
} from "@retrovane/netplay-sdk";
import type { LibraryGame } from "@retrovane/shared/library";
import {
  type NetplaySessionDescriptor,
  type NetplaySessionMode,
  normalizeNetplaySessionMode,
  requireDesktopNetplayControllerRuntimePolicy,
} from "@retrovane/shared/netplay";
import type { CoreId } from "@retrovane/shared/platform";
import type { DesktopCheatService } from "../cheats/cheat-service.ts";
import { type DesktopNetplayFileHasher, stableStringify } from "./file-hasher.ts";
import { findGameContent, hashGameContent } from "./game-content.ts";
import type { DesktopNetplaySystemDataHasher } from "./system-data-hasher.ts";

/** To be raised when two builds would play differently: only equal ones play together. */
const netplayBuild = "retrovane-netplay-v4";

interface PlayedGame {
  appVersion: string;
  coreId: CoreId;
  libraryGame: LibraryGame;
}

/** Says what this installation plays, so that others can tell whether they play the same. */
export class DesktopNetplayDescriptorBuilder {
  constructor(
    private readonly cheats: Pick<DesktopCheatService, "listCheatSets">,
    private readonly hasher: DesktopNetplayFileHasher,
    private readonly systemDataHasher: DesktopNetplaySystemDataHasher,
  ) {}

  /** For the room of a host. */
  async buildSessionDescriptor({
    appVersion,
    coreId,
    libraryGame,
    mode,
  }: PlayedGame & { mode?: NetplaySessionMode | null }): Promise<NetplaySessionDescriptor> {
    const romSha256 = await this.hashGame(libraryGame);
    const { systemId, title } = libraryGame;
    const { stateFormat } = requireDesktopNetplayControllerRuntimePolicy({
      coreId,
      platformId: systemId,
    });
    return {
      controller: { inputDelayFrames: 3 }, // the relay chooses what fits the lines
      core: {
        coreId,
        coreName: coreId,
        coreOptionsSha256: this.hasher.hashUtf8(""),
        coreVersion: `${coreId}:${netplayBuild}`,
        stateFormat,
      },
      game: {
        contentKey: `${systemId}-${romSha256.slice(0, 32)}`,
        romSha256,
        systemId,
        title,
      },
      hostAppVersion: appVersion,
      hostClientKind: "desktop",
      mode: normalizeNetplaySessionMode(mode),
      voice: null,
    };
  }

  /** For the relay, which compares it with that of the other player. */
  async buildCompatibilityFingerprint({
    appVersion,
    coreBuild,
    coreId,
    libraryGame,
  }: PlayedGame & {
    /** Name and version of the core that really plays, from the runner's session. */
    coreBuild?: string;
  }): Promise<NetplayCompatibilityFingerprint> {
    const { systemId } = libraryGame;
    const policy = requireDesktopNetplayControllerRuntimePolicy({ coreId, platformId: systemId });
    const [contentHash, cheatsHash, systemDataHash] = await Promise.all([
      this.hashGame(libraryGame),
      this.hashCheats(libraryGame.id),
      policy.systemDataHashRequired ? this.systemDataHasher.hashCoreSystemData(coreId) : null,
    ]);
    return {
      cheatsHash,
      contentHash,
      coreBuild: `${coreBuild ?? coreId}:${netplayBuild}`,
      coreId,
      desktopVersion: appVersion,
      protocolVersion: netplayProtocolVersion,
      saveDataMode: "netplay",
      settingsHash: this.hasher.hashUtf8(""),
      stateFormat: policy.stateFormat,
      systemDataHash,
      systemId,
    };
  }

  private async hashGame(game: LibraryGame): Promise<string> {
    return hashGameContent(await findGameContent(game), this.hasher);
  }

  /** Of what is on in the game. Ids and names of the sets are each player's own. */
  private async hashCheats(gameId: string): Promise<string> {
    const active = (await this.cheats.listCheatSets(gameId))
      .filter(({ enabled }) => enabled)
      .map(({ lines, type }) => stableStringify({ lines, type }))
      .sort();
    return this.hasher.hashUtf8(active.join("\n"));
  }
}
