/*
 * Asks the metadata service about games and turns its answers into results. A lookup builds one
 * request item for each game, sends the items in batches one after another, matches the answers to
 * the games, and imports a cover where one is wanted. An HTTP error becomes one failed result for
 * each game of its batch, so results stay in line with the games. An exception from sending isn't
 * caught here and ends the whole lookup. The form of the raw response matters to others: the
 * cooldown after a lookup is worked out from it.
 */
import type { DesktopServiceConfigurationSnapshot } from "@retrovane/shared/account";
import {
  type LibraryGame,
  type MetadataResolutionResult,
  type MetadataResolveRequestItem,
  resolveMetadataServerSystemId,
} from "@retrovane/shared/library";
import {
  type DesktopServiceConfigurationSnapshotService,
  defaultAssetServiceBaseUrl,
} from "../backend/service-configuration.ts";
import { type ServiceAnswer, sendServiceRequest } from "../backend/service-request.ts";
import type { DesktopManagedRomContentHasher } from "../library/managed/content-hasher.ts";
import { type RomIdentity, readRomIdentity } from "../library/rom-metadata/rom-identity.ts";
import { chooseRequestSigner, type ServiceSigners } from "../security/choose-request-signer.ts";
import { isRecord } from "../settings/members.ts";
import type { DesktopTelemetryService } from "../telemetry/telemetry-service.ts";
import { resolveDesktopMetadataBatchSize } from "./batch-size.ts";
import { logMetadataDebug } from "./debug-log.ts";
import {
  type DesktopRemoteArtworkImportService,
  noArtworkImport,
} from "./remote-artwork-import.ts";
import { resolveLibraryGameMetadataRequestNames } from "./request-names.ts";
import {
  createLibraryGameMetadataUpdate,
  createRemoteLibraryGameMetadata,
  createRemoteLibraryGameMetadataCache,
  getStringValue,
  isResolvedMetadataMatch,
} from "./response-mapping.ts";

export interface MetadataResolveOptions {
  importRemoteArtwork: boolean;
}

interface PreparedMetadataResolveRequest {
  game: LibraryGame;
  requestItem: MetadataResolveRequestItem;
}

const missingAuthMessage =
  "Protected metadata resolve needs service auth. Put CHEAT_SERVER_PRIVATE_KEY_PEM in .env.local for local direct testing or use a trusted metadata proxy.";

/** Looks games up at the metadata service. Of what it finds, it stores covers alone. */
export class DesktopRemoteLibraryMetadataClient {
  constructor(
    private readonly configuration: DesktopServiceConfigurationSnapshotService,
    private readonly signers: ServiceSigners,
    private readonly telemetry: Pick<DesktopTelemetryService, "recordEvent">,
    private readonly artworkImport: DesktopRemoteArtworkImportService,
    private readonly hasher: Pick<DesktopManagedRomContentHasher, "readContentHash">,
  ) {}

  async isConfigured(): Promise<boolean> {
    const { metadataServiceBaseUrl, protectedClientBaseUrl } =
      await this.configuration.getSnapshot();
    // One address is enough; createMetadataEndpointUrl throws when both are null.
    return (metadataServiceBaseUrl ?? protectedClientBaseUrl) !== null;
  }

  async resolveLibraryGameMetadata(
    game: LibraryGame,
    forceRefresh: boolean,
    options: MetadataResolveOptions,
  ): Promise<MetadataResolutionResult> {
    const [result] = await this.resolveLibraryGameMetadataBatch([game], forceRefresh, options);
    // One game in gives one result out, so this check mainly serves the type.
    if (!result) throw new Error("Metadata lookup did not return a result.");
    return result;
  }

  /** One result for each game, in their order. */
  async resolveLibraryGameMetadataBatch(
    games: readonly LibraryGame[],
    forceRefresh: boolean,
    options: MetadataResolveOptions,
  ): Promise<MetadataResolutionResult[]> {
    // Read once, so that the batches of one lookup go to the same address even if the
    // configuration changes meanwhile.
    const configuration = await this.configuration.getSnapshot();
    // Comes before the games are read: without an address it throws, and no file needs to be
    // opened.
    const url = createMetadataEndpointUrl(configuration);
    const prepared: PreparedMetadataResolveRequest[] = [];
    // One game after another, so a large lookup doesn't read many files at once.
    for (const game of games) {
      prepared.push({ game, requestItem: await this.createRequestItem(game, forceRefresh) });
    }
    // Checked after the items are built, because the failed results carry them too.
    if (this.lacksServiceKey(configuration, url)) {
      return this.createAuthMissingResults(prepared, url);
    }
    const results: MetadataResolutionResult[] = [];
    const batchSize = resolveDesktopMetadataBatchSize();
    // With a size of 50, 60 games go out as places 0 to 49 and 50 to 59. A batch is read to its
    // end, covers included, before the next is sent.
    for (let start = 0; start < prepared.length; start += batchSize) {
      const batch = prepared.slice(start, start + batchSize);
      const answer = await sendServiceRequest(
        { body: { items: batch.map(({ requestItem }) => requestItem) }, method: "POST", url },
        chooseRequestSigner(url, configuration, this.signers),
      );
      results.push(
        ...(answer.isSuccess
          ? await this.readAnswer(batch, answer, configuration, options)
          : this.createHttpErrorResults(batch, answer, url)),
      );
    }
    return results;
  }

  /** A game whose file can't be read goes by its names alone. */
  private async createRequestItem(
    game: LibraryGame,
    forceRefresh: boolean,
  ): Promise<MetadataResolveRequestItem> {
    const { gameCode, headerTitle, makerCode, sha1, version } = await readRomIdentity(
      game,
      this.hasher,
    ).catch((error): RomIdentity => {
      // The error stays here: the empty identity makes the item fall back to the game's own id,
      // and one unreadable file doesn't end the lookup of the others.
      console.warn("[metadata] game file not read", { error, libraryGameId: game.id });
      return {};
    });
    // Two copies with the same hash share a romId and therefore get the same answer when it is
    // matched by id. Header values that are absent or empty add no member at all. The version is
    // compared with undefined instead, because 0 is a version too and has to be sent.
    return {
      romId: sha1 ?? game.id,
      system: resolveMetadataServerSystemId(game.systemId),
      ...resolveLibraryGameMetadataRequestNames(game),
      ...(headerTitle && { headerTitle }),
      ...(gameCode && { gameCode }),
      ...(makerCode && { makerCode }),
      ...(version !== undefined && { version }),
      forceRefresh,
    };
  }

  private async readAnswer(
    batch: readonly PreparedMetadataResolveRequest[],
    { body }: ServiceAnswer,
    configuration: DesktopServiceConfigurationSnapshot,
    options: MetadataResolveOptions,
  ): Promise<MetadataResolutionResult[]> {
    // Gives one entry for each item of the batch, undefined where no answer fits, so the index
    // below is valid for both lists.
    const envelopes = matchEnvelopes(
      batch.map(({ requestItem }) => requestItem.romId),
      getMetadataEnvelopes(body),
    );
    const results: MetadataResolutionResult[] = [];
    // Shared by the covers of this batch and filled by the import. The next batch starts with an
    // empty set and gives a silent host another chance.
    const silentHosts = new Set<string>();
    for (const [index, { game, requestItem }] of batch.entries()) {
      // A game without an answer still runs through the loop: its metadata and cache become null,
      // it is no match, and its result keeps the order intact.
      const envelope = envelopes[index];
      const payload = envelope && getMetadataPayload(envelope);
      const metadata = payload ? createRemoteLibraryGameMetadata(payload) : null;
      const metadataCache = envelope ? createRemoteLibraryGameMetadataCache(envelope) : null;
      const isMatch = metadata !== null && isResolvedMetadataMatch(metadata);
      const { remoteCoverUrl = null } = metadata ?? {};
      // A game that has a cover keeps it and causes no download, even when the lookup is forced.
      const wantsCover = options.importRemoteArtwork && isMatch && !game.coverAssetUrl;
      const artworkImport =
        wantsCover && remoteCoverUrl
          ? await this.artworkImport.importRemoteArtwork(
              game.id,
              remoteCoverUrl,
              configuration,
              silentHosts,
            )
          : noArtworkImport;
      // Without a new import the game keeps what it had, which may be null.
      const coverAssetUrl = artworkImport.coverAssetUrl ?? game.coverAssetUrl;
      // It is the request that succeeded: a game without a match is recorded here as well, with
      // matched false.
      this.telemetry.recordEvent("metadata_fetch_succeeded", {
        artworkImported: artworkImport.coverAssetUrl !== null,
        matched: isMatch,
        provider: metadata?.remoteProvider ?? null,
        system: game.systemId,
      });
      logMetadataDebug("info", "resolve completed", {
        artworkImportError: artworkImport.errorMessage,
        libraryGameId: game.id,
        remoteCoverUrl,
        status: metadata?.remoteLookupStatus,
      });
      // The update is null without a match, though the metadata itself is passed on, so that its
      // status can set the wait. The body is that of the whole batch, shared by its results.
      results.push({
        libraryGameId: game.id,
        metadata,
        metadataCache,
        metadataUpdate: isMatch
          ? createLibraryGameMetadataUpdate(game, metadata, metadataCache, coverAssetUrl)
          : null,
        rawResponse: { desktop: { artworkImport }, response: body },
        requestItem,
      });
    }
    return results;
  }

  private createHttpErrorResults(
    batch: readonly PreparedMetadataResolveRequest[],
    { body, status }: ServiceAnswer,
    endpoint: URL,
  ): MetadataResolutionResult[] {
    logMetadataDebug("warn", "metadata batch lookup failed", { endpoint, status });
    return batch.map((request) => {
      const { systemId: system } = request.game;
      this.telemetry.recordEvent("metadata_fetch_failed", { reason: "http_error", status, system });
      // The status has to be in httpStatus, where the lookup state reads it to tell permanent
      // failures from passing ones.
      return createFailedResult(request, {
        error: `Metadata lookup failed with HTTP ${status}`,
        httpStatus: status,
        response: body,
      });
    });
  }

  private lacksServiceKey(
    { metadataServiceBaseUrl, protectedClientBaseUrl }: DesktopServiceConfigurationSnapshot,
    endpoint: URL,
  ): boolean {
    // The key matters only for direct requests to the default service: with a protected client
    // address, or with another host for metadata, the lookup goes ahead without it. Hostnames are
    // compared, so port and path make no difference.
    return (
      protectedClientBaseUrl === null &&
      metadataServiceBaseUrl !== null &&
      endpoint.hostname === new URL(defaultAssetServiceBaseUrl).hostname &&
      !this.signers.desktopServiceAuthRequestSigner.hasPrivateKey()
    );
  }

  private async createAuthMissingResults(
    batch: readonly PreparedMetadataResolveRequest[],
    endpoint: URL,
  ): Promise<MetadataResolutionResult[]> {
    logMetadataDebug("warn", "service auth missing for protected metadata host", { endpoint });
    // The leading slash replaces the endpoint's whole path and keeps its host.
    const url = new URL("/v1/meta", endpoint);
    // Sent without a signer, once for all the games, whose results share the answer. Its status
    // isn't looked at, so an error body ends up in publicMeta as well.
    const { body: publicMeta } = await sendServiceRequest({ method: "GET", url });
    return batch.map((request) => {
      this.telemetry.recordEvent("metadata_fetch_failed", {
        reason: "legacy_service_auth_missing",
        system: request.game.systemId,
      });
      return createFailedResult(request, {
        authRequired: true,
        message: missingAuthMessage,
        publicMeta,
      });
    });
  }
}

function createMetadataEndpointUrl({
  metadataServiceBaseUrl,
  protectedClientBaseUrl,
}: DesktopServiceConfigurationSnapshot): URL {
  // The protected client address wins when both are set. As the paths begin with a slash, a path
  // in the configured address is dropped.
  if (protectedClientBaseUrl) {
    return new URL("/v1/desktop/metadata/batch-resolve", protectedClientBaseUrl);
  }
  if (metadataServiceBaseUrl) {
    return new URL("/v1/library/metadata/batch-resolve", metadataServiceBaseUrl);
  }
  throw new Error("Metadata service is not configured.");
}

function createFailedResult(
  { game, requestItem }: PreparedMetadataResolveRequest,
  rawResponse: MetadataResolutionResult["rawResponse"],
): MetadataResolutionResult {
  return {
    libraryGameId: game.id,
    metadata: null,
    metadataCache: null,
    metadataUpdate: null,
    rawResponse,
    requestItem,
  };
}

type Envelope = Record<string, unknown>;

/** What isn't an answer keeps its place. */
function getMetadataEnvelopes(body: unknown): (Envelope | undefined)[] {
  // A body that is no record gives no envelopes, so the games get empty results. A record without
  // a list of results counts as the single answer.
  if (!isRecord(body)) return [];
  if (!Array.isArray(body.results)) return [body];
  // Dropping such entries would move later answers one place up and hand them to the wrong games.
  return body.results.map((result) => (isRecord(result) ? result : undefined));
}

/** By id; without one by position, unless the answer there belongs to another game of the batch. */
function matchEnvelopes(
  romIds: readonly string[],
  envelopes: readonly (Envelope | undefined)[],
): (Envelope | undefined)[] {
  // Ids are compared in lower case, as the service may spell them differently. Of two answers with
  // the same id, the later one counts.
  const byRomId = new Map<string, Envelope>();
  for (const envelope of envelopes) {
    const id = envelope && getEnvelopeRomId(envelope);
    if (id) byRomId.set(id, envelope);
  }
  const asked = new Set(romIds.map((id) => id.toLowerCase()));
  return romIds.map((romId, index) => {
    const own = byRomId.get(romId.toLowerCase());
    const inPlace = envelopes[index];
    // Asked for a, b and c, with answers for c, for nobody named, and for a: a and c find theirs
    // by id, and b takes the unnamed one at its place. If the second answer named c instead, b
    // would get undefined rather than another game's data. An id that wasn't asked for doesn't bar
    // an answer from its place.
    return own ?? (inPlace && asked.has(getEnvelopeRomId(inPlace)) ? undefined : inPlace);
  });
}

function getEnvelopeRomId(envelope: Envelope): string {
  return getStringValue(envelope, ["romId", "rom_id"])?.toLowerCase() ?? "";
}

function getMetadataPayload(envelope: Envelope): Envelope {
  // The first of the three that is a record counts; if none is, the envelope's own members are
  // read as the metadata.
  return [envelope.metadata, envelope.result, envelope.match].find(isRecord) ?? envelope;
}
