/*
 * Folds the relay's messages into one state object that describes the lobby for a player. Messages
 * with a sequence number are compared with what is held and dropped if they are older; joining
 * alone skips this and starts from its own numbers. Voice lives in a tracker with state of its
 * own, whose results are put into the state. Changes go through #change, which makes a new object,
 * so getting the same object back from apply means that the message changed nothing.
 */
import {
  initialNetplayVoiceGrantState,
  type NetplayLobby,
  type NetplayLobbyChatMessage,
  type NetplayVoiceGrantState,
} from "@retrovane/shared/netplay";
import type { NetplayLobbyReconnectTicket, NetplayLobbyServerMessage } from "./lobby-messages.ts";
import type { NetplayRelayError } from "./room-messages.ts";
import { NetplayVoiceGrantTracker } from "./voice-grant-tracker.ts";

export interface NetplayLobbyClientState {
  assignedPlayerIndex: number | null;
  /** Oldest first. */
  chatMessages: NetplayLobbyChatMessage[];
  /**
   * Set to true by joining alone. After markDisconnected, a further state change does not turn it
   * on again.
   */
  connected: boolean;
  lastError: NetplayRelayError | null;
  latestEventSeq: number;
  lobby: NetplayLobby | null;
  /**
   * At 0 the next numbered message is taken whatever its numbers are.
   */
  lobbyEpoch: number;
  /**
   * Null before joining, after the lobby closes and after a reset.
   */
  reconnectTicket: NetplayLobbyReconnectTicket | null;
  voice: NetplayVoiceGrantState;
}

export function initialLobbyClientState(): NetplayLobbyClientState {
  return {
    assignedPlayerIndex: null,
    chatMessages: [],
    connected: false,
    lastError: null,
    latestEventSeq: 0,
    lobby: null,
    lobbyEpoch: 0,
    reconnectTicket: null,
    voice: initialNetplayVoiceGrantState,
  };
}

/** One player's picture of a lobby, made from the relay's messages in the order in which they came. */
export class LobbyStateMachine {
  #state = initialLobbyClientState();
  readonly #chatHistoryLimit: number;
  readonly #voice: NetplayVoiceGrantTracker;

  constructor({ chatHistoryLimit = 200, voice = new NetplayVoiceGrantTracker() } = {}) {
    // At least 1, because slice(-0) is the same as slice(0) and would keep the whole history
    // instead of none of it.
    this.#chatHistoryLimit = Math.max(1, chatHistoryLimit);
    this.#voice = voice;
  }

  get state(): NetplayLobbyClientState {
    return this.#state;
  }

  apply(message: NetplayLobbyServerMessage): NetplayLobbyClientState {
    switch (message.type) {
      case "lobbyJoined": {
        // No #isCurrent here: a join may carry lower numbers than those held and still replaces
        // them. Chat lines are not among the changes, so they outlast a new join.
        const { eventSeq, lobby, lobbyEpoch, resumeToken, yourPlayerIndex } = message;
        // The view goes in before the grant, because the state stores what the later call returns;
        // the other way round, it would hold a result made before this view.
        this.#voice.applyVoiceView(lobby.voice);
        return this.#change({
          assignedPlayerIndex: yourPlayerIndex,
          connected: true,
          lastError: null,
          latestEventSeq: eventSeq,
          lobby,
          lobbyEpoch,
          reconnectTicket: { lobbyEpoch, playerIndex: yourPlayerIndex, resumeToken },
          voice: this.#voice.applyPrivateGrant(message.voice),
        });
      }
      case "lobbyStateChanged": {
        if (!this.#isCurrent(message)) return this.#state;
        const { eventSeq, lobby, lobbyEpoch } = message;
        // Only the epoch of a ticket moves on. Where there is none, null stays null, so a state
        // change cannot bring a ticket back after a close.
        const { reconnectTicket } = this.#state;
        this.#voice.applyVoiceView(lobby.voice);
        return this.#change({
          lastError: null,
          latestEventSeq: eventSeq,
          lobby,
          lobbyEpoch,
          reconnectTicket: reconnectTicket && { ...reconnectTicket, lobbyEpoch },
          voice: this.#voice.applyPrivateGrant(null),
        });
      }
      case "voiceTokenRefreshed": {
        if (!this.#isCurrent(message)) return this.#state;
        const { eventSeq, lobbyEpoch, voice } = message;
        return this.#change({
          latestEventSeq: eventSeq,
          lobbyEpoch,
          voice: this.#voice.applyRefreshedGrant(voice, eventSeq),
        });
      }
      case "lobbyClosed": {
        if (!this.#isCurrent(message)) return this.#state;
        const { eventSeq, lobby, lobbyEpoch, reason } = message;
        // The reason picks the text and is not kept. Anything but "inactive", an empty reason
        // included, gets the general one.
        const notice = reason === "inactive" ? "Lobby closed due to inactivity." : "Lobby closed.";
        return this.#change({
          connected: false,
          lastError: { code: "lobbyClosed", message: notice },
          latestEventSeq: eventSeq,
          lobby,
          lobbyEpoch,
          reconnectTicket: null,
          voice: this.#voice.reset(),
        });
      }
      case "chatMessage":
        return this.#addChatMessage(message.message);
      case "error":
        return this.#change({ lastError: { code: message.code, message: message.message } });
      // A pong and both ROM transfer messages end here and leave the state as it is.
      default:
        return this.#state;
    }
  }

  /**
   * Lobby, chat and ticket stay, so the ticket is still there for taking the place again.
   */
  markDisconnected(): NetplayLobbyClientState {
    return this.#change({ connected: false });
  }

  markVoiceRequested(requested: boolean): NetplayLobbyClientState {
    return this.#change({ voice: this.#voice.markRequested(requested) });
  }

  reset(): NetplayLobbyClientState {
    // The tracker must be reset along with the state, or its old values would come back with the
    // next voice change. Its result is not needed, as the initial state brings its own voice.
    this.#voice.reset();
    return this.#change(initialLobbyClientState());
  }

  /**
   * Gives a count for the chat and a flag for the ticket, which keeps the chat text and the resume
   * token out of the result.
   */
  diagnostics() {
    const { assignedPlayerIndex, connected, latestEventSeq, lobbyEpoch } = this.#state;
    return {
      assignedPlayerIndex,
      chatMessageCount: this.#state.chatMessages.length,
      connected,
      latestEventSeq,
      lobbyEpoch,
      reconnectTicketAvailable: this.#state.reconnectTicket !== null,
      status: this.#state.lobby?.status ?? null,
    };
  }

  /**
   * An equal number counts as current. Holding epoch 4 and number 30, the pairs (4, 30) and (5, 1)
   * are taken, while (4, 29) and (3, 99) are dropped.
   */
  #isCurrent({ eventSeq, lobbyEpoch }: { eventSeq: number; lobbyEpoch: number }): boolean {
    const held = this.#state;
    if (held.lobbyEpoch === 0 || lobbyEpoch > held.lobbyEpoch) return true;
    return lobbyEpoch === held.lobbyEpoch && eventSeq >= held.latestEventSeq;
  }

  #addChatMessage(added: NetplayLobbyChatMessage): NetplayLobbyClientState {
    const { chatMessages } = this.#state;
    // The first line with an id wins, even if a later one has other text. Only lines still in the
    // history are compared.
    if (chatMessages.some(({ messageId }) => messageId === added.messageId)) return this.#state;
    // Sorts a new array, so the list in an earlier state keeps its order. Lines of the same time
    // stay in order of arrival. A line older than a full history is sorted to the front and cut
    // off at once.
    const sorted = [...chatMessages, added].sort((one, other) => one.sentAtMs - other.sentAtMs);
    return this.#change({ chatMessages: sorted.slice(-this.#chatHistoryLimit) });
  }

  #change(changes: Partial<NetplayLobbyClientState>): NetplayLobbyClientState {
    this.#state = { ...this.#state, ...changes };
    return this.#state;
  }
}
