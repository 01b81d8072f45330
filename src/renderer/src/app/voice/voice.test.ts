/*
 * Drives a Voice through whole scenes with a scripted client and fake timers: entering a lobby,
 * speaking, muting, losing the room, changing microphones. A test sets the client's fields, the
 * settings or the lobby, lets time pass, and then looks at the store, the toasts or what the
 * client recorded. Client, voice, settings and token counter are renewed before each test, while
 * the toast queue is shared by them all.
 */
import {
  type DesktopNetplayLobbyStateSnapshot,
  defaultDesktopNetplayLobbyStateSnapshot,
  type NetplayLobby,
} from "@retrovane/shared/netplay";
import { defaultDesktopAudioVideoSettingsSnapshot } from "@retrovane/shared/settings";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createToastQueue } from "../toasts/toast-queue.ts";
import { ScriptedVoiceClient } from "./testing/scripted-voice-client.ts";
import { Voice } from "./voice.ts";

let client: ScriptedVoiceClient;
let voice: Voice;
let lobby: DesktopNetplayLobbyStateSnapshot;
let settings = defaultDesktopAudioVideoSettingsSnapshot.voice;
let tokenLifetimeMs = 600_000;
let tokens = 0;
const toasts = createToastQueue();
/**
 * Wraps the real queue, so tests can look at the calls made as well as at the toasts now showing.
 */
const showToast = vi.fn(toasts.showToast);

beforeEach(() => {
  vi.useFakeTimers();
  showToast.mockClear();
  settings = defaultDesktopAudioVideoSettingsSnapshot.voice;
  tokenLifetimeMs = 600_000;
  tokens = 0;
  client = new ScriptedVoiceClient();
  voice = new Voice({
    getSettings: () => settings,
    loadClient: async () => client.library,
    async refreshLobbyVoiceToken() {
      // A refresh numbers the token one higher and reaches the voice as news of the lobby, so
      // tokens counts the refreshes.
      lobby = createLobby({ tokens: ++tokens });
      voice.followLobby(lobby);
    },
    retireToast: toasts.retireToast,
    showToast,
  });
});

afterEach(() => {
  // Leaves the lobby while the timers are still fake, so the next test doesn't begin with this
  // one's voice in a room.
  voice.followLobby(defaultDesktopNetplayLobbyStateSnapshot);
  vi.useRealTimers();
});

/**
 * The expiry is reckoned from the fake clock; a negative tokenLifetimeMs gives a grant that has
 * already run out.
 */
function createLobby({ id = "1", tokens = 0 } = {}): DesktopNetplayLobbyStateSnapshot {
  const place = { livekitRoomName: id, participantIdentity: `lobby-${id}-p1`, voiceRoomId: id };
  return {
    ...defaultDesktopNetplayLobbyStateSnapshot,
    connected: true,
    lobby: { lobbyId: id } as NetplayLobby,
    voice: {
      privateGrant: {
        ...place,
        expiresAt: new Date(Date.now() + tokenLifetimeMs).toISOString(),
        mode: "voiceActivation",
        provider: "livekit",
        serverUrl: "ws://voice",
        token: `token ${tokens}`,
      },
      refreshedAtEventSeq: tokens,
      requested: true,
      roomAvailable: true,
      unavailableReason: null,
    },
  };
}

async function enter(snapshot = createLobby()): Promise<void> {
  lobby = snapshot;
  voice.followLobby(snapshot);
  // Ten milliseconds let the promises of connecting and opening settle, yet end before the level
  // monitor's first interval of 100 ms.
  await vi.advanceTimersByTimeAsync(10);
}

test("the microphone opens with the voice, and closes a second after it", async () => {
  await enter();
  expect(voice.store.getState()).toMatchObject({ connectionStatus: "connected", muted: false });
  expect(client.microphone?.isMuted).toBe(true);
  client.level = 1;
  await vi.advanceTimersByTimeAsync(100);
  expect(client.microphone?.isMuted).toBe(false);
  client.level = 0;
  // Checked on both sides of the second: still open after 900 ms of silence, closed after 1,100
  // ms.
  await vi.advanceTimersByTimeAsync(900);
  expect(client.microphone?.isMuted).toBe(false);
  await vi.advanceTimersByTimeAsync(200);
  expect(client.microphone?.isMuted).toBe(true);
});

test("a clock that is set back keeps no microphone open", async () => {
  await enter();
  client.level = 1;
  await vi.advanceTimersByTimeAsync(100);
  client.level = 0;
  // One hour back. If the end of speech were a reading of this clock, the microphone would stay
  // open for that hour.
  vi.setSystemTime(Date.now() - 3_600_000);
  await vi.advanceTimersByTimeAsync(1_200);
  expect(client.microphone?.isMuted).toBe(true);
  expect(voice.store.getState().speaking).toBe(false);
});

test("a clock that is hours ahead asks for a new token once a minute at most", async () => {
  // The token has run out 110 minutes before it is made, as it looks to a clock that is ahead.
  tokenLifetimeMs = -6_600_000;
  await enter();
  await vi.advanceTimersByTimeAsync(299_000);
  // If the first request comes at once, four more fit in at 60, 120, 180 and 240 s.
  expect(tokens).toBe(5);
});

test("the microphone that was chosen last is opened, whenever that was", async () => {
  const choose = (inputDeviceId: string) => {
    settings = { ...settings, inputDeviceId };
    voice.followSettings();
  };
  client.openingMs = 100;
  // Not awaited yet: enter runs up to its own await, so the next choice falls into the connecting.
  const entering = enter();
  choose("while connecting");
  await entering;
  choose("while opening");
  choose("last");
  await vi.advanceTimersByTimeAsync(200);
  expect(client.microphone?.deviceId).toBe("last");
  // Three devices were named but one track was created; the later choice restarted it.
  expect(client.openedMicrophones).toBe(1);
});

test("news of the lobby and new tokens leave the connection and the microphone alone", async () => {
  await enter();
  await enter({ ...createLobby(), chatMessages: [] });
  // The first token lasts 600 s. After 545 s one new token has been fetched, while the connection
  // still stands on "token 0".
  await vi.advanceTimersByTimeAsync(545_000);
  expect(tokens).toBe(1);
  expect(client.connections).toEqual(["token 0"]);
  expect(client.openedMicrophones).toBe(1);
});

test("who has muted stays muted when the voice room is lost and found again", async () => {
  await enter();
  voice.setMuted(true);
  const { voice: known } = lobby;
  // The room goes but the lobby id stays, so the mute has to survive. Lobby 2 at the end is
  // another lobby and starts unmuted.
  await enter({ ...lobby, voice: { ...known, privateGrant: null, roomAvailable: false } });
  expect(client.isLeft).toBe(true);
  await enter(createLobby({ tokens: 1 }));
  client.level = 1;
  await vi.advanceTimersByTimeAsync(300);
  expect(voice.store.getState()).toMatchObject({ connectionStatus: "connected", muted: true });
  expect(client.microphone?.isMuted).toBe(true);
  await enter(createLobby({ id: "2" }));
  expect(voice.store.getState().muted).toBe(false);
});

test("a lost room is joined again with fresh tokens after 2, 5 and every 15 s, told once", async () => {
  await enter();
  client.refuses = true;
  client.tell("disconnected");
  expect(client.microphone?.isStopped).toBe(true);
  const connections = () => client.connections.length;
  const countAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return connections();
  };
  // The 1 is the first connection. Looked at after 1,900 and 2,100 ms, the retry falls between.
  expect([await countAfter(1_900), await countAfter(200)]).toEqual([1, 2]);
  // This wait counts from the retry near 2,000 ms: the looks at 6,900 and 7,100 ms enclose its end
  // near 7,000.
  expect([await countAfter(4_800), await countAfter(200)]).toEqual([2, 3]);
  client.refuses = false;
  // The next 15 s end near 22,000 ms, between the looks at 21,900 and 22,200.
  expect([await countAfter(14_800), await countAfter(300)]).toEqual([3, 4]);
  expect(voice.store.getState().connectionStatus).toBe("connected");
  const titles = showToast.mock.calls.map(([{ title }]) => title);
  // The two refused retries add no toast of their own.
  expect(titles).toEqual(["Voice connected", "Voice unavailable", "Voice connected"]);
});

test("an interruption is told no longer than it lasts, nor a loss once it is over", async () => {
  const titles = () => toasts.store.getState().toasts.map(({ title }) => title);
  await enter();
  await vi.advanceTimersByTimeAsync(3_000);
  client.tell("reconnecting");
  await vi.advanceTimersByTimeAsync(3_000);
  expect(titles()).toEqual(["Voice interrupted"]);
  client.tell("reconnected");
  await vi.advanceTimersByTimeAsync(1);
  expect(titles()).toEqual(["Voice connected"]);
  client.tell("disconnected");
  // The first retry comes after 2 s and succeeds, so by now no toast of the loss may be left.
  await vi.advanceTimersByTimeAsync(2_300);
  expect(titles()).toEqual(["Voice connected"]);
  client.tell("reconnecting");
  // Leaves during an interruption, whose toast must not show up afterwards.
  voice.followLobby(defaultDesktopNetplayLobbyStateSnapshot);
  await vi.advanceTimersByTimeAsync(2_300);
  expect(titles()).toEqual([]);
});

test("who has no microphone hears the others, and speaks once another one is chosen", async () => {
  client.hasMicrophone = false;
  await enter();
  expect(voice.store.getState().connectionStatus).toBe("connected");
  expect(showToast.mock.calls.map(([{ title }]) => title)).toContain("Microphone unavailable");
  client.hasMicrophone = true;
  // These are the settings that failed before, so no new try is made, though a microphone is there
  // now.
  voice.followSettings();
  await vi.advanceTimersByTimeAsync(10);
  expect(client.microphone).toBeUndefined();
  settings = { ...settings, inputDeviceId: "other" };
  voice.followSettings();
  await vi.advanceTimersByTimeAsync(10);
  expect(client.microphone?.isStopped).toBe(false);
});

test("a microphone that couldn't be closed is closed with the next level", async () => {
  await enter();
  client.level = 1;
  await vi.advanceTimersByTimeAsync(100);
  client.failsToMute = true;
  voice.setMuted(true);
  // Levels come at about 100 and 200 ms and this is about 160, so nothing has asked for the mute
  // again yet.
  await vi.advanceTimersByTimeAsync(50);
  expect(client.microphone?.isMuted).toBe(false);
  client.failsToMute = false;
  await vi.advanceTimersByTimeAsync(100);
  expect(client.microphone?.isMuted).toBe(true);
});
