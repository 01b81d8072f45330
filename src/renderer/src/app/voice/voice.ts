/*
 * Keeps the lobby's voice chat in step with lobby snapshots, the user's controls and the voice
 * settings. A snapshot with a new grant passes it to the session, which judges it, and then to the
 * room, which connects; status and microphone levels come back from the room through callbacks.
 * Changes of controls meet in one method that updates the session and derives what the room
 * publishes and plays. The store is written from session and lobby, and only when a shown value
 * differs. Two timers, for renewal and for retries, ask for a new grant.
 */
import {
  type DesktopNetplayLobbyStateSnapshot,
  defaultDesktopNetplayLobbyStateSnapshot,
} from "@retrovane/shared/netplay";
import {
  createVoiceGrantSignature,
  mapDesktopVoiceSettings,
  type StoredVoiceSettings,
  type VoiceConnectionStatus,
  type VoiceControlState,
  VoiceSessionStateMachine,
  withInputLevel,
} from "@retrovane/voice-sdk";
import { createStore, type StoreApi } from "zustand/vanilla";
import { shallow } from "zustand/vanilla/shallow";
import type { ShowToast, ToastQueue } from "../toasts/toast-queue.ts";
import { LiveKitVoiceRoomAdapter } from "./voice-room.ts";
import {
  type DesktopVoiceControllerState,
  initialDesktopVoiceControllerState,
} from "./voice-state.ts";

const reconnectDelaysMs = [2_000, 5_000, 15_000];
/** To a clock that is ahead each new token seems to end at once. */
const shortestRenewalIntervalMs = 60_000;

interface VoiceDependencies {
  getSettings(): StoredVoiceSettings;
  loadClient: ConstructorParameters<typeof LiveKitVoiceRoomAdapter>[0]["loadClient"];
  /** The new grant comes with a later snapshot of the lobby. */
  refreshLobbyVoiceToken(): Promise<unknown>;
  retireToast: ToastQueue["retireToast"];
  showToast: ShowToast;
}

/** The voice chat of the lobby, which goes on while its games are played. */
export class Voice {
  readonly store: StoreApi<DesktopVoiceControllerState> = createStore(
    () => initialDesktopVoiceControllerState,
  );
  readonly #dependencies: VoiceDependencies;
  readonly #room: LiveKitVoiceRoomAdapter;
  readonly #session = new VoiceSessionStateMachine();
  #lobby: DesktopNetplayLobbyStateSnapshot = defaultDesktopNetplayLobbyStateSnapshot;
  /** Once let in, a player keeps what they have muted for as long as the lobby is the same. */
  #hasBeenLetIn = false;
  /**
   * Signature and event number of the grant last taken, so that a snapshot repeating it does not
   * connect again.
   */
  #grantKey = "";
  #mutedParticipantIdentities: readonly string[] = [];
  #refreshTimer: ReturnType<typeof setTimeout> | undefined;
  /**
   * On the clock of performance.now(); minus infinity lets the first renewal follow the token's
   * own time alone.
   */
  #lastRenewalAtMs = Number.NEGATIVE_INFINITY;
  #reconnectTimer: ReturnType<typeof setTimeout> | undefined;
  /**
   * Counts retry timers that found the room still unconnected, whether or not they asked for a
   * token; picks the next delay and silences repeated failure toasts.
   */
  #failedAttempts = 0;

  constructor(dependencies: VoiceDependencies) {
    this.#dependencies = dependencies;
    this.#room = new LiveKitVoiceRoomAdapter({
      loadClient: dependencies.loadClient,
      onInputLevel: (level) =>
        this.#control(withInputLevel(this.#session.state.controls, level, performance.now())),
      onMicrophoneFailed: this.#tellOfMicrophone,
      onStatusChange: this.#followConnection,
    });
  }

  setMuted = (muted: boolean): void => this.#control({ muted });

  setDeafened = (deafened: boolean): void => this.#control({ deafened });

  setPushToTalkHeld = (pushToTalkHeld: boolean): void => {
    if (pushToTalkHeld !== this.#session.state.controls.pushToTalkHeld) {
      this.#control({ pushToTalkHeld });
    }
  };

  setMutedParticipantIdentities = (identities: readonly string[]): void => {
    this.#mutedParticipantIdentities = identities;
    this.#room.setMutedParticipantIdentities(identities);
  };

  /** Every snapshot of the lobby comes here, most of them without news for the voice chat. */
  followLobby = (lobby: DesktopNetplayLobbyStateSnapshot): void => {
    // Compared before the old snapshot is replaced; two snapshots without a lobby count as the
    // same.
    const isSameLobby = lobby.lobby?.lobbyId === this.#lobby.lobby?.lobbyId;
    this.#lobby = lobby;
    if (!isSameLobby) this.#forgetLobby();
    const { privateGrant, refreshedAtEventSeq, roomAvailable } = lobby.voice;
    if (!roomAvailable || !privateGrant) {
      this.#leaveRoom();
      if (roomAvailable) this.#reconnectLater();
      this.#publish();
      return;
    }
    // The event number is part of the key because a renewed grant can have the same signature and
    // must still be taken.
    const grantKey = `${createVoiceGrantSignature(privateGrant)} ${refreshedAtEventSeq}`;
    if (grantKey !== this.#grantKey) {
      this.#grantKey = grantKey;
      this.#takeGrant(privateGrant);
    }
    this.#publish();
  };

  followSettings = (): void => {
    const settings = this.#settings;
    const { controls, grant } = this.#session.state;
    // While a grant is held the session's mode stays; the threshold follows the settings at once.
    const mode = grant ? controls.mode : settings.mode;
    this.#control({ mode, threshold: settings.threshold });
    void this.#room.applyDeviceSettings(settings);
  };

  get #settings() {
    return mapDesktopVoiceSettings(this.#dependencies.getSettings());
  }

  #takeGrant(grant: NonNullable<DesktopNetplayLobbyStateSnapshot["voice"]["privateGrant"]>): void {
    const session = this.#session;
    const { controls, grant: known } = session.state;
    // The same signature means a renewal of the known grant, which the session takes by another
    // way than a first one.
    const isRefreshed =
      known && createVoiceGrantSignature(known) === createVoiceGrantSignature(grant);
    const state = isRefreshed
      ? session.applyRefreshedGrant(grant, Date.now())
      : session.applyGrant(grant, Date.now());
    // Only if the session now holds this very object was the grant accepted; otherwise nothing
    // connects and a retry is set.
    if (state.grant !== grant) {
      this.#reconnectLater();
      return;
    }
    // On the first grant the session's own muted state counts; after that the one read before the
    // grant was applied, so a renewal does not undo the player's choice.
    const { muted } = this.#hasBeenLetIn ? controls : state.controls;
    this.#hasBeenLetIn = true;
    this.#control({ muted, threshold: this.#settings.threshold });
    this.#refreshTokenInTime();
    void this.#room.connect(grant, this.#settings);
  }

  #refreshTokenInTime(): void {
    clearTimeout(this.#refreshTimer);
    const { tokenRefreshAtMs } = this.#session.state;
    if (tokenRefreshAtMs === null) return;
    const earliestInMs = this.#lastRenewalAtMs + shortestRenewalIntervalMs - performance.now();
    // The later of two times wins: if the token was due 5 s ago and the last renewal began 10 s
    // ago, max(-5000, 50000) waits 50 s.
    const delayMs = Math.max(tokenRefreshAtMs - Date.now(), earliestInMs);
    this.#refreshTimer = setTimeout(this.#renewToken, delayMs);
  }

  readonly #renewToken = (): void => {
    // Noted at the start, so a failed request also holds back the next one.
    this.#lastRenewalAtMs = performance.now();
    this.#dependencies.refreshLobbyVoiceToken().catch((error) => {
      this.#dependencies.showToast({
        message: describe(error),
        title: "Voice token refresh failed",
        tone: "warning",
      });
    });
  };

  /**
   * Merges the changes into the session's controls, then asks the session whether to publish the
   * microphone. The room gets the whole intent each time, so callers pass only what changed.
   */
  #control(changes: Partial<VoiceControlState>): void {
    const { controls } = this.#session.setControls({ ...this.#session.state.controls, ...changes });
    const { outputDeviceId, outputVolume } = this.#settings;
    const { shouldPublishMicrophone } = this.#session.publishDecision(performance.now());
    const intent = {
      outputVolume,
      publishMicrophone: shouldPublishMicrophone,
      subscribeRemoteAudio: !controls.deafened,
    };
    this.#room.applyAudioIntent(intent, outputDeviceId);
    this.#publish();
  }

  #followConnection = (status: VoiceConnectionStatus, error?: unknown): void => {
    const { retireToast, showToast } = this.#dependencies;
    // Read before the session is updated, or the checks for a change of status below would compare
    // it with itself.
    const { connectionStatus: before } = this.#session.state;
    this.#session.setConnectionStatus(status, error === undefined ? null : describe(error));
    this.#publish();
    if (status !== "reconnecting") retireToast(interruptedToast.dedupeKey);
    if (status === "connected") {
      retireToast(unavailableToastKey);
      clearTimeout(this.#reconnectTimer);
      this.#reconnectTimer = undefined;
      this.#failedAttempts = 0;
      if (before !== "connected") showToast(connectedToast);
    } else if (status === "reconnecting" && before !== "reconnecting") showToast(interruptedToast);
    else if (status === "failed" || status === "disconnected") {
      const message = status === "failed" ? describe(error) : "Voice chat lost its connection.";
      // Told once per run of failures: the count rises when a retry fires and returns to 0 on
      // connecting or in another lobby.
      if (this.#failedAttempts === 0) {
        showToast({
          dedupeKey: unavailableToastKey,
          message,
          title: "Voice unavailable",
          tone: "danger",
        });
      }
      this.#reconnectLater();
    }
  };

  #tellOfMicrophone = (error: unknown): void => {
    console.warn("The microphone could not be opened.", error);
    this.#dependencies.showToast({
      message: "You can hear the others. Choose another microphone in Audio & Video to speak.",
      title: "Microphone unavailable",
      tone: "warning",
    });
  };

  /** A fresh token leads to a new attempt, once it has come. */
  #reconnectLater(): void {
    // One timer at a time; a second failure does not put off the retry already set.
    if (this.#reconnectTimer !== undefined) return;
    const delayMs = reconnectDelaysMs[this.#failedAttempts] ?? 15_000;
    this.#reconnectTimer = setTimeout(() => {
      this.#reconnectTimer = undefined;
      const { connected, voice } = this.#lobby;
      if (!voice.roomAvailable || this.#session.state.connectionStatus === "connected") return;
      this.#failedAttempts += 1;
      // Without a lobby connection, or amid an attempt, no token is asked for, but the try counts
      // and the next wait grows: 2, 5, then 15 s.
      if (connected && this.#session.state.connectionStatus !== "connecting") {
        this.#dependencies.refreshLobbyVoiceToken().catch(() => {}); // tried again below
      }
      this.#reconnectLater();
    }, delayMs);
  }

  #leaveRoom(): void {
    clearTimeout(this.#refreshTimer);
    this.#grantKey = "";
    if (this.#session.state.connectionStatus === "idle") return;
    // Read before the reset and put back after it, so the player stays muted or deafened if the
    // room returns.
    const { deafened, muted } = this.#session.state.controls;
    this.#room.disconnect();
    this.#dependencies.retireToast(interruptedToast.dedupeKey);
    this.#session.reset();
    this.#session.setControls({ ...this.#session.state.controls, deafened, muted });
  }

  #forgetLobby(): void {
    this.#leaveRoom();
    // Needed after #leaveRoom, which returns early for an idle session and otherwise puts deafened
    // and muted back.
    this.#session.reset();
    this.#hasBeenLetIn = false;
    clearTimeout(this.#reconnectTimer);
    this.#reconnectTimer = undefined;
    this.#failedAttempts = 0;
    if (this.#mutedParticipantIdentities.length > 0) this.setMutedParticipantIdentities([]);
  }

  #publish(): void {
    const { connectionStatus, controls, grant } = this.#session.state;
    const { requested, roomAvailable, unavailableReason } = this.#lobby.voice;
    const state = {
      active: grant !== null,
      connectionStatus,
      deafened: controls.deafened,
      muted: controls.muted,
      roomAvailable,
      roomRequested: requested,
      speaking: this.#session.publishDecision(performance.now()).speaking,
      unavailableReason,
    };
    // Ten levels a second come from the microphone; most change nothing that is shown.
    if (!shallow(state, this.store.getState())) this.store.setState(state);
  }
}

const connectedToast = {
  message: "Voice chat is connected.",
  title: "Voice connected",
  tone: "success",
} as const;

const interruptedToast = {
  dedupeKey: "desktop-voice-interrupted",
  message: "Voice chat is reconnecting.",
  title: "Voice interrupted",
  tone: "warning",
} as const;

const unavailableToastKey = "desktop-voice-unavailable";

function describe(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error ?? "");
  return message || "Voice chat could not connect.";
}
