/*
 * Checks the package through its public index: when the microphone opens, when a token is
 * refreshed, which grants a session takes or refuses, and the microphone test. Time is passed in
 * as a number, so no test waits or fakes a timer. The grant tests share one valid grant and
 * override single members of it.
 */
import { expect, test } from "vitest";
import {
  decideVoicePublishing,
  defaultVoiceControlState,
  findTokenRefreshTime,
  recommendVoiceThreshold,
  resolveVoiceInputLevelStatus,
  type VoiceJoinGrant,
  VoiceSessionStateMachine,
  withInputLevel,
} from "./index.ts";

const now = 1_000_000;
const expireIn = (seconds: number) => new Date(now + seconds * 1000).toISOString();
const grant: VoiceJoinGrant = {
  expiresAt: expireIn(600),
  livekitRoomName: "room",
  mode: "voiceActivation",
  participantIdentity: "lobby-1-p1",
  provider: "livekit",
  serverUrl: "ws://voice",
  token: "secret",
  voiceRoomId: "room",
};

test("who pauses between words goes on speaking for a second", () => {
  const loud = withInputLevel(defaultVoiceControlState, 0.2, now);
  // The quiet sample at 500 ms does not restart the second. It counts from the loud one, hence
  // true at 999 and false at 1000.
  const quiet = withInputLevel(loud, 0.1, now + 500);
  const isSpeaking = (atMs: number) => decideVoicePublishing(quiet, atMs).speaking;
  expect([isSpeaking(now + 999), isSpeaking(now + 1_000)]).toEqual([true, false]);
});

// With push to talk the key counts and not the level, and mute wins over a held key. The mode
// mutedOnJoin alone does not close the microphone, as muting is a flag of its own, and a level of
// NaN counts as silence.
test.each([
  { controls: { mode: "pushToTalk", pushToTalkHeld: true }, isOpen: true, level: 0 },
  { controls: { mode: "pushToTalk" }, isOpen: false, level: 1 },
  { controls: { mode: "pushToTalk", muted: true, pushToTalkHeld: true }, isOpen: false, level: 1 },
  { controls: { mode: "mutedOnJoin" }, isOpen: true, level: 1 },
  { controls: { deafened: true }, isOpen: true, level: 1 },
  { controls: {}, isOpen: false, level: Number.NaN },
] as const)("$controls at level $level opens the microphone: $isOpen", (row) => {
  const controls = withInputLevel({ ...defaultVoiceControlState, ...row.controls }, row.level, now);
  expect(decideVoicePublishing(controls, now).shouldPublishMicrophone).toBe(row.isOpen);
});

// The lead is half the remaining time, kept between 15 and 60 s: 600 gives 60, 90 gives 45, and 20
// gives 15 rather than 10. For a token already ended the time would lie in the past, so the answer
// is now.
test.each([
  [600, 540],
  [90, 45],
  [20, 5],
  [-5, 0],
])("a token that ends in %i s is refreshed in %i s", (seconds, refreshIn) => {
  const refreshAt = findTokenRefreshTime({ ...grant, expiresAt: expireIn(seconds) }, now);
  expect(refreshAt).toBe(now + refreshIn * 1000);
});

test.each([
  [{ provider: "LiveKit" }, "unsupportedProvider"],
  [{ serverUrl: "" }, "missingRoom"],
  [{ token: "" }, "missingParticipantGrant"],
  [{ expiresAt: "soon" }, "invalidExpiration"],
])("a grant with %o is refused, and the earlier one kept", (wrong, reason) => {
  const session = new VoiceSessionStateMachine();
  session.applyGrant(grant, now);
  const state = session.applyGrant({ ...grant, ...wrong }, now);
  expect(state).toMatchObject({ connectionStatus: "failed", grant, lastError: reason });
});

test("a refreshed grant is for the same place, and a new one keeps the player muted", () => {
  const session = new VoiceSessionStateMachine();
  // No grant has been applied yet, so there is nothing to refresh.
  expect(session.applyRefreshedGrant(grant, now).lastError).toBe("participantMismatch");
  session.applyGrant({ ...grant, mode: "mutedOnJoin" }, now);
  expect(session.applyGrant(grant, now).controls.muted).toBe(true);
  const refreshed = session.applyRefreshedGrant({ ...grant, token: "new" }, now);
  expect(refreshed).toMatchObject({ connectionStatus: "connecting", grant: { token: "new" } });
  const other = session.applyRefreshedGrant({ ...grant, voiceRoomId: "other" }, now);
  expect(other.lastError).toBe("participantMismatch");
});

test("the suggested threshold lies above the noise, and very loud input is told", () => {
  expect(recommendVoiceThreshold([])).toBe(0.2);
  expect(recommendVoiceThreshold([0, 0, Number.NaN])).toBe(0.12);
  // Of 80 sorted levels, the one at index 52 (80 * 0.65) is still 0.3, so the ten loud ones do not
  // count; 0.08 is added to it.
  expect(recommendVoiceThreshold([...Array(70).fill(0.3), ...Array(10).fill(0.9)])).toBeCloseTo(
    0.38,
  );
  const status = (inputLevel: number) =>
    resolveVoiceInputLevelStatus({ inputLevel, muted: false, threshold: 0.5 });
  expect([0.49, 0.5, 0.98].map(status)).toEqual(["silent", "speaking", "clipping"]);
});
