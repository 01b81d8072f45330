/*
 * Plays whole netplay rooms against a simulated relay, file relay and runner, from entering
 * through play, pauses, repairs and reconnects to the end. Each test gets its own scene and a
 * simulated clock; it changes the relay's record, sends messages, moves the clock, and then
 * compares the runner's commands, what the relay received and the snapshot. Changing the record
 * and sending a message are separate steps, so a test usually does the first before the second.
 * After each test the room is left, and no timer may remain.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ServiceSocket } from "../backend/service-socket.ts";
import {
  createRoomScene,
  enterRoom,
  type RoomScene,
  sendState,
  startPlaying,
  testGame,
  waitUntil,
} from "./testing/room-scene.ts";

vi.mock("node:timers/promises", () => import("./testing/moved-clock.ts"));

let scene: RoomScene;

vi.mock("./open-relay-socket.ts", () => ({
  // The scene is looked up when a socket is opened, not when the mock is set up: at that time
  // there is none yet, and each test brings another.
  openRelaySocket: (...options: Parameters<RoomScene["relay"]["open"]>): Promise<ServiceSocket> =>
    scene.relay.open(...options),
}));

beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  scene = await createRoomScene();
});

afterEach(async () => {
  // The order matters: leaving must clear the room's timers, the count checks that it did, and
  // only then may the real clock return, since the count exists for simulated timers alone.
  await scene.coordinator.leaveRoom();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

/** Lets everything run that waits for no clock. */
function settle(): Promise<unknown> {
  // A step of 0 ms also runs the promise callbacks that are pending, which is what most tests wait
  // for after a message.
  return vi.advanceTimersByTimeAsync(0);
}

function getPhase(): string {
  return scene.coordinator.getSnapshot().phase;
}

describe("on the way to the first frame", () => {
  it("a host's game is loaded anew, saved, sent and started", async () => {
    const { relay, runner, shown } = scene;
    await startPlaying(scene, "host");
    // The order is the point. The host loads its own saved state back before it starts at frame
    // 100, so it begins from the state that it sent, and "resume" comes last, when netplay mode is
    // set.
    expect(runner.commands).toEqual([
      ["loadRom", "AB12-CD"],
      ["pause"],
      ["saveState", "netplay-sync"],
      ["pause"],
      ["saveState", "netplay-sync"],
      ["loadState", "netplay-sync"],
      ["startNetplayMode", 100],
      ["resume"],
    ]);
    expect(relay.received.map(({ type }) => type)).toEqual([
      "heartbeat",
      "snapshotChunk",
      "snapshotComplete",
      "ready",
    ]);
    // The Set drops repeats and keeps the order of first appearance, so several snapshots in one
    // phase count once. A return to an earlier phase wouldn't show up here.
    expect([...new Set(shown.map(({ phase }) => phase))]).toEqual([
      "creatingRoom",
      "waitingForGuest",
      "syncingState",
      "playing",
    ]);
  });

  it("a guest loads the host's state, and misses no input that comes too early", async () => {
    const { relay, runner } = scene;
    await enterRoom(scene, "guest");
    relay.change("syncingState");
    relay.send({ type: "roomStateChanged" });
    sendState(scene);
    await waitUntil(() => expect(relay.listReceived("ready")).toHaveLength(1));
    // The guest saves only after it has loaded: "netplay-validation" is written from the loaded
    // state, and "ready" has been sent by then.
    expect(runner.commands).toEqual([
      ["loadRom", "AB12-CD"],
      ["pause"],
      ["loadState", "netplay-sync"],
      ["saveState", "netplay-validation"],
    ]);

    let answer = () => {};
    // Keeps netplay mode from finishing its start until answer is called. The replacement doesn't
    // record a command, which is why "startNetplayMode" is absent from the list below.
    runner.startNetplayMode.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
    relay.change("playing");
    // Frame 99 lies before the start frame 100 and must not reach the runner. Frames 100 and 101
    // come while the start is still pending, so they have to be held.
    relay.sendInput(99, 0);
    relay.send({ startFrame: 100, type: "startSession" });
    await settle();
    relay.sendInput(100, 0);
    relay.sendInput(101, 0);
    answer();
    await settle();
    relay.sendInput(102, 0);
    // The held frames go in before "resume", so the game has them when it starts to run; frame 102
    // comes after the start and is passed on directly.
    expect(runner.commands.slice(4)).toEqual([
      ["submitNetplayInputFrame", 100],
      ["submitNetplayInputFrame", 101],
      ["resume"],
      ["submitNetplayInputFrame", 102],
    ]);
  });

  it("the game is compared once its input socket is open", async () => {
    const { relay } = scene;
    // The record is changed before the guest enters and no message follows, so the comparison must
    // be set off by entering itself.
    relay.change("checkingCompatibility");
    await enterRoom(scene, "guest");
    expect(relay.listReceived("setCompatibilityFingerprint")).toMatchObject([
      { fingerprint: { contentHash: "content" }, roomEpoch: 1, sessionEpoch: 1 },
    ]);
  });

  it("a large state goes by the file relay, and heartbeats are answered meanwhile", async () => {
    const { fileRelay, relay, runner } = scene;
    // Nine MiB is enough to make the host ask for the file relay instead of sending chunks.
    runner.state = Buffer.alloc(9 * 1024 * 1024);
    await enterRoom(scene, "host");
    relay.change("syncingState");
    relay.send({ type: "roomStateChanged" });
    await waitUntil(() => expect(relay.listReceived("snapshotFileRelayRequested")).toHaveLength(1));
    let finish = () => {};
    fileRelay.uploadFile.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
    // The grant has to carry the manifest that the host itself announced, so it is taken from the
    // request.
    const [{ manifest } = {}] = relay.listReceived("snapshotFileRelayRequested") as {
      manifest?: object;
    }[];
    relay.send({
      grant: createGrant("upload", manifest),
      type: "snapshotFileRelayUploadGranted",
    });
    // The upload hangs for 45 seconds, longer than the 30 seconds of silence after which a
    // connection is given up. The acknowledgements must therefore be handled while the upload is
    // awaited.
    for (let second = 0; second < 45; second++) {
      await vi.advanceTimersByTimeAsync(1000);
      relay.send({ type: "heartbeatAck" });
    }
    // "ready" may not go out while the state is still on its way.
    expect(relay.listReceived("ready")).toEqual([]);
    finish();
    await settle();
    expect(relay.listReceived("snapshotFileRelayUploadComplete", "ready")).toHaveLength(2);
    // Still the two sockets of the start: the long upload has caused no reconnect.
    expect(relay.sockets).toHaveLength(2);
  });

  it("the next piece of a state waits until the last has left", async () => {
    const { relay, runner } = scene;
    // 600 KiB makes three pieces, and the loop below goes through them one at a time.
    runner.state = Buffer.alloc(600 * 1024);
    await enterRoom(scene, "host");
    relay.controlSocket.isSlow = true;
    relay.change("syncingState");
    relay.send({ type: "roomStateChanged" });
    for (const count of [1, 2, 3]) {
      await waitUntil(() => expect(relay.listReceived("snapshotChunk")).toHaveLength(count));
      await settle();
      // Both types are counted together, so neither a further chunk nor the closing message can
      // have slipped out before the flush.
      expect(relay.listReceived("snapshotChunk", "snapshotComplete")).toHaveLength(count);
      relay.controlSocket.flush();
    }
    await waitUntil(() => expect(relay.listReceived("snapshotComplete")).toHaveLength(1));
    relay.controlSocket.flush();
  });
});

describe("while it is played", () => {
  it("passes on what the game tells, each as the relay wants it", async () => {
    const { relay, runner } = scene;
    await startPlaying(scene, "host");
    const sessionId = runner.sessionId as string;
    for (const frame of [103, 104, 105]) {
      runner.inputFrames.notify({ input: createInput(frame), sessionId });
    }
    // An event of another session is dropped by the bridge, so frame 7 appears in neither list
    // below.
    runner.inputFrames.notify({ input: createInput(7), sessionId: "another" });
    expect(relay.receivedInputs).toEqual([103, 104]);
    // Two frames go out at once, and the third has to wait until the clock has moved by 8 ms.
    await vi.advanceTimersByTimeAsync(8);
    expect(relay.receivedInputs).toEqual([103, 104, 105]);

    // Of these, 700 is left out by the reporter, though it comes from the right session and lies
    // after the first reported frame.
    for (const frame of [600, 700, 1200]) {
      runner.stateHashes.notify({ frame, sessionId, sha256: "b".repeat(64) });
    }
    expect(relay.listReceived("stateHash")).toMatchObject([
      { report: { frame: 600 } },
      { report: { frame: 1200 } },
    ]);
    runner.netplayStatuses.notify({ payload: { sessionId }, type: "stalled" });
    expect(getPhase()).toBe("stalled");
    runner.netplayStatuses.notify({ payload: { sessionId }, type: "resumed" });
    expect(getPhase()).toBe("playing");
  });

  it("a resume that is wanted before there is a pause goes out with it", async () => {
    const { coordinator, relay, runner } = scene;
    await startPlaying(scene, "host");
    // No pause is scheduled yet, so the resume has no sequence number to name. It is remembered
    // instead of sent.
    await coordinator.requestSessionPause({ reason: "menu" });
    await coordinator.requestSessionResume({ reason: "menu" });
    expect(relay.listReceived("requestSessionResume")).toEqual([]);

    const pause = { ...createPause(), pauseAtFrame: 130 };
    relay.change("playing", { pause });
    relay.send({ pause, type: "sessionPauseScheduled" });
    await settle();
    expect(runner.commands.at(-1)).toEqual(["scheduleNetplayPause", 130]);
    // The remembered resume goes out as soon as the pause is known, and takes its sequence number,
    // 4, from it.
    expect(relay.listReceived("requestSessionResume")).toMatchObject([{ sequence: 4 }]);

    const sessionId = runner.sessionId as string;
    runner.pausesReached.notify({ pausedAtFrame: 130, sequence: 4, sessionId });
    expect(relay.listReceived("sessionPauseReached")).toMatchObject([{ pausedAtFrame: 130 }]);
    relay.change("playing", { pause: null });
    // The record loses its pause before the message comes, so the room agrees with the order to go
    // on at 131, the frame after the pause.
    relay.send({ resumeAtFrame: 131, sequence: 4, type: "sessionResumeScheduled" });
    await settle();
    expect(runner.commands.at(-1)).toEqual(["resume"]);
    expect(getPhase()).toBe("playing");
  });

  it("a damaged state is repaired from the frame at which both differed", async () => {
    const { relay, runner } = scene;
    await startPlaying(scene, "host");
    // Both lists are emptied in place, so what follows shows the repair alone, without the
    // commands and messages of the start.
    relay.received.length = 0;
    runner.commands.length = 0;
    relay.change("syncingState", { sessionEpoch: 2 });
    relay.send({ mismatch: { repairFrame: 600 }, type: "stateHashMismatch" });
    await waitUntil(() => expect(relay.listReceived("ready")).toHaveLength(1));
    // The state of frame 600 is fetched before netplay mode stops, and is then loaded by the host
    // itself, so both players go on from the same one.
    expect(runner.commands).toEqual([
      ["pause"],
      ["pause"],
      ["saveNetplayStateFrame", 600],
      ["stopNetplayMode"],
      ["loadState", "netplay-sync"],
    ]);
    // The manifest names the repaired frame, and the message carries the new session epoch 2 in
    // place of 1.
    expect(relay.listReceived("snapshotComplete")).toMatchObject([
      { manifest: { repairFrame: 600 }, sessionEpoch: 2 },
    ]);
  });
});

/**
 * The default manifest serves tests in which the download doesn't finish or its content doesn't
 * matter; an upload test passes the host's own.
 */
function createGrant(
  role: "download" | "upload",
  manifest: object = { repairFrame: 1, sha256: "", snapshotId: "", totalBytes: 10 },
) {
  const plan = { chunkCount: 1, chunkSizeBytes: 10 };
  return { ...plan, manifest, relayUrl: "", role, token: "token", transferId: "transfer" };
}

function createInput(frame: number) {
  return { frame, payload: [1], playerIndex: 0 };
}

function createPause() {
  return {
    holders: [],
    pauseAtFrame: 130,
    pausedAtFrame: null,
    reason: "menu",
    requestedByPlayerIndex: 0,
    sequence: 4,
    state: "pausing",
  };
}

describe("a lost connection", () => {
  it("comes back, and the state is made equal again", async () => {
    const { relay, runner } = scene;
    await startPlaying(scene, "guest");
    runner.commands.length = 0;
    relay.controlSocket.lose("cut");
    await settle();
    // The game is taken out of netplay mode and paused at once, but not closed, because the room
    // may come back.
    expect(runner.commands).toEqual([["stopNetplayMode"], ["pause"]]);
    expect(scene.coordinator.getSnapshot()).toMatchObject({
      errorMessage: "cut",
      phase: "recovering",
    });
    // Two sockets belong to the first connection; the third is the new control socket, and its
    // path must carry the resume token.
    await waitUntil(() => expect(relay.sockets).toHaveLength(3));
    expect(relay.controlSocket.path).toContain("resumeToken=resume-token");
    relay.change("recovering");
    relay.join(1);
    await settle();
    // The error is gone, yet the phase stays "recovering", because the relay's room still says so.
    // The next steps wait for its message.
    expect(scene.coordinator.getSnapshot()).toMatchObject({
      errorMessage: null,
      phase: "recovering",
    });
    relay.change("checkingCompatibility", { sessionEpoch: 2 });
    relay.send({ type: "recoveryResyncRequired" });
    await settle();
    expect(relay.listReceived("setCompatibilityFingerprint")).toHaveLength(1);
  });

  it("takes with it what its messages had begun", async () => {
    const { fileRelay, relay, runner } = scene;
    await enterRoom(scene, "guest");
    let finish = (_filePath: string) => {};
    // The download stays open until finish is called, so the connection can be lost in the middle
    // of it.
    fileRelay.downloadFile.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
    relay.change("syncingState");
    relay.send({ grant: createGrant("download"), type: "snapshotFileRelayDownloadReady" });
    await waitUntil(() => expect(fileRelay.downloadFile).toHaveBeenCalled());
    relay.inputSocket.lose("cut");
    await waitUntil(() => expect(relay.sockets).toHaveLength(3));
    relay.join(1);
    await settle();
    // The file arrives when the connection that asked for it is gone. It must be neither loaded
    // nor answered with "ready", though the new connection is in the same phase.
    finish("/late.ss");
    await settle();
    expect(runner.loadStateFromFile).not.toHaveBeenCalled();
    expect(relay.listReceived("ready")).toEqual([]);
    expect(getPhase()).toBe("syncingState");
  });

  it("isn't taken for a fault of the room when a message fails for it", async () => {
    const { relay } = scene;
    await enterRoom(scene, "guest");
    relay.controlSocket.isOpen = false; // its end isn't known yet
    relay.change("syncingState");
    sendState(scene);
    await waitUntil(() => expect(getPhase()).toBe("recovering"));
  });

  it("ends the room after six tries", async () => {
    const { coordinator, relay, runner } = scene;
    await startPlaying(scene, "host");
    relay.refusal = "Nobody there.";
    relay.controlSocket.lose("");
    // The tries come after waits of 0, 1, 2, 5, 5 and 10 seconds, 23 seconds in all. At 22 the
    // sixth is still to come, and at 23.5 it has failed too.
    await vi.advanceTimersByTimeAsync(22_000);
    expect(getPhase()).toBe("recovering");
    await vi.advanceTimersByTimeAsync(1_500);
    await waitUntil(() => expect(getPhase()).toBe("error"));
    expect(coordinator.getSnapshot()).toMatchObject({
      errorMessage: "Netplay reconnect failed: Nobody there.",
      phase: "error",
    });
    expect(runner.sessionId).toBeNull();
  });

  it("counts on while the relay sends what can't be read, and ends the room after six", async () => {
    const { coordinator, relay, runner } = scene;
    await startPlaying(scene, "guest");
    const sendNonsense = async () => {
      relay.controlSocket.deliver('{"type":"news"}');
      await settle();
    };
    // Checks a wait from both sides: one millisecond before its end no new socket may be open, and
    // at its end exactly one more. The join afterwards makes the try succeed, so the next failure
    // is a new one.
    const expectTryAfter = async (delayMs: number) => {
      const { length } = relay.sockets;
      await sendNonsense();
      if (delayMs > 0) {
        await vi.advanceTimersByTimeAsync(delayMs - 1);
        expect(relay.sockets).toHaveLength(length);
        await vi.advanceTimersByTimeAsync(1);
      }
      expect(relay.sockets).toHaveLength(length + 1);
      relay.join(1);
      await settle();
    };
    // A successful join alone doesn't reset the count, for the second failure already waits a
    // second.
    await expectTryAfter(0);
    await expectTryAfter(1_000);
    // A minute of good connection does reset it, which the first 0 in the row below proves. The
    // acknowledgements keep the silence from ending the connection meanwhile.
    for (let second = 0; second < 60; second++) {
      await vi.advanceTimersByTimeAsync(1_000);
      relay.send({ type: "heartbeatAck" });
    }
    for (const delayMs of [0, 1_000, 2_000, 5_000, 5_000, 10_000]) await expectTryAfter(delayMs);
    // Six tries are used up by now, so this failure ends the room instead of starting another.
    await sendNonsense();
    await waitUntil(() => expect(getPhase()).toBe("error"));
    expect(coordinator.getSnapshot().errorMessage).toContain("can't be read");
    expect(runner.sessionId).toBeNull();
  });

  it("isn't suspected when somebody sets the clock", async () => {
    await startPlaying(scene, "host");
    // Moves the date by an hour without running any timer. If silence were measured by the date,
    // the next second would find an hour of it.
    vi.setSystemTime(Date.now() + 3_600_000);
    await vi.advanceTimersByTimeAsync(1_000);
    expect(getPhase()).toBe("playing");
  });

  it("is noticed by the relay's silence", async () => {
    await startPlaying(scene, "host");
    // After 15 seconds without a word the room counts as stalled, and after 30 the connection is
    // given up and brought back.
    await vi.advanceTimersByTimeAsync(15_000);
    expect(getPhase()).toBe("stalled");
    await vi.advanceTimersByTimeAsync(15_000);
    expect(scene.coordinator.getSnapshot().errorMessage).toBe("heartbeat-timeout");
    await vi.advanceTimersByTimeAsync(1); // the first try begins at once, but in a turn of its own
    await waitUntil(() => expect(scene.relay.sockets).toHaveLength(3));
    expect(scene.relay.controlSocket.path).toContain("resumeToken");
  });

  it("isn't brought back before the room has been entered", async () => {
    const { coordinator, relay, runner } = scene;
    const entering = coordinator.joinRoom({ inviteCode: "AB12-CD", libraryGameId: testGame.id });
    // The expectation is attached before the socket fails; otherwise the rejection would come with
    // nobody to handle it.
    const failure = expect(entering).rejects.toThrow("full");
    await waitUntil(() => expect(relay.sockets).toHaveLength(1));
    await settle();
    relay.controlSocket.lose("full");
    await failure;
    // Longer than all the waits between tries together, so a try that was planned after all would
    // show up as a second socket.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(relay.sockets).toHaveLength(1);
    expect(coordinator.getSnapshot()).toMatchObject({ errorMessage: "full", phase: "error" });
    expect(runner.sessionId).toBeNull();
  });
});

describe("the end", () => {
  // Each row holds the cause, the role, the act itself, the message to show, the reason both
  // sockets are closed with, and the session that the runner has at the end. The acts read the
  // scene when they run, because the table is built before there is one.
  it.each<[string, "guest" | "host", () => void, string, string, string | null]>([
    [
      "the other player's exit",
      "guest",
      () => {
        // The record already waits for a new guest when the exit is told. The page must not see
        // that phase on the way to the error, which the test checks below. Index 0 is shown as
        // "Player 1".
        scene.relay.change("waitingForGuest");
        scene.relay.send({ playerIndex: 0, type: "playerExited" });
      },
      "Player 1 left netplay.",
      "peer-exited",
      null,
    ],
    [
      "an error of the relay",
      "host",
      () => scene.relay.send({ message: "The games differ.", type: "error" }),
      "The games differ.",
      "server-error",
      null,
    ],
    [
      "a message that fails",
      "host",
      () => {
        // Fails a single call, so the error arises while a relay message is being handled and must
        // end the room.
        scene.runner.resume.mockRejectedValueOnce(new Error("The core is gone."));
        scene.relay.send({ resumeAtFrame: 1, sequence: 1, type: "sessionResumeScheduled" });
      },
      "The core is gone.",
      "server-error",
      null,
    ],
    [
      "the end of the game",
      "host",
      () => scene.runner.stopPlaying(),
      "Multiplayer ended because the game closed.",
      "local-session-exited",
      null,
    ],
  ])("comes with %s", async (_cause, role, happen, errorMessage, closeReason, session) => {
    const { coordinator, relay, runner } = scene;
    await startPlaying(scene, role);
    const phases: string[] = [];
    // Subscribed after the start, so the list holds the phases of the end alone.
    coordinator.subscribe(({ phase }) => phases.push(phase));
    happen();
    await waitUntil(() => expect(getPhase()).toBe("error"));
    expect(phases).not.toContain("waitingForGuest");
    expect(coordinator.getSnapshot()).toMatchObject({ errorMessage, room: null });
    expect(relay.sockets.map((socket) => socket.closeReason)).toEqual([closeReason, closeReason]);
    expect(runner.sessionId).toBe(session);
    // An end that was meant must not set off the tries of a lost connection, so no third socket
    // may appear in a minute.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(relay.sockets).toHaveLength(2);
  });

  it("keeps the game of a host whom no guest has joined yet", async () => {
    await enterRoom(scene, "host");
    scene.relay.send({ message: "Closed for today.", type: "error" });
    await waitUntil(() => expect(getPhase()).toBe("error"));
    // The game is still there and paused, in contrast to the rooms above that were played.
    expect(scene.runner.getStatusSnapshot().activeSession?.runState).toBe("paused");
  });

  it("keeps the last state of a game that was played, and of no other", async () => {
    const { coordinator, runner } = scene;
    const listLastCommands = () => runner.commands.slice(-3).map((command) => command.join(" "));
    await startPlaying(scene, "guest");
    await coordinator.leaveRoom();
    // The state is saved after netplay mode has ended and before the game is closed, since there
    // is nothing left to save afterwards.
    expect(listLastCommands()).toEqual(["stopNetplayMode", "saveState autosave", "closeRom"]);
    // The second room is entered but not started, so hasPlayed must belong to the room and not
    // outlive it.
    await enterRoom(scene, "guest");
    await coordinator.leaveRoom();
    expect(listLastCommands()).not.toContain("saveState autosave");
  });

  it("leaves a game open whose last state can't be saved", async () => {
    const { coordinator, runner } = scene;
    await startPlaying(scene, "guest");
    // The message shown below keeps the plain middle of this text; the code in front and the
    // system call behind are cut off.
    runner.saveState.mockRejectedValueOnce(new Error("ENOSPC: no space left on device, write"));
    const { errorMessage } = await coordinator.leaveRoom();
    expect(errorMessage).toBe(
      "The game stays open, because its last state couldn't be saved: no space left on device.",
    );
    // Closing it would lose the progress, so the game is paused and left to the player.
    expect(runner.getStatusSnapshot().activeSession?.runState).toBe("paused");
  });

  it("says nothing of an open game when the game died while it was saved", async () => {
    const { coordinator, runner } = scene;
    await startPlaying(scene, "guest");
    // The game stops during the save, and the save fails for that reason. There is no open game to
    // speak of, so the message has to stay null.
    runner.saveState.mockImplementationOnce(async () => {
      runner.stopPlaying();
      throw new Error("The emulator stopped.");
    });
    expect((await coordinator.leaveRoom()).errorMessage).toBeNull();
  });

  it("ends with its game while it still waits for a guest", async () => {
    await enterRoom(scene, "host");
    scene.runner.stopPlaying();
    await waitUntil(() => expect(getPhase()).toBe("error"));
    // The relay is told of the exit once, even though no other player is there.
    expect(scene.relay.listReceived("playerExited")).toHaveLength(1);
  });

  it("never waits longer than eight seconds for that state", async () => {
    const { coordinator, runner } = scene;
    await startPlaying(scene, "guest");
    // A save that doesn't settle must not hold up leaving. After 8000 ms the game is closed
    // without it.
    runner.saveState.mockReturnValue(new Promise(() => {}));
    const leaving = coordinator.leaveRoom();
    await vi.advanceTimersByTimeAsync(8000);
    await leaving;
    expect(runner.sessionId).toBeNull();
  });

  it("closes a game that was loaded for nothing", async () => {
    const { coordinator, runner, services } = scene;
    // The failure comes when the ROM is already loaded, so joining has to close the game before it
    // passes the error on.
    services.warmupService.pauseAfterStartupFrames = async () => {
      throw new Error("No frames.");
    };
    await expect(
      coordinator.joinRoom({ inviteCode: "AB12-CD", libraryGameId: testGame.id }),
    ).rejects.toThrow("No frames.");
    expect(runner.sessionId).toBeNull();
    expect(coordinator.getSnapshot()).toMatchObject({ errorMessage: "No frames.", phase: "error" });
  });

  // Each row brings the first room to another point of its life and returns there, leaving open
  // whatever was under way.
  it.each<[string, () => Promise<unknown>]>([
    [
      "while the game loads",
      async () => {
        const { coordinator, runner } = scene;
        // The runner's own loading is kept aside and run after three seconds, so leaving falls
        // into the middle of it; the next load is quick again.
        const load = runner.loadRom.getMockImplementation() as typeof runner.loadRom;
        runner.loadRom.mockImplementationOnce(async (payload) => {
          await new Promise((resolve) => setTimeout(resolve, 3000));
          await load(payload);
        });
        void coordinator.joinRoom({ inviteCode: "AB12-CD", libraryGameId: testGame.id });
        await waitUntil(() => expect(runner.loadRom).toHaveBeenCalled());
      },
    ],
    ["while a guest is awaited", () => enterRoom(scene, "host")],
    [
      "while a state comes in",
      async () => {
        const { fileRelay, relay } = scene;
        await enterRoom(scene, "guest");
        fileRelay.downloadFile.mockReturnValueOnce(new Promise(() => {}));
        relay.change("syncingState");
        relay.send({ type: "roomStateChanged" });
      },
    ],
    ["in mid-play", () => startPlaying(scene, "guest")],
    [
      "while the connection is being brought back",
      async () => {
        await startPlaying(scene, "guest");
        scene.relay.controlSocket.lose("cut");
        // Half a second after the loss the first try has been due, and the room is still being
        // brought back.
        await vi.advanceTimersByTimeAsync(500);
      },
    ],
  ])("by leaving %s makes place for the next room at once", async (_state, reach) => {
    const { coordinator, relay, runner } = scene;
    await reach();
    const leaving = coordinator.leaveRoom({ reason: "user-left" });
    // Entering begins before leaving is finished. The new room must wait for the old one to clear
    // up, or both would work on the same runner.
    const entering = enterRoom(scene, "guest");
    // Four seconds cover the three that the slow load takes in the first row.
    await vi.advanceTimersByTimeAsync(4000);
    await leaving;
    await entering;
    expect(coordinator.getSnapshot()).toMatchObject({ phase: relay.record.status, role: "guest" });
    // One closing only: the old game is closed once, and the clearing up of the first room doesn't
    // hit the second one's game.
    expect(runner.commands.filter(([name]) => name === "closeRom")).toHaveLength(1);
    // Loading is the last command but one, followed by the pause, so nothing of the old room comes
    // after the new game is loaded.
    expect(runner.commands.at(-2)).toEqual(["loadRom", "AB12-CD"]);
  });
});

it("survives whatever the relay or the other player sends", async () => {
  const { relay, runner } = scene;
  await startPlaying(scene, "guest");
  const valid = [
    { type: "roomStateChanged" },
    { frame: { canonicalFrame: 1, frame: 1, roomEpoch: 1, sessionEpoch: 1 }, type: "serverFrame" },
    { pause: createPause(), type: "sessionPauseScheduled" },
    { resumeAtFrame: 140, sequence: 4, type: "sessionResumeScheduled" },
    { startFrame: 100, type: "startSession" },
    { mismatch: { repairFrame: 600 }, type: "stateHashMismatch" },
    { chunk: { bytes: [1], index: 0, repairFrame: 1, snapshotId: "a" }, type: "snapshotChunk" },
    { grant: createGrant("download"), type: "snapshotFileRelayDownloadReady" },
  ];
  // A fixed seed gives the same 2000 messages in each run, so a failure can be repeated.
  const random = createRandom(7);
  for (let count = 0; count < 2000; count++) {
    // The message is spread last, so its own fields win over the common ones. The record is read
    // anew each time and carries the room as it is then.
    const text = JSON.stringify({
      ...{ eventSeq: 1, room: relay.record, roomEpoch: 1, sessionEpoch: 1 },
      ...valid[Math.floor(random() * valid.length)],
    });
    relay.controlSocket.deliver(mutate(text, random));
    await settle();
    // A message may end the connection. After an error a new room is entered; otherwise the clock
    // moves on by a millisecond for the next try, which is then let in.
    if (relay.controlSocket.isOpen) continue;
    if (getPhase() === "error") await enterRoom(scene, "guest");
    else await vi.advanceTimersByTimeAsync(1).then(() => relay.join(1));
  }
  await scene.coordinator.leaveRoom();
  // However the messages went, leaving must still lead back to the idle state with no game open.
  expect(getPhase()).toBe("idle");
  expect(runner.sessionId).toBeNull();
});

it("starts no game where numbers end: it would count on for ever", async () => {
  const { relay, runner } = scene;
  await startPlaying(scene, "guest");
  // From here counting fails: 2 to the power of 53 plus 1 gives the same number again, so a loop
  // over frames would stand still. The one call expected is that of the first start.
  relay.send({ startFrame: Number.MAX_SAFE_INTEGER, type: "startSession" });
  await settle();
  expect(runner.startNetplayMode).toHaveBeenCalledTimes(1);
});

function createRandom(seed: number): () => number {
  let state = seed;
  return () => {
    // The product stays below 1.04e14, far within exact integers. From 7 the first state is
    // 337,897, which gives about 0.00016. The seed must not be 0, or every state would be 0 as
    // well.
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}

/** Still JSON most of the time: one value becomes another. */
function mutate(text: string, random: () => number): string {
  // Finds simple values behind a colon; the lookbehind leaves the colon itself out, so index
  // points at the value. Filled arrays and objects aren't matched as a whole, but the values
  // inside them are.
  const values = [...text.matchAll(/(?<=:)(?:"[^"]*"|\d+|true|false|null|\[\]|\{\})/g)];
  const { 0: value = "", index = 0 } = values[Math.floor(random() * values.length)] ?? {};
  const others = [
    "null",
    "-1",
    "1e300",

    '"../../x"',
    "[]",
    "{}",
    "0.5",
    "",
  ];
  const other = others[Math.floor(random() * others.length)] ?? "";
  // From {"frame":600}, with index 9 and a value of three characters, "null" makes {"frame":null}.
  return text.slice(0, index) + other + text.slice(index + value.length);
}
