/*
 * Runs the launch bridge with the real Lobby and Netplay stores over a scripted back end, and
 * checks the order of calls and the toasts that result. Each test creates one player, host or
 * guest, then pushes lobby and room snapshots by hand to play the part of the relay and the other
 * player. The back end and the fake session write into one shared list, so calls of different
 * services can be compared in sequence. Time is faked and moves only when a test or a helper
 * advances it.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import {
  type DesktopNetplayLobbyStateSnapshot,
  type DesktopNetplayPhase,
  type DesktopNetplayStateSnapshot,
  defaultDesktopNetplayLobbyStateSnapshot,
  defaultDesktopNetplayStateSnapshot,
  type NetplayLobby,
  type NetplayLobbyPendingLaunch,
} from "@retrovane/shared/netplay";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createStore } from "zustand/vanilla";
import { Netplay } from "../netplay/netplay.ts";
import type { EmulatorSession } from "../session/emulator-session.ts";
import { createToastQueue } from "../toasts/toast-queue.ts";
import { Lobby } from "./lobby.ts";
import { LobbyLaunchBridge } from "./lobby-launch-bridge.ts";

type LobbySnapshot = DesktopNetplayLobbyStateSnapshot;
type RoomSnapshot = DesktopNetplayStateSnapshot;
type Dependencies = ConstructorParameters<typeof Lobby>[0] &
  ConstructorParameters<typeof Netplay>[0];

const preparing: NetplayLobbyPendingLaunch = {
  proposalId: "proposal",
  requestedAtMs: 1,
  roomInviteCode: null,
  status: "preparing",
};
/**
 * The same launch a step later: proposal and request time are unchanged, the room code has been
 * added.
 */
const ready = { ...preparing, roomInviteCode: "ROOM-01", status: "ready" } as const;

// The bridge repeats its return requests on a timer, so with real time the longer tests would take
// over a minute.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/** One player with a scripted back end. */
async function createPlayer(
  role: "guest" | "host",
  {
    launch = null,
    startStateLabel,
  }: { launch?: NetplayLobbyPendingLaunch | null; startStateLabel?: string } = {},
) {
  // Tests often empty this with splice(0) or cut it with slice, so an expected list may hold just
  // the calls since the last check.
  const calls: string[] = [];
  const toasts = createToastQueue();
  let activeSession: RunnerActiveSession | undefined;
  // Both do nothing until Lobby and Netplay register their listeners, which then take their place.
  let tellLobby = (_snapshot: LobbySnapshot) => {};
  let tellRoom = (_snapshot: RoomSnapshot) => {};
  // Builds a new object from the current launch each time. The bridge compares snapshots by
  // identity, so even an unchanged launch makes it decide again.
  const createLobbySnapshot = (): LobbySnapshot => ({
    ...defaultDesktopNetplayLobbyStateSnapshot,
    assignedPlayerIndex: role === "host" ? 0 : 1,
    connected: true,
    lobby: {
      lobbyId: "lobby",
      pendingLaunch: launch,
      players: [],
      selectedGame: { game: { startStateLabel, title: "Star Orchard" }, proposalId: "proposal" },
    } as unknown as NetplayLobby,
    phase: "connected",
    selectedLocalLibraryGameId: "game",
  });
  const createRoomSnapshot = (
    phase: DesktopNetplayPhase,
    inviteCode: string | null,
  ): RoomSnapshot => ({ ...defaultDesktopNetplayStateSnapshot, inviteCode, phase });
  // Pushes the room state to the listener and also returns it, as a back-end call answers with the
  // state it has just announced.
  const show = (phase: DesktopNetplayPhase, inviteCode: string | null = "ROOM-01") => {
    const snapshot = createRoomSnapshot(phase, inviteCode);
    tellRoom(snapshot);
    return snapshot;
  };
  // Stands in for the preload calls that the two stores make; the mocked ones note their call, and
  // a test can replace their answer.
  const backEnd = {
    createDesktopNetplayRoom: vi.fn(async () => {
      calls.push("create room");
      show("creatingRoom", null);
      return show("waitingForGuest");
    }),
    joinDesktopNetplayRoom: vi.fn(async () => {
      calls.push("join room");
      return show("connecting");
    }),
    leaveDesktopNetplayRoom: vi.fn(async ({ reason }) => {
      calls.push(`leave room: ${reason}`);
      return show("idle", null);
    }),
    publishDesktopNetplayLobbyGameRoom: vi.fn(async () => {
      calls.push("publish");
      return createLobbySnapshot();
    }),
    returnDesktopNetplayLobbyToLobby: vi.fn(async () => {
      calls.push("return");
      return createLobbySnapshot();
    }),
    selectDesktopNetplayLobbyGame: vi.fn(async ({ game }) => {
      // The label is noted because it shows whether a fresh start or an older starting point was
      // proposed.
      calls.push(`propose: ${game.startStateLabel}`);
      return createLobbySnapshot();
    }),
    getDesktopNetplayLobbyStateSnapshot: async () => createLobbySnapshot(),
    getDesktopNetplayStateSnapshot: async () => defaultDesktopNetplayStateSnapshot,
    getVoiceMode: () => "voiceActivation",
    onDesktopNetplayLobbyStateChanged: (listener: typeof tellLobby) => {
      tellLobby = listener;
    },
    onDesktopNetplayStateChanged: (listener: typeof tellRoom) => {
      tellRoom = listener;
    },
    showToast: toasts.showToast,
  };
  const services = backEnd as unknown as Dependencies;
  const lobby = new Lobby(services);
  const netplay = new Netplay(services);
  const play = (gameId: string) => {
    activeSession = { gameId, sessionId: "session" } as RunnerActiveSession;
  };
  // Keeps activeSession in step with its own calls, so the bridge sees a game as running after a
  // start and as gone after a close.
  const session = {
    closeSession: async () => {
      calls.push(`close ${activeSession?.gameId}`);
      activeSession = undefined;
    },
    startRoomLaunch: async (gameId: string) => {
      calls.push(`start ${gameId}`);
      play(gameId);
    },
    stopPendingLaunch: async () => {},
    store: createStore(() => ({ launchErrorMessage: undefined as string | undefined })),
  };
  // The bridge subscribes before the stores start, so it also hears their first snapshots. The
  // test of a returning host relies on this.
  new LobbyLaunchBridge({
    getActiveSession: () => activeSession,
    isPageHidden: () => true,
    lobby,
    netplay,
    runnerStatus: {
      refreshRunnerStatusSnapshot: async () => ({ activeSession }) as never,
      store: createStore(() => ({ latestFrame: undefined, runnerStatusSnapshot: undefined })),
    },
    session: session as unknown as EmulatorSession,
    showToast: services.showToast,
  }).start();
  netplay.start();
  lobby.start();
  // Advancing by zero lets the promises of the first snapshots settle before the test goes on.
  await vi.advanceTimersByTimeAsync(0);
  return {
    backEnd,
    calls,
    isModalOpen: () => lobby.store.getState().modalOpen,
    listTitles: () => toasts.store.getState().toasts.map(({ title }) => title),
    listToasts: () => toasts.store.getState().toasts.map(({ message }) => message),
    netplay,
    play,
    session,
    // Changes what later snapshots report and pushes one at once. The 10 ms are enough for the
    // promise chains but far below the one-second repeat of a return, so one step brings no second
    // request.
    async launch(next: NetplayLobbyPendingLaunch | null) {
      launch = next;
      tellLobby(createLobbySnapshot());
      await vi.advanceTimersByTimeAsync(10);
    },
    async show(...room: Parameters<typeof show>) {
      show(...room);
      await vi.advanceTimersByTimeAsync(10);
    },
  };
}

// The second "preparing" is a copy and must not start the game again. Later the room's change to
// "error" returns the launch and leaves the room. The game itself is still running then, which is
// why the next launch begins with "close game".
test("a host starts the game once, shares its room, and returns when it ends, again and again", async () => {
  const host = await createPlayer("host");
  await host.launch(preparing);
  await host.launch({ ...preparing });
  expect(host.calls.splice(0)).toEqual(["start game", "create room", "publish"]);
  expect(host.isModalOpen()).toBe(false);
  await host.launch(ready);
  await host.show("playing");
  await host.show("error");
  expect(host.calls.splice(0)).toEqual(["return", "leave room: returned-to-lobby"]);
  expect(host.isModalOpen()).toBe(true);
  await host.launch(null);
  // The new request time makes this a different launch, although the proposal is the same.
  await host.launch({ ...preparing, requestedAtMs: 2 });
  expect(host.calls).toEqual(["close game", "start game", "create room", "publish"]);
});

// The launch is already there when the bridge starts, so the host can't know what was begun for
// it. It is returned first, and the fresh start is proposed once the relay shows no launch.
test.each([preparing, ready])(
  "a host who comes back to a launch that is $status ends it, and starts anew",
  async (launch) => {
    const host = await createPlayer("host", { launch, startStateLabel: "Slot 3" });
    expect(host.calls.splice(0)).toEqual(["return"]);
    await host.launch(null);
    expect(host.calls.splice(0)).toEqual(["propose: Start fresh"]);
    await host.launch({ ...preparing, requestedAtMs: 2 });
    expect(host.calls).toEqual(["start game", "create room", "publish"]);
  },
);

test("a room that can't be created is told of once, and leaves neither game nor launch", async () => {
  const host = await createPlayer("host");
  host.backEnd.createDesktopNetplayRoom.mockRejectedValue(new Error("The relay is full."));
  await host.launch(preparing);
  // The return is asked for before the game is closed, as the bridge doesn't wait for the relay's
  // answer.
  expect(host.calls).toEqual(["start game", "return", "close game"]);
  expect(host.isModalOpen()).toBe(true);
  // Requests go out at about 0, 1000 and 2000 ms. The first is among the three calls above, so two
  // more follow here, and after the launch is gone the long wait adds none.
  await vi.advanceTimersByTimeAsync(2500); // the relay hasn't heard it yet
  await host.launch(null);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(host.calls.slice(3)).toEqual(["return", "return"]);
  expect(host.listToasts()).toEqual(["The relay is full."]);
  await host.launch({ ...preparing, requestedAtMs: 2 });
  expect(host.listToasts()).toEqual(["The relay is full."]);
  // The fake start never sets this itself. With the message present, the bridge gives up before it
  // asks for a room, so the toast shows this text and not the relay's.
  host.session.store.setState({ launchErrorMessage: "It needs a BIOS." });
  await host.launch(null);
  await host.launch({ ...preparing, requestedAtMs: 3 });
  // The launch stays pending all this time and its return is asked for again and again, yet the
  // failure is told once.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(host.listToasts()).toEqual(["It needs a BIOS."]);
});

test("a guest who plays alone ends that first, then joins once", async () => {
  const guest = await createPlayer("guest");
  guest.play("own game");
  await guest.launch(preparing);
  // A guest has nothing to enter while the host is still preparing, so the guest's own game may go
  // on.
  expect(guest.calls).toEqual([]);
  await guest.launch(ready);
  await guest.launch({ ...ready });
  expect(guest.calls).toEqual(["close own game", "join room"]);
});

// The launch is returned after the failure. The copy that follows counts as already entered, so
// neither a second join nor a second toast comes of it.
test("a failed join is told of once, and isn't tried again", async () => {
  const guest = await createPlayer("guest");
  guest.backEnd.joinDesktopNetplayRoom.mockRejectedValue(new Error("The room is full."));
  await guest.launch(ready);
  await guest.launch({ ...ready });
  await guest.launch(null);
  expect(guest.calls).toEqual(["return"]);
  expect(guest.listToasts()).toEqual(["The room is full."]);
});

// The room was still waiting for a guest when the launch vanished, so the message speaks of a
// failed start and not of a player who left.
test("a host whose guest can't join is told so", async () => {
  const host = await createPlayer("host");
  await host.launch(preparing);
  await host.launch(ready);
  await host.launch(null);
  expect(host.calls).toContain("leave room: lobby-control-plane");
  expect(host.listToasts()).toEqual([
    "The game didn't start on their computer. Launch it again once Player 2 is ready.",
  ]);
});

// The launch disappears while the room still reports "playing". Who left is then worked out from
// whose room it is: the host published it, the guest entered it through the launch.
test.each([
  ["guest", "Player 1 left the game."],
  ["host", "Player 2 left the game."],
] as const)(
  "a %s reads who left the game also when the lobby tells it first",
  async (role, title) => {
    const player = await createPlayer(role);
    if (role === "host") await player.launch(preparing);
    await player.launch(ready);
    await player.show("playing");
    await player.launch(null);
    expect(player.listTitles()).toEqual([title]);
  },
);

test("an old room that ends late takes no new launch with it", async () => {
  const guest = await createPlayer("guest");
  await guest.launch(ready);
  await guest.show("recovering");
  // A leave that never settles keeps the old room in place while the new launch is already there.
  guest.backEnd.leaveDesktopNetplayRoom.mockReturnValueOnce(new Promise(() => {}));
  guest.calls.length = 0;
  // Clears the recorded calls; the one-time answer set above stays in force.
  guest.backEnd.leaveDesktopNetplayRoom.mockClear();
  await guest.launch({ ...ready, requestedAtMs: 2, roomInviteCode: "ROOM-02" });
  expect(guest.backEnd.leaveDesktopNetplayRoom).toHaveBeenCalledWith({
    reason: "lobby-control-plane",
  });
  // The ended room has the code ROOM-01 and the launch has ROOM-02, so the launch must not be
  // returned.
  await guest.show("error");
  expect(guest.calls).toEqual([]);
});

// The creation is held open until the test calls create(), which gives a moment in which the game
// is closed but no room exists to leave. The leave has to wait for the room, and its code must not
// be published afterwards.
test("who closes the game while its room is being created leaves once it is there", async () => {
  const host = await createPlayer("host");
  let create = () => {};
  host.backEnd.createDesktopNetplayRoom.mockImplementation(async () => {
    await new Promise<void>((resolve) => {
      create = resolve;
    });
    return {
      ...defaultDesktopNetplayStateSnapshot,
      inviteCode: "ROOM-01",
      phase: "waitingForGuest",
    };
  });
  await host.launch(preparing);
  host.netplay.leaveRoom("gameClosed");
  expect(host.backEnd.leaveDesktopNetplayRoom).not.toHaveBeenCalled();
  create();
  await vi.advanceTimersByTimeAsync(10);
  expect(host.calls).toContain("leave room: gameClosed");
  expect(host.calls).toContain("return");
  expect(host.calls).not.toContain("publish");
});
