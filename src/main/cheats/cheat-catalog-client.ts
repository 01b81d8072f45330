/*
 * Looks up cheats for a library game at an HTTP service and turns its loosely shaped JSON into
 * typed values. A search sends what is known of the ROM and gives candidates; the id of a
 * candidate then leads to its cheats, reduced to one variant per cheat. Both calls share one
 * method that takes the address and signer from the configuration. An entry without an id or a
 * usable variant is dropped while the rest stay, but a failed status is an error.
 */
import {
  type CheatCandidate,
  type CheatType,
  catalogVariantTypes,
  getSupportedCheatTypes,
} from "@retrovane/shared/cheats";
import type { LibraryGame } from "@retrovane/shared/library";
import type { PlatformId } from "@retrovane/shared/platform";
import type { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import { type ServiceRequest, sendServiceRequest } from "../backend/service-request.ts";
import type { DesktopManagedRomContentHasher } from "../library/managed/content-hasher.ts";
import { readRomIdentity } from "../library/rom-metadata/rom-identity.ts";
import { chooseRequestSigner, type ServiceSigners } from "../security/choose-request-signer.ts";
import { isRecord } from "../settings/members.ts";
import type { CheatImportOption } from "./cheat-set-file.ts";

const candidateLimit = 10;

/** The maker's catalogue of cheats. */
export class DesktopRemoteCheatCatalogClient {
  constructor(
    private readonly configuration: DesktopServiceConfigurationSnapshotService,
    private readonly signers: ServiceSigners,
    private readonly hasher: DesktopManagedRomContentHasher,
  ) {}

  async searchCheats(game: LibraryGame): Promise<{ candidates: CheatCandidate[] }> {
    // The game's own id stands in for the hash when the identity has none. For code and title,
    // what was read from the ROM comes before the library's metadata.
    const { gameCode, headerTitle, sha1 = game.id } = await readRomIdentity(game, this.hasher);
    const answer = await this.request("search", {
      body: {
        game_code: gameCode ?? game.remoteMetadata?.gameCode ?? undefined,
        header_title: headerTitle ?? game.remoteMetadata?.headerTitle ?? undefined,
        limit: candidateLimit,
        rom_file_name: game.fileName.split("::").at(-1)?.trim() || game.fileName,
        rom_title: game.remoteMetadata?.canonicalTitle ?? game.title,
        sha1,
        system: game.systemId,
      },
      method: "POST",
    });
    if (!answer.isSuccess) throw new Error(`Cheat search failed with HTTP ${answer.status}.`);
    return { candidates: listRecords(answer.body, "results").flatMap(readCandidate) };
  }

  /** Each cheat in the form that suits the game's console; those without one are left out. */
  async loadCandidate(game: LibraryGame, candidateId: string): Promise<CheatImportOption[]> {
    // Encoding keeps an id with a slash in one path segment: "a/b" is sent as "a%2Fb".
    const answer = await this.request(`games/${encodeURIComponent(candidateId)}`, {
      method: "GET",
    });
    if (!answer.isSuccess) throw new Error(`Cheat game lookup failed with HTTP ${answer.status}.`);
    return listRecords(answer.body, "cheats").flatMap((cheat) => {
      const variant = selectPreferredVariant(game.systemId, listRecords(cheat, "variants"));
      if (!variant) return [];
      const name = readText(cheat, "name", "description", "title") ?? "Cheat";
      return { enabledBySource: cheat.enabled_by_default === true, name, ...variant };
    });
  }

  private async request(path: string, request: Pick<ServiceRequest, "body" | "method">) {
    const configuration = await this.configuration.getSnapshot();
    const { cheatServiceBaseUrl, protectedClientBaseUrl } = configuration;
    const baseUrl = protectedClientBaseUrl ?? cheatServiceBaseUrl;
    if (!baseUrl) throw new Error("Cheat service is not configured.");
    // The folder must follow the same choice as the base address: when both are configured, the
    // protected one wins and brings its desktop path. The leading slash makes the URL constructor
    // replace any path the base has.
    const folder = protectedClientBaseUrl ? "/v1/desktop/cheats/" : "/v1/cheats/";
    const url = new URL(folder + path, baseUrl);
    return sendServiceRequest(
      { ...request, url },
      chooseRequestSigner(url, configuration, this.signers),
    );
  }
}

function readCandidate(result: Record<string, unknown>): CheatCandidate | [] {
  const gameId = readText(result, "game_id", "gameId", "id");
  // Without an id the candidate couldn't be loaded later. The empty array makes flatMap drop it.
  if (gameId === undefined) return [];
  return {
    displayName: readText(result, "display_name", "displayName", "name") ?? gameId,
    gameId,
    similarity: [result.similarity, result.score].find(isFiniteNumber) ?? 0,
  };
}

/** The catalogue's own choice first, then the first of a definite type, in the catalogue's order. */
function selectPreferredVariant(
  platformId: PlatformId,
  variants: readonly Record<string, unknown>[],
): Pick<CheatImportOption, "lines" | "type"> | undefined {
  const usable = variants.flatMap((variant) => {
    const type = resolveCheatTypeForCatalogVariant(platformId, readText(variant, "type"));
    const lines = readLines(variant.normalized_lines ?? variant.normalizedLines);
    if (!type || lines.length === 0) return [];
    // A missing preference adds 2 and an undecided type adds 1. So a preferred definite type has
    // rank 0, preferred AUTODETECT 1, and the same two without preference 2 and 3. The sort below
    // is stable, which keeps equal ranks in their given order.
    const rank = Number(variant.preferred !== true) * 2 + Number(type === "AUTODETECT");
    return { lines, rank, type };
  });
  const [best] = usable.sort((a, b) => a.rank - b.rank);
  return best && { lines: best.lines, type: best.type };
}

/**
 * Unknown or missing text counts as AUTODETECT, and where the console doesn't take that, its first
 * supported type is used. A known type that the console lacks gives null instead, so its codes
 * aren't passed off as another type and the variant is dropped.
 */
export function resolveCheatTypeForCatalogVariant(
  platformId: PlatformId,
  text: string | undefined,
): CheatType | null {
  const type = catalogVariantTypes.find((known) => known === text) ?? "AUTODETECT";
  const accepted = getSupportedCheatTypes(platformId);
  if (accepted.includes(type)) return type;
  return type === "AUTODETECT" ? accepted[0] : null;
}

function listRecords(value: unknown, memberName: string): Record<string, unknown>[] {
  const list = isRecord(value) ? value[memberName] : undefined;
  return Array.isArray(list) ? list.filter(isRecord) : [];
}

/**
 * Blank text is passed over, so a later name can still serve. Finite numbers become text: an id of
 * 0 gives "0", which is truthy and therefore kept.
 */
function readText(record: Record<string, unknown>, ...memberNames: string[]): string | undefined {
  for (const name of memberNames) {
    const value = record[name];
    const text = isFiniteNumber(value) ? String(value) : typeof value === "string" && value.trim();
    if (text) return text;
  }
  return undefined;
}

function readLines(value: unknown): string[] {
  if (!Array.isArray(value)) return [];
  // The empty array drops what isn't text or is blank: ["A ", 5, " "] gives ["A"].
  return value.flatMap((line) => (typeof line === "string" ? line.trim() : "") || []);
}

function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}
