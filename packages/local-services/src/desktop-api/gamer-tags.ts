/*
 * Keeps one gamer tag for an installation in the record "gamer-tags", which maps installation IDs
 * to tags. The routes read, check, claim and release the tag of the installation that asks.
 * Checking and claiming share the same two tests, first for a valid form and then for another
 * owner, so that they agree.
 */
import { normalizeOptionalDesktopGamerTag } from "@retrovane/shared/netplay";
import * as v from "valibot";
import type { ServiceContext } from "../frame/context.ts";
import { type ReceivedRequest, Refusal } from "../frame/received-request.ts";
import type { LocalService } from "../frame/service.ts";
import type { Installations } from "../installations/installations.ts";

const claim = v.strictObject({ gamerTag: v.string() });

interface StoredTag {
  gamerTag: string;
  updatedAt: string;
}

/** The players' names. Those that differ only in case are the same. */
export class GamerTags implements LocalService {
  readonly #record;

  readonly routes = {
    "GET /v1/desktop/gamer-tag": (request: ReceivedRequest) =>
      describe(this.#record.value[this.installations.identify(request)]),
    "GET /v1/desktop/gamer-tag/availability": (request: ReceivedRequest) => {
      const installationId = this.installations.identify(request);
      const gamerTag = request.query.get("gamerTag") ?? "";
      requireValid(gamerTag);
      // The asker's own tag counts as available, so "ann" can become "Ann".
      const available = !this.#isTaken(gamerTag, installationId);
      return { available, gamerTag, normalizedGamerTag: gamerTag.toLowerCase() };
    },
    "PUT /v1/desktop/gamer-tag": (request: ReceivedRequest) => {
      const installationId = this.installations.identify(request);
      const { gamerTag } = request.read(claim);
      requireValid(gamerTag);
      // Nothing is awaited between this test and the write below, so no other request can take the
      // tag in between.
      if (this.#isTaken(gamerTag, installationId)) {
        throw new Refusal(409, "", { code: "DESKTOP_GAMER_TAG_TAKEN" });
      }
      const updatedAt = new Date(this.context.clock.now()).toISOString();
      // The installation's ID is the key, so a new tag replaces the old one, which is then free
      // for others.
      this.#record.value = { ...this.#record.value, [installationId]: { gamerTag, updatedAt } };
      return describe(this.#record.value[installationId]);
    },
    "DELETE /v1/desktop/gamer-tag": (request: ReceivedRequest) => {
      // Copies all entries but the asker's. Without a tag to release, the same entries remain and
      // the answer is no different.
      const { [this.installations.identify(request)]: _released, ...others } = this.#record.value;
      this.#record.value = others;
      return describe(undefined);
    },
  };

  constructor(
    private readonly context: ServiceContext,
    private readonly installations: Installations,
  ) {
    this.#record = context.createRecord<Record<string, StoredTag>>("gamer-tags", {});
  }

  find(installationId: string): string | undefined {
    return this.#record.value[installationId]?.gamerTag;
  }

  /** By a player who isn't here. */
  claimForSomebodyElse(gamerTag: string): void {
    // The tag stands in for an installation's ID as the key, which gives the entry an owner other
    // than the players who ask. Neither the form of the tag nor an earlier owner is checked here.
    const updatedAt = new Date(this.context.clock.now()).toISOString();
    this.#record.value = { ...this.#record.value, [gamerTag]: { gamerTag, updatedAt } };
  }

  #isTaken(gamerTag: string, installationId: string): boolean {
    // Looks through all entries, since they are keyed by owner and not by tag.
    return Object.entries(this.#record.value).some(
      ([owner, other]) =>
        owner !== installationId && other.gamerTag.toLowerCase() === gamerTag.toLowerCase(),
    );
  }
}

function requireValid(gamerTag: string): void {
  // A tag passes only if normalizing leaves it exactly as it was. One that would be changed is
  // refused, so the player never gets a name other than the one typed. No result at all is a
  // refusal, too.
  if (normalizeOptionalDesktopGamerTag(gamerTag)?.gamerTag !== gamerTag) {
    throw new Refusal(400, "", { code: "DESKTOP_GAMER_TAG_INVALID" });
  }
}

/**
 * An installation without a tag gets the same three fields, all null.
 */
function describe(stored: StoredTag | undefined) {
  return {
    gamerTag: stored?.gamerTag ?? null,
    normalizedGamerTag: stored?.gamerTag.toLowerCase() ?? null,
    updatedAt: stored?.updatedAt ?? null,
  };
}
