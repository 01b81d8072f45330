/*
 * Combines the stores of the room, the voice chat and the frame rate into the one state that the
 * pause menu reads. Any change in a source builds that state anew. The menu's requests go to the
 * netplay object, with pausing and resuming noted in the pause mirror first.
 */
import type { DesktopNetplayStateSnapshot } from "@retrovane/shared/netplay";
import { createStore } from "zustand/vanilla";
import type { SharedRoom, SharedRoomState } from "../pause-menu/shared-room.ts";
import type { PresentationFrameRate } from "../player/frames/presentation-frame-rate.ts";
import type { Voice } from "../voice/voice.ts";
import type { Netplay } from "./netplay.ts";
import type { PauseMirror } from "./pause-mirror.ts";
import { describeRoomDetails, resolvePauseMenuStatusStrip } from "./room-status.ts";

interface SharedRoomParts {
  frameRate: Pick<PresentationFrameRate, "store">;
  netplay: Netplay;
  pauseMirror: PauseMirror;
  voice: Pick<Voice, "store">;
}

/** The room with its voice chat, as the pause menu sees it. */
export function createSharedRoom(parts: SharedRoomParts): SharedRoom {
  const { frameRate, netplay, pauseMirror, voice } = parts;
  const read = (): SharedRoomState => {
    const { snapshot } = netplay.store.getState();
    const voiceState = voice.store.getState();
    const status = resolvePauseMenuStatusStrip(snapshot);
    const { averageFrameRate } = frameRate.store.getState();
    const details = describeRoomDetails(snapshot, voiceState, averageFrameRate);
    // `setState` merges, so every field has to be present here even when undefined. If status were
    // left out when there is none, the old status would stay. Details are part of the status and
    // vanish with it.
    return {
      localPlayerIndex: snapshot.localPlayerIndex,
      phase: snapshot.phase,
      status: status && { ...status, ...(details && { details }) },
      voiceDeafened: voiceState.deafened,
      voiceRoomAvailable: voiceState.roomAvailable,
    };
  };
  const store = createStore(read);
  for (const source of [frameRate.store, netplay.store, voice.store]) {
    source.subscribe(() => store.setState(read()));
  }
  return {
    leaveRoom: netplay.leaveRoom,
    // The mirror is told before the request goes out, so it knows of the pause by the time an
    // answer can arrive.
    requestSessionPauseForMenu() {
      pauseMirror.notePause();
      return netplay.requestSessionPauseForMenu();
    },
    requestSessionResumeForMenu() {
      // The sequence is read before the request, since the answer to it replaces the snapshot and
      // may no longer contain the pause that is being ended.
      pauseMirror.noteResume(findPauseSequence(netplay.store.getState().snapshot));
      return netplay.requestSessionResumeForMenu();
    },
    store,
  };
}

/**
 * Undefined without a room, and in a room that has no pause.
 */
export function findPauseSequence({ room }: DesktopNetplayStateSnapshot): number | undefined {
  return room?.pause?.sequence;
}
