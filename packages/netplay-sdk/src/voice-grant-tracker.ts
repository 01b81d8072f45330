/*
 * Joins two sources into one state: the view that everyone in the room gets, and the private grant
 * that only this player gets. A view that isn't "available" takes the grant away, while a grant
 * that arrives marks the voice chat as requested and available. Each method returns the state
 * after its change.
 */
import {
  initialNetplayVoiceGrantState,
  type NetplayVoiceGrant,
  type NetplayVoiceGrantState,
  type NetplayVoiceView,
} from "@retrovane/shared/netplay";
import type { NetplayServerMessage } from "./room-messages.ts";

/** What is known about the voice chat of one room or one lobby. */
export class NetplayVoiceGrantTracker {
  #state = initialNetplayVoiceGrantState;

  get state(): NetplayVoiceGrantState {
    return this.#state;
  }

  /**
   * Without a view, `requested` stays as it was but the grant goes. Only "unavailable" gives a
   * reason, with a standard text where the relay sends none.
   */
  applyVoiceView(view: NetplayVoiceView | null | undefined): NetplayVoiceGrantState {
    const roomAvailable = view?.status === "available";
    return this.#change({
      privateGrant: roomAvailable ? this.#state.privateGrant : null,
      requested: view ? true : this.#state.requested,
      roomAvailable,
      unavailableReason:
        view?.status === "unavailable"
          ? (view.statusDetail ?? "Voice chat is unavailable for this lobby.")
          : null,
    });
  }

  applyRoom({ voice }: { voice?: NetplayVoiceView | null }): NetplayVoiceGrantState {
    return this.applyVoiceView(voice);
  }

  /**
   * Withdrawing the request also drops the grant; making it changes nothing else.
   */
  markRequested(requested: boolean): NetplayVoiceGrantState {
    if (requested) return this.#change({ requested });
    return this.#change({
      privateGrant: null,
      requested,
      roomAvailable: false,
      unavailableReason: null,
    });
  }

  /**
   * No grant doesn't mean that the held one is void: it stays as long as the room is available.
   */
  applyPrivateGrant(grant: NetplayVoiceGrant | null | undefined): NetplayVoiceGrantState {
    if (grant) return this.#change({ ...available, privateGrant: grant });
    return this.#change({
      privateGrant: this.#state.roomAvailable ? this.#state.privateGrant : null,
    });
  }

  applyRefreshedGrant(grant: NetplayVoiceGrant, eventSeq: number): NetplayVoiceGrantState {
    // The event number is noted so that a refresh can be told from the one before it.
    return this.#change({ ...available, privateGrant: grant, refreshedAtEventSeq: eventSeq });
  }

  applyMessage(message: NetplayServerMessage): NetplayVoiceGrantState {
    if (message.type === "roomJoined") {
      // The room comes first, because `applyPrivateGrant` looks at `roomAvailable` when the
      // message has no grant.
      this.applyRoom(message.room);
      return this.applyPrivateGrant(message.voice);
    }
    if (message.type === "voiceTokenRefreshed") {
      return this.applyRefreshedGrant(message.voice, message.eventSeq);
    }
    return this.#state;
  }

  /** Never the token. */
  diagnostics() {
    const { privateGrant, roomAvailable } = this.#state;
    return {
      available: roomAvailable,
      expiresAt: privateGrant?.expiresAt ?? null,
      grantAvailable: privateGrant !== null,
      participantIdentity: privateGrant?.participantIdentity ?? null,
    };
  }

  reset(): NetplayVoiceGrantState {
    return this.#change(initialNetplayVoiceGrantState);
  }

  #change(changes: Partial<NetplayVoiceGrantState>): NetplayVoiceGrantState {
    this.#state = { ...this.#state, ...changes };
    return this.#state;
  }
}

const available = { requested: true, roomAvailable: true, unavailableReason: null };
