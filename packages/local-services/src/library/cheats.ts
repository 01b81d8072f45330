/*
 * Answers cheat searches and hands out a game's cheats from the catalogue, under two sets of
 * paths. The desktop paths demand a registered installation; the others check a signature only
 * when the request presents itself as a service's. Both sets then run the same two handlers, so
 * their answers can't differ.
 */
import * as v from "valibot";
import { type ReceivedRequest, Refusal } from "../frame/received-request.ts";
import type { LocalService, Route } from "../frame/service.ts";
import type { Installations } from "../installations/installations.ts";
import type { ServiceCallers } from "../installations/service-callers.ts";
import { catalogue, findByTitle } from "./catalogue.ts";

/**
 * Only limit and rom_title shape the answer. The other fields must still have the right type, and
 * a field not listed here fails the check.
 */
const search = v.strictObject({
  game_code: v.optional(v.string()),
  header_title: v.optional(v.string()),
  limit: v.pipe(v.number(), v.minValue(1), v.maxValue(50)),
  rom_file_name: v.string(),
  rom_title: v.string(),
  sha1: v.string(),
  system: v.string(),
});

export class Cheats implements LocalService {
  /**
   * The handlers are looked up at each request, because #search and #load are fields set further
   * down and don't exist yet when this one is built.
   */
  readonly routes: Record<string, Route> = {
    "POST /v1/desktop/cheats/search": (request) => this.#forInstallation(request, this.#search),
    "GET /v1/desktop/cheats/games/:id": (request) => this.#forInstallation(request, this.#load),
    "POST /v1/cheats/search": (request) => this.#forService(request, this.#search),
    "GET /v1/cheats/games/:id": (request) => this.#forService(request, this.#load),
  };

  constructor(
    private readonly installations: Installations,
    private readonly callers: ServiceCallers,
  ) {}

  #forInstallation(request: ReceivedRequest, answer: Route): unknown {
    this.installations.identify(request);
    return answer(request);
  }

  #forService(request: ReceivedRequest, answer: Route): unknown {
    if (this.callers.isServiceRequest(request)) this.callers.require(request);
    return answer(request);
  }

  #search = (request: ReceivedRequest): unknown => {
    const { limit, rom_title: title } = request.read(search);
    const exact = findByTitle(title);
    // A game without cheats appears only when its title was asked for. "SNES" gives SNES with 1
    // and Game Boy with 0.3; an unknown title gives Game Boy alone, with 0.3.
    const games = catalogue.filter((game) => game.cheats.length > 0 || game === exact);
    const results = games.map((game) => ({
      display_name: game.title,
      game_id: game.id,
      similarity: game === exact ? 1 : 0.3,
    }));
    // Sorting comes before the cut, so the exact match survives even a limit of 1.
    return { results: results.sort((a, b) => b.similarity - a.similarity).slice(0, limit) };
  };

  #load = ({ parameters }: ReceivedRequest): unknown => {
    // Compared as text, so "1" finds a game and "01" doesn't. A known game without cheats gives an
    // empty list, not a 404.
    const game = catalogue.find(({ id }) => String(id) === parameters.id);
    if (!game) throw new Refusal(404, "The catalogue has no such game.");
    return {
      cheats: game.cheats.map(({ name, variants }) => ({
        enabled_by_default: false,
        name,
        variants: variants.map(({ lines, preferred = false, type }) => ({
          normalized_lines: lines,
          preferred,
          type,
        })),
      })),
    };
  };
}
