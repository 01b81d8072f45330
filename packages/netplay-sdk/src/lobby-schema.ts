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
  startStateLabel: v.nullish(v.string()),
  systemId: text(),
  title: v.string(),
});

const player = recordOf<NetplayLobbyPlayer>({
  capabilities,
  color: v.string(),
  connected: v.boolean(),
  displayName: v.nullish(v.string()),
  displayNumber: unchecked(),
  occupied: v.boolean(),
  playerIndex: count,
  role: v.string(),
  status: text(),
});

const readiness = recordOf<NetplayLobbyGameReadiness>({
  detail: v.nullish(v.string()),
  playerIndex: count,
  proposalId: v.string(),
  status: text(),
  updatedAtMs: unchecked(),
});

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
  players: v.array(player),
  selectedGame: v.nullish(record({ game, proposalId: v.string() })),
  status: v.string(),
  voice: v.nullish(voiceView),
});

export const publicLobbySchema = recordOf<NetplayPublicLobbySummary>({
  createdAtMs: v.number(),
  hostedBy: v.string(),
  inviteCode: v.string(),
  lobbyId: v.string(),
  maxPlayers: count,
  openSlots: count,
  playerCount: count,
  selectedGame: v.nullish(record({ systemId: text<PlatformId>(), title: v.string() })),
  status: v.string(),
});
