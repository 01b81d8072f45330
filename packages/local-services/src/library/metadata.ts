/*
 * Resolves batches of games to metadata and serves the covers that those answers point to. Both
 * batch paths end in #resolve and differ only in how the sender is checked. It describes each item
 * by itself and passes the list through rearrange last. Each description carries a cover address
 * that leads back to the cover route here, unless coverOrigin points elsewhere.
 */
import * as v from "valibot";
import type { ServiceContext } from "../frame/context.ts";
import type { ReceivedRequest } from "../frame/received-request.ts";
import { type LocalService, Reply } from "../frame/service.ts";
import type { Installations } from "../installations/installations.ts";
import type { ServiceCallers } from "../installations/service-callers.ts";
import { findByTitle } from "./catalogue.ts";
import { drawCover } from "./draw-cover.ts";

/**
 * Only rawDisplayName and romId are used. The rest must merely have the right type, and system
 * doesn't narrow the search for a title.
 */
const item = v.strictObject({
  fileName: v.string(),
  forceRefresh: v.boolean(),
  gameCode: v.optional(v.string()),
  headerTitle: v.optional(v.string()),
  makerCode: v.optional(v.string()),
  rawDisplayName: v.string(),
  romId: v.pipe(v.string(), v.nonEmpty()),
  system: v.string(),
  version: v.optional(v.number()),
});
/**
 * An empty batch fails the check, and so does one of 51 items.
 */
const batch = v.strictObject({ items: v.pipe(v.array(item), v.minLength(1), v.maxLength(50)) });

export type MetadataItem = v.InferOutput<typeof item>;
export interface MetadataResult {
  cache: object;
  metadata: object | null;
  romId: string;
}

/** Titles, genres and covers. A game that the catalogue lacks gets them made up from its name. */
export class Metadata implements LocalService {
  /** Changes an answer on its way out: leaves games out, puts them in another order. */
  rearrange: (results: MetadataResult[]) => unknown[] = (results) => results;
  /** Where covers are fetched from, when that isn't this program's own address. */
  coverOrigin: string | undefined;

  readonly routes = {
    "GET /v1/meta": () => ({ service: "metadata" }),
    "GET /v1/covers/:title": ({ parameters }: ReceivedRequest) =>
      new Reply(Buffer.from(drawCover(parameters.title?.replace(/\.png$/, "") ?? "")), {
        "content-type": "image/png",
      }),
    "POST /v1/desktop/metadata/batch-resolve": (request: ReceivedRequest) => {
      this.installations.identify(request);
      return this.#resolve(request);
    },
    "POST /v1/library/metadata/batch-resolve": (request: ReceivedRequest) => {
      // A caller that doesn't present itself as a service is answered without a signature.
      if (this.callers.isServiceRequest(request)) this.callers.require(request);
      return this.#resolve(request);
    },
  };

  constructor(
    private readonly context: ServiceContext,
    private readonly installations: Installations,
    private readonly callers: ServiceCallers,
  ) {}

  #resolve(request: ReceivedRequest): { results: unknown[] } {
    // Read at each request, so a test can change coverOrigin between two of them. Otherwise covers
    // come from the address the request itself used.
    const origin = this.coverOrigin ?? request.origin;
    const { items } = request.read(batch);
    // The romId in each result is the one that was sent, so results can still be matched to games
    // after rearrange has moved them.
    return { results: this.rearrange(items.map((asked) => this.#describe(asked, origin))) };
  }

  #describe({ rawDisplayName, romId }: MetadataItem, origin: string): MetadataResult {
    const known = findByTitle(rawDisplayName);
    // A known game gets the catalogue's spelling: "game-boy" is answered as "Game Boy". The same
    // title then goes into the cover's address, encoded so that a slash in it doesn't split the
    // path.
    const title = known?.title ?? toTitle(rawDisplayName);
    return {
      cache: { artworkHit: true, metadataHit: true, stale: false },
      metadata: {
        about: known?.about ?? `Nothing is known about ${title} yet.`,
        canonicalTitle: title,
        genres: known?.genres ?? [],
        remoteCheckedAt: this.context.clock.now(),
        remoteCoverUrl: `${origin}/v1/covers/${encodeURIComponent(title)}.png`,
        remoteGameId: known?.id ?? null,
        remoteLookupStatus: "matched",
        remoteProvider: "local",
      },
      romId,
    };
  }
}

function toTitle(name: string): string {
  // A run of underscores and dots becomes a single space.
  const words = name.replace(/[_.]+/g, " ").trim();
  // Raises a small letter only when neither a letter nor an apostrophe stands before it:
  // "the_king's.quest" becomes "The King's Quest". A name of nothing but underscores or dots ends
  // up as "Untitled".
  return words.replace(/(?<![\p{L}'])\p{Ll}/gu, (letter) => letter.toUpperCase()) || "Untitled";
}
