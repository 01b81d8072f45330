/*
 * Keeps the state of one voice session: the grant in use, the connection's status, the player's
 * controls and the time of the next token refresh. A first grant goes through applyGrant, later
 * tokens for the same place through applyRefreshedGrant, and both are validated before they are
 * stored. Each update makes a new state object, so one handed out earlier stays as it was. Nothing
 * here connects or sets a timer; that is left to the caller.
 */
import type { NetplayVoiceMode } from "@retrovane/shared/netplay";
import {
  decideVoicePublishing,
  defaultVoiceControlState,
  type VoiceControlState,
  type VoicePublishDecision,
} from "./controls.ts";
import {
  createVoiceGrantSignature,
  findTokenRefreshTime,
  type VoiceGrantRejection,
  type VoiceJoinGrant,
  validateVoiceJoinGrant,
} from "./grant.ts";

export type VoiceConnectionStatus =
  "idle" | "connecting" | "connected" | "reconnecting" | "disconnected" | "failed";

export interface VoiceSessionState {
  connectionStatus: VoiceConnectionStatus;
  controls: VoiceControlState;
  grant: VoiceJoinGrant | null;
  /** A reason for which a grant was refused, or the message of a failure. */
  lastError: VoiceGrantRejection | "participantMismatch" | (string & {}) | null;
  tokenRefreshAtMs: number | null;
}

export const initialVoiceSessionState: VoiceSessionState = {
  connectionStatus: "idle",
  controls: defaultVoiceControlState,
  grant: null,
  lastError: null,
  tokenRefreshAtMs: null,
};

const voiceModes: readonly NetplayVoiceMode[] = ["voiceActivation", "pushToTalk", "mutedOnJoin"];

/** One stay in a voice room: who may enter, how the line is, what the player has set. */
export class VoiceSessionStateMachine {
  #state = initialVoiceSessionState;

  get state(): VoiceSessionState {
    return this.#state;
  }

  applyGrant(grant: VoiceJoinGrant, nowMs: number): VoiceSessionState {
    const validation = validateVoiceJoinGrant(grant);
    // A refused grant changes only the status and the error, so the earlier grant and its refresh
    // time stay.
    if (!validation.ok) return this.#fail(validation.reason);
    const { controls } = this.#state;
    // The mode comes from outside too; an unknown one falls back instead of refusing the grant.
    const mode = voiceModes.includes(grant.mode) ? grant.mode : "voiceActivation";
    // Mute is only ever added here: a player already muted stays so under a voiceActivation grant.
    return this.#change({
      connectionStatus: "connecting",
      controls: { ...controls, mode, muted: controls.muted || mode === "mutedOnJoin" },
      grant,
      lastError: null,
      tokenRefreshAtMs: findTokenRefreshTime(grant, nowMs),
    });
  }

  applyRefreshedGrant(grant: VoiceJoinGrant, nowMs: number): VoiceSessionState {
    const validation = validateVoiceJoinGrant(grant);
    if (!validation.ok) return this.#fail(validation.reason);
    const { grant: current } = this.#state;
    if (!current || createVoiceGrantSignature(current) !== createVoiceGrantSignature(grant)) {
      return this.#fail("participantMismatch");
    }
    const tokenRefreshAtMs = findTokenRefreshTime(grant, nowMs);
    // The connection status is left out, so a connected session stays connected while its token
    // changes.
    return this.#change({ grant, lastError: null, tokenRefreshAtMs });
  }

  /**
   * Without a message the last error is cleared.
   */
  setConnectionStatus(
    connectionStatus: VoiceConnectionStatus,
    lastError: string | null = null,
  ): VoiceSessionState {
    return this.#change({ connectionStatus, lastError });
  }

  setControls(controls: VoiceControlState): VoiceSessionState {
    return this.#change({ controls });
  }

  publishDecision(nowMs: number): VoicePublishDecision {
    return decideVoicePublishing(this.#state.controls, nowMs);
  }

  reset(): VoiceSessionState {
    // The initial state names every member, so this merge leaves nothing of the old one.
    return this.#change(initialVoiceSessionState);
  }

  #fail(lastError: string): VoiceSessionState {
    return this.#change({ connectionStatus: "failed", lastError });
  }

  #change(changes: Partial<VoiceSessionState>): VoiceSessionState {
    this.#state = { ...this.#state, ...changes };
    return this.#state;
  }
}
