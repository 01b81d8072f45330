/*
 * Holds the valibot schemas for a lobby as its members see it and for the short entry in the
 * public list. Parsing does more than check: shown text is cut, and a free place gets defaults, so
 * the parsed output has to be used and not the input. A place is tried as taken first and as free
 * second. The fields that say where a place is get no defaults in either case.
 */
import type {
  LobbyGameCandidate,
  NetplayLobby,
  NetplayLobbyCapabilities,
  NetplayLobbyGameReadiness,
  NetplayLobbyPendingLaunch,
  NetplayLobbyPlayer,
  NetplayPublicLobbySummary,
} from "@retrovane/shared/netplay";
import type { PlatformId } from "@retrovane/shared/platform";
import * as v from "valibot";
import { count, record, recordOf, text, unchecked } from "./schema.ts";
import { voiceView } from "./voice-schema.ts";

/**
 * Counted in UTF-16 units, as slice does. With 199 letters and then an emoji, unit 200 is the
 * first half of a surrogate pair; the replace takes it off and 199 letters remain.
 */
const longestShownText = 200;

/** Others write it, and people see it: longer ones are cut, half a character included. */
const shownText = v.pipe(
  v.string(),
  v.transform((text) => text.slice(0, longestShownText).replace(/[\uD800-\uDBFF]$/, "")),
);

const capabilities = recordOf<NetplayLobbyCapabilities>({
  supportsLobby: unchecked(),
  supportsLobbyVoice: unchecked(),
  supportsMultiGameLobby: unchecked(),
  supportsTemporarySessionRomRelay: unchecked(),
});

const game = recordOf<LobbyGameCandidate>({
  contentSha256: v.nullish(v.string()),
  coreId: text(),
  fileExtension: v.nullish(v.string()),
  isLendable: unchecked(),
  romSizeBytes: v.nullish(count),
  startStateLabel: v.nullish(shownText),
  systemId: text(),
  title: shownText,
});

/**
 * Shared by both kinds of place, so a missing role or a bad playerIndex is refused even where
 * nobody sits.
 */
const place = {
  displayName: v.nullish(shownText),
  displayNumber: unchecked<number>(),
  playerIndex: count,
  role: v.string(),
};

/**
 * Nothing but the display name may be null among the fields that the free place fills in. An
 * occupied place must pass here, since the free one takes only false, null or nothing for
 * occupied.
 */
const takenPlace = recordOf<NetplayLobbyPlayer>({
  ...place,
  capabilities,
  color: v.string(),
  connected: v.boolean(),
  occupied: v.boolean(),
  status: text(),
});

/** Of nobody there is nothing to tell. */
const freePlace = recordOf<NetplayLobbyPlayer>({
  ...place,
  capabilities: v.nullish(capabilities, {}),
  color: v.nullish(v.string(), ""),
  connected: v.nullish(v.boolean(), false),
  occupied: v.nullish(v.literal(false), false),
  status: v.nullish(text<NetplayLobbyPlayer["status"]>(), "empty"),
});

const readiness = recordOf<NetplayLobbyGameReadiness>({
  detail: v.nullish(shownText),
  playerIndex: count,
  proposalId: v.string(),
  status: text(),
  updatedAtMs: unchecked(),
});

/**
 * Readiness, pending launch, game and voice may each be null or missing. The players must be an
 * array, though an empty one passes; in the union the first schema that fits wins, so a free place
 * that tells everything is read by takenPlace.
 */
export const netplayLobbySchema = recordOf<NetplayLobby>({
  capabilities,
  eventSeq: unchecked(),
  gameReadiness: v.nullish(v.array(readiness)),
  inviteCode: v.string(),
  lobbyEpoch: unchecked(),
  lobbyId: v.string(),
  pendingLaunch: v.nullish(
    recordOf<NetplayLobbyPendingLaunch>({
      proposalId: v.string(),
      requestedAtMs: unchecked(),
      roomInviteCode: v.nullish(v.string()),
      status: text(),
    }),
  ),
  players: v.array(v.union([takenPlace, freePlace])),
  selectedGame: v.nullish(record({ game, proposalId: v.string() })),
  status: v.string(),
  voice: v.nullish(voiceView),
});

/**
 * The game is cut down to system and title here, with no proposalId. The three player numbers are
 * checked one by one and not against each other.
 */
export const publicLobbySchema = recordOf<NetplayPublicLobbySummary>({
  createdAtMs: v.number(),
  hostedBy: shownText,
  inviteCode: v.string(),
  lobbyId: v.string(),
  maxPlayers: count,
  openSlots: count,
  playerCount: count,
  selectedGame: v.nullish(record({ systemId: text<PlatformId>(), title: shownText })),
  status: v.string(),
});
