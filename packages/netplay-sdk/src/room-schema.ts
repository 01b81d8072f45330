/*
 * Describes a room as the relay reports it, for checking with valibot. The player, pause and
 * session schemas are built first and nested into the room's, so one bad part makes the whole room
 * fail.
 */
import {
  type NetplayRoom,
  type NetplayRoomPause,
  type NetplayRoomPlayer,
  type NetplaySessionDescriptor,
  netplayRoomStatuses,
} from "@retrovane/shared/netplay";
import * as v from "valibot";
import { count, record, recordOf, text, unchecked } from "./schema.ts";
import { voiceView } from "./voice-schema.ts";

const player = recordOf<NetplayRoomPlayer>({
  displayNumber: count,
  inputConnected: unchecked(),
  lastSeenAgeMs: unchecked(),
  occupied: v.boolean(),
  playerIndex: count,
  role: text(),
  runtimeState: unchecked(),
  status: text(),
  supportsStateFileRelay: unchecked(),
});

/**
 * Exported because the pause messages carry a pause beside the room as well as inside it.
 * `pausedAtFrame` may be null or absent, as while a pause is still pending, and `holders` may be
 * empty.
 */
export const roomPause = recordOf<NetplayRoomPause>({
  holders: v.array(record({ playerIndex: count, reason: v.string() })),
  pauseAtFrame: count,
  pausedAtFrame: v.nullish(count),
  reason: unchecked(),
  requestedByPlayerIndex: unchecked(),
  sequence: count,
  state: v.string(),
});

/**
 * Looks at fields one by one. Rules that tie them together, such as a link descriptor going with
 * linkCable mode, belong to `validateNetplaySessionDescriptor`.
 */
const session = recordOf<NetplaySessionDescriptor>({
  controller: recordOf({ inputDelayFrames: unchecked() }),
  core: recordOf({
    coreId: text(),
    coreName: unchecked(),
    coreOptionsSha256: unchecked(),
    coreVersion: unchecked(),
    stateFormat: v.nullish(v.string()),
  }),
  game: recordOf({
    contentKey: unchecked(),
    romSha256: v.string(),
    systemId: text(),
    title: v.string(),
  }),
  hostAppVersion: unchecked(),
  hostClientKind: unchecked(),
  link: unchecked(),
  mode: unchecked(),
  romIdentity: unchecked(),
  voice: unchecked(),
});

export const netplayRoomSchema = recordOf<NetplayRoom>({
  eventSeq: count,
  frameClock: recordOf({
    canonicalFrame: count,
    nextReleaseFrame: count,
    releasedFrame: v.nullish(count),
  }),
  inviteCode: v.string(),
  maxPlayers: count,
  pause: v.nullish(roomPause),
  players: v.array(player),
  roomEpoch: count,
  roomId: v.string(),
  session,
  sessionEpoch: count,
  status: v.picklist(netplayRoomStatuses),
  voice: v.nullish(voiceView),
});
