/*
 * Plays a host against a scripted relay and checks which requests are sent again after a reconnect
 * or a new epoch. A test usually joins, makes a choice or publishes a room, changes what the lobby
 * shows, breaks the line, and counts what arrives on the next connection. Several tests also check
 * the starting point in the snapshot, which has to belong to the choice the lobby answered. The
 * waits between the steps matter: without them the line could break before the coordinator had
 * seen the change.
 */
import { isDeepStrictEqual } from "node:util";
import type {
  DesktopNetplayPhase,
  LobbyGameCandidate,
  NetplayLobby,
  NetplayLobbyPendingLaunch,
} from "@retrovane/shared/netplay";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import type { TestConnection } from "../backend/testing/test-socket-server.ts";
import { listReceived, startScriptedLobby, waitUntil } from "./testing/scripted-lobby.ts";

beforeEach(() => {
  // Just these two are faked; intervals and the clock stay real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => {
    vi.useRealTimers();
  });
});

type ScriptedLobby = Awaited<ReturnType<typeof startScriptedLobby>>;

/** What the player had to say by itself after the reconnect. */
async function listRepeated(
  { coordinator }: ScriptedLobby,
  connection: TestConnection,
  type: "publishGameRoom" | "selectGame",
) {
  // Serves as an end mark. The refresh is sent after anything the reconnect caused, and one socket
  // keeps the order, so once it has arrived an empty list really means that nothing was repeated.
  coordinator.refreshVoiceToken();
  const isAllHere = () => listReceived(connection).some((it) => it.type === "refreshVoiceToken");
  await waitUntil(isAllHere);
  return listReceived(connection).filter((message) => message.type === type);
}

const launch: NetplayLobbyPendingLaunch = {
  proposalId: "old",
  requestedAtMs: 1,
  roomInviteCode: null,
  status: "preparing",
};

/**
 * The hash is the same in each game, so two choices differ by their label alone.
 */
const start = (startStateLabel: string): LobbyGameCandidate => ({
  contentSha256: "a".repeat(64),
  coreId: "snes9x",
  startStateLabel,
  systemId: "snes",
  title: "Game",
});

/**
 * The label doubles as the proposal's id, so another label is also another proposal.
 */
const shows = (label: string): Partial<NetplayLobby> => ({
  selectedGame: { game: start(label), proposalId: label },
});

// The columns are the name, the lobby's answers before the break, what has changed by the
// reconnect, and the labels told again. At most the latest choice is repeated. In the fourth row
// "Slot 1" takes the first choice off the list; "SLOT 2" matches none, so it takes the oldest one
// left, which is "Slot 2", and nothing remains to be said.
it.each<[string, Partial<NetplayLobby>[], Partial<NetplayLobby>, string[]]>([
  ["nothing had arrived", [], {}, ["Slot 2"]],
  ["only the first had arrived", [shows("Slot 1")], {}, ["Slot 2"]],
  ["both had, unanswered", [], shows("Slot 2"), []],
  ["both had, and the relay writes it otherwise", [shows("Slot 1"), shows("SLOT 2")], {}, []],
  ["a launch is under way", [], { pendingLaunch: launch }, []],
  ["a launch was under way", [{ pendingLaunch: launch }], { pendingLaunch: null }, []],
])("two quick choices after a reconnect, when %s", async (_, answers, changes, expected) => {
  const lobby = await startScriptedLobby();
  const { change, coordinator, join, reconnect } = lobby;
  const answer = async (changes: Partial<NetplayLobby>) => {
    change(changes);
    // The change has arrived once laying it over the lobby that is seen makes no difference.
    await waitUntil(() => {
      const { lobby: seen } = coordinator.getSnapshot();
      return isDeepStrictEqual({ ...seen, ...changes }, seen);
    });
  };
  await join();
  await answer(shows("old"));
  for (const label of ["Slot 1", "Slot 2"]) coordinator.selectGame({ game: start(label) });
  for (const changes of answers) await answer(changes);
  // What is said again may be lost again.
  for (const change of [changes, {}]) {
    // The second round changes nothing in the lobby and expects the same labels, so a repeated
    // choice has to be remembered like a first one.
    const repeated = await listRepeated(lobby, await reconnect(change), "selectGame");
    expect(repeated.map(({ game }) => (game as LobbyGameCandidate).startStateLabel)).toEqual(
      expected,
    );
  }
});

const slot = (slotId: "slot-1" | "slot-2") => ({ kind: "netplaySlot", slotId }) as const;

it.each([
  ["as they were written", ["Slot 1", "Slot 2"]],
  ["as another relay writes them", ["SLOT 1", "SLOT 2"]],
  ["not at all", [undefined, undefined]],
])(
  "the game begins where the host chose, though the lobby shows the labels %s",
  async (_, labels) => {
    const { change, coordinator, join } = await startScriptedLobby();
    const connection = await join();
    const see = async (proposalId: string, startStateLabel?: string) => {
      change({ selectedGame: { game: { ...start(""), startStateLabel }, proposalId } });
      const isShown = () =>
        coordinator.getSnapshot().lobby?.selectedGame?.proposalId === proposalId;
      await waitUntil(isShown);
      return coordinator.getSnapshot().selectedStartingPoint;
    };
    coordinator.selectGame({ game: start("Slot 1"), startingPoint: slot("slot-1") });
    coordinator.selectGame({ game: start("Slot 2"), startingPoint: slot("slot-2") });
    // This refusal arrives while both choices are open. It must not take either off the list, or
    // the proposals below would get the wrong starting point.
    connection.send({ code: "refused", message: "Something else.", type: "error" });
    // Labels that match nothing are assigned by order: the first new proposal answers the oldest
    // choice, the second the next.
    expect(await see("1", labels[0])).toEqual(slot("slot-1"));
    expect(await see("2", labels[1])).toEqual(slot("slot-2"));
    // Chosen without a starting point, so the one of the previous proposal must not linger.
    coordinator.selectGame({ game: start("Start fresh") });
    expect(await see("3", "Start fresh")).toEqual({ kind: "fresh" });
  },
);

it("the game begins where the host chose as the line broke, though both states have one label", async () => {
  const lobby = await startScriptedLobby();
  const { change, coordinator, join, reconnect } = lobby;
  await join();
  const chosen = slot("slot-1");
  coordinator.selectGame({
    game: start("Slot 1"),
    startingPoint: { kind: "saveStateSlot", saveDataMode: "singlePlayer", slotId: "slot-1" },
  });
  change(shows("Slot 1"));
  // Waits until the first choice is answered, so that only the second is open when the line
  // breaks.
  await waitUntil(() => coordinator.getSnapshot().selectedStartingPoint.kind !== "fresh");
  coordinator.selectGame({ game: start("Slot 1"), startingPoint: chosen });
  // The lobby already shows this hash and label, so nothing is proposed again, yet the second
  // starting point must still take effect.
  expect(await listRepeated(lobby, await reconnect(), "selectGame")).toEqual([]);
  expect(coordinator.getSnapshot().selectedStartingPoint).toEqual(chosen);
});

it("a choice for one lobby isn't told to the next", async () => {
  const lobby = await startScriptedLobby();
  await lobby.join();
  lobby.coordinator.selectGame({ game: start("Slot 1") });
  lobby.coordinator.leaveLobby({});
  // Leaving must forget the open choice, or the next lobby would be sent it on joining.
  expect(await listRepeated(lobby, await lobby.join(), "selectGame")).toEqual([]);
});

it("a choice of the lobby's last epoch is told again in the next", async () => {
  const { change, coordinator, join } = await startScriptedLobby();
  const connection = await join();
  coordinator.selectGame({ game: start("Slot 1") });
  // The epoch changes on a line that stays up, so here it is the new epoch and not a join that
  // causes the repeat.
  change({ lobbyEpoch: 2 });
  await waitUntil(() => connection.received.length === 2);
  expect(listReceived(connection)).toMatchObject([
    { lobbyEpoch: 1, type: "selectGame" },
    { lobbyEpoch: 2, type: "selectGame" },
  ]);
});

it("what the host says while the line is broken is told after the reconnect", async () => {
  const lobby = await startScriptedLobby();
  const { change, coordinator, join, reconnect } = lobby;
  const breakLine = async (connection: TestConnection) => {
    // Cuts the line without a closing handshake. The wait after it makes sure that what follows is
    // said while disconnected.
    connection.socket.terminate();
    await waitUntil(() => !coordinator.getSnapshot().connected);
  };
  await breakLine(await join());
  coordinator.selectGame({ game: start("Slot 1") });
  const connection = await reconnect();
  expect(await listRepeated(lobby, connection, "selectGame")).toHaveLength(1);
  change({ ...shows("Slot 1"), pendingLaunch: launch });
  await waitUntil(() => coordinator.getSnapshot().lobby?.pendingLaunch != null);
  await breakLine(connection);
  coordinator.publishGameRoom({ proposalId: launch.proposalId, roomInviteCode: "ROOM-01" });
  // A room's code is repeated only while the room is active, so the phase has to be set before the
  // reconnect.
  lobby.setRoomPhase("waitingForGuest");
  expect(await listRepeated(lobby, await reconnect(), "publishGameRoom")).toHaveLength(1);
});

// An error doesn't say which request it refuses. The first code is taken to mean the latest
// choice, which is then not repeated; the other two never mean a choice, so it is.
it.each([
  ["lobbyGameRefused", 0],
  ["lobbyRomRelayTooLarge", 1],
  ["staleLobbyEpoch", 1],
])(
  "a choice under way when the relay refuses something with %s is repeated %i times",
  async (code, count) => {
    const lobby = await startScriptedLobby();
    const { coordinator, join, reconnect } = lobby;
    const connection = await join();
    coordinator.selectGame({ game: start("Slot 1") });
    connection.send({ code, message: "No.", type: "error" });
    await waitUntil(() => coordinator.getSnapshot().errorMessage !== null);
    expect(await listRepeated(lobby, await reconnect(), "selectGame")).toHaveLength(count);
  },
);

// The columns are the name, the launch the lobby shows after the reconnect, the phase of the room,
// and how often its code is sent again. The fourth row keeps the proposal and changes only the
// time of the request, which is enough to make it another launch.
it.each<[string, NetplayLobbyPendingLaunch | null, DesktopNetplayPhase, number]>([
  ["the relay lacks it", launch, "waitingForGuest", 1],
  ["the relay has it", { ...launch, status: "ready" }, "waitingForGuest", 0],
  ["the launch was taken back", null, "waitingForGuest", 0],
  ["another launch is under way", { ...launch, requestedAtMs: 2 }, "waitingForGuest", 0],
  ["the room is closed", launch, "closed", 0],
])("a room's code after a reconnect, when %s", async (_, pendingLaunch, phase, count) => {
  const lobby = await startScriptedLobby();
  const { change, coordinator, join, reconnect, setRoomPhase } = lobby;
  await join();
  change({ pendingLaunch: launch });
  await waitUntil(() => coordinator.getSnapshot().lobby?.pendingLaunch != null);
  const room = { proposalId: launch.proposalId, roomInviteCode: "ROOM-01" };
  coordinator.publishGameRoom(room);
  setRoomPhase(phase);
  const connection = await reconnect({ pendingLaunch });
  const repeated = await listRepeated(lobby, connection, "publishGameRoom");
  // A count of 0 gives an empty array, so the same line also checks that nothing was sent.
  expect(repeated).toEqual(Array(count).fill({ ...room, lobbyEpoch: 1, type: "publishGameRoom" }));
});
