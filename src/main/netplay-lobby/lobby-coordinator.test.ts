/*
 * Runs the coordinator against a scripted relay and checks what the relay receives, which
 * snapshots follow and how the sockets are closed. The timers are faked but the sockets are not,
 * so the tests move the clock by hand for delays and use waitUntil for what has to travel over the
 * line.
 */
import { once } from "node:events";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { listReceived, startScriptedLobby, waitUntil } from "./testing/scripted-lobby.ts";

beforeEach(() => {
  // Only these four are faked. What the network needs, such as setImmediate, keeps running while
  // the clock stands still.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "setTimeout", "clearTimeout"] });
  onTestFinished(() => {
    vi.useRealTimers();
  });
});

it("joins under the player's gamer tag, and says goodbye", async () => {
  const { coordinator, join, server } = await startScriptedLobby();
  const phases: string[] = [];
  coordinator.subscribe(({ phase }) => phases.push(phase));
  const connection = await join();
  expect(connection.request.url).toBe(
    "/v1/lobbies/ws?inviteCode=AB12-CD&protocolVersion=4&displayName=Ann" +
      "&supportsTemporarySessionRomRelay=true&supportsLobbyVoice=true&supportsMultiGameLobby=true" +
      "&playerIndex=0&lobbyEpoch=1&resumeToken=first",
  );
  // The phase "connected" is applied both when the welcome message is handled and when connect has
  // finished, hence twice.
  expect(phases).toEqual(["joining", "connected", "connected"]);
  expect(coordinator.getSnapshot()).toMatchObject({ connected: true, inviteCode: "AB12-CD" });

  expect(coordinator.leaveLobby({})).toMatchObject({ inviteCode: null, phase: "closed" });
  await waitUntil(() => connection.farewell !== undefined);
  expect(connection.farewell).toBe("1000 lobby-left");
  expect(listReceived(connection)).toEqual([{ lobbyEpoch: 1, reason: "user-left", type: "leave" }]);
  expect(() => coordinator.launchGame({ proposalId: "1" })).toThrow("Lobby is not connected.");
  // The longest reconnect delay is 5 seconds, so within a minute a retry after leaving would show
  // up as a second connection.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(server.connections).toHaveLength(1);
});

it("tells why a lobby can't be joined", async () => {
  const { coordinator, server, waitForConnection } = await startScriptedLobby();
  const refused = "Netplay relay returned HTTP 404: empty response";
  await expect(coordinator.joinLobby({ inviteCode: "GONE" })).rejects.toThrow(refused);
  expect(coordinator.getSnapshot()).toMatchObject({ errorMessage: refused, phase: "error" });

  const joined = coordinator.joinLobby({ inviteCode: "AB12-CD" });
  // Attached before the clock moves, as the rejection would otherwise come while nobody handles
  // it.
  const outcome = expect(joined).rejects.toThrow("Lobby did not finish connecting.");
  const connection = await waitForConnection();
  // The clock may move only once the timers of the attempt exist. One that was set later would
  // count from then on and not fire within the 8 seconds.
  await waitUntil(() => vi.getTimerCount() >= 2);
  await vi.advanceTimersByTimeAsync(8_000);
  await outcome;
  await waitUntil(() => connection.farewell === "1000 lobby-start-failed");

  // An answer without a list of players has to fail at the check of the answer, before a socket is
  // opened for it.
  server.replies["POST /v1/lobbies/AB12-CD/join"] = { lobby: { players: null } };
  await expect(coordinator.joinLobby({ inviteCode: "AB12-CD" })).rejects.toThrow(
    "The netplay relay returned an unexpected response.",
  );
});

it("takes its place again after a loss, however long that takes", async () => {
  const { coordinator, join, server, waitForConnection, welcome } = await startScriptedLobby();
  const first = await join();
  server.refusals.push(503, 503, 503, 503);
  first.socket.terminate();
  await waitUntil(() => coordinator.getSnapshot().phase === "reconnecting");
  expect(() => coordinator.refreshVoiceToken()).toThrow("Lobby socket is not connected.");
  expect(coordinator.reportActivity({ kind: "gameplayActive" }).phase).toBe("reconnecting");

  // The first attempt fails after four tries, the second succeeds.
  while (server.refusals.length > 0) await vi.advanceTimersByTimeAsync(50);
  await waitUntil(() => coordinator.getSnapshot().phase === "error");
  // The loss itself used the first delay of 750 ms, and the failed attempt now waits for the
  // second, 1,500 ms. So there is nothing new after 1,499 ms and a connection one millisecond
  // later.
  await vi.advanceTimersByTimeAsync(1_499);
  expect(server.connections).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  const second = await waitForConnection(2);
  // The token is no longer "first" from the HTTP answer but one received since, because the ticket
  // is read from the machine at each loss.
  expect(second.request.url).toContain("&playerIndex=0&lobbyEpoch=1&resumeToken=token+1");
  welcome(second);
  await waitUntil(() => coordinator.getSnapshot().phase === "connected");
});

it("notices a line that swallows everything", async () => {
  const { coordinator, join } = await startScriptedLobby();
  const connection = await join();
  await vi.advanceTimersByTimeAsync(20_000);
  await waitUntil(() => connection.received.length === 1);
  connection.send({ type: "pong" });
  connection.socket.ping(); // answered once all before it has been read
  await once(connection.socket, "pong");
  // The pong answers what was sent at 20 seconds, so the line still stands at 40. Nothing answers
  // after that, and at 60 seconds it counts as lost.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(coordinator.getSnapshot().phase).toBe("connected");
  await vi.advanceTimersByTimeAsync(20_000);
  expect(coordinator.getSnapshot().phase).toBe("reconnecting");
});

it("lets nothing of a lobby that was left come back", async () => {
  const { coordinator, join, server, waitForConnection, welcome } = await startScriptedLobby();
  const first = await join();
  first.socket.terminate();
  await waitUntil(() => coordinator.getSnapshot().phase === "reconnecting");
  // This is the first reconnect delay. The second socket is then open but not yet welcomed when
  // the player leaves, so its welcome comes too late.
  await vi.advanceTimersByTimeAsync(750);
  const late = await waitForConnection(2);
  coordinator.leaveLobby({});
  welcome(late);
  await waitUntil(() => late.farewell !== undefined);
  expect(coordinator.getSnapshot()).toMatchObject({ errorMessage: null, phase: "closed" });

  // This join hangs, as nobody welcomes its socket. The next one ends its session, and the reason
  // for that end is what the caller gets.
  const joining = coordinator.joinLobby({ inviteCode: "AB12-CD" });
  const overtaken = expect(joining).rejects.toThrow("Lobby session changed.");
  await waitForConnection(3);
  await join();
  await overtaken;
  expect(coordinator.getSnapshot()).toMatchObject({ connected: true, phase: "connected" });
  // In order: the lost socket, the late one, the overtaken one and the one in use, which alone has
  // no farewell.
  expect(server.connections.map(({ farewell }) => farewell === undefined)).toEqual([
    false,
    false,
    false,
    true,
  ]);
});

it("ends with the lobby", async () => {
  const { coordinator, join } = await startScriptedLobby();
  const connection = await join();
  // No echo ever comes for this line, so the end of the session has to settle it.
  const line = coordinator.sendChat({ body: "Anybody there?" });
  const outcome = expect(line).rejects.toThrow("Lobby closed.");
  connection.send({
    eventSeq: 9,
    lobby: null,
    lobbyEpoch: 2,
    reason: "inactive",
    type: "lobbyClosed",
  });
  await outcome;
  expect(coordinator.getSnapshot()).toMatchObject({
    connected: false,
    errorMessage: "Lobby closed due to inactivity.",
    phase: "closed",
  });
  await waitUntil(() => connection.farewell === "1000 lobby-closed");
});

it("sends a chat line once the others can read it", async () => {
  const { coordinator, join } = await startScriptedLobby();
  await expect(coordinator.sendChat({ body: "Hi" })).rejects.toThrow("slot is not assigned");
  const connection = await join();
  const say = (playerIndex: number, messageId: string, body = "Hi there") =>
    connection.send({
      message: { body, messageId, playerIndex, sentAtMs: Number(messageId) },
      type: "chatMessage",
    });
  // White space alone normalizes to an empty line: nothing is sent, and the present snapshot comes
  // back.
  expect(await coordinator.sendChat({ body: " \r\n " })).toBe(coordinator.getSnapshot());
  // All three become "Hi there" and wait together. The echoes for player 0 settle them in order,
  // message 2 the first and message 4 the second. Messages 1 and 3 have the same words but come
  // from player 1 and confirm nothing, so the third line runs into its time limit.
  const lines = [1, 2, 3].map(() => coordinator.sendChat({ body: " Hi \r\n\n there" }));
  const last = expect(lines[2]).rejects.toThrow("was not confirmed by the server.");
  say(1, "1");
  say(0, "2");
  say(1, "3");
  // What came together with the echo is in the answer, too.
  expect(await lines[0]).toBe(coordinator.getSnapshot());
  say(0, "4");
  expect((await lines[1])?.chatMessages).toHaveLength(4);
  await vi.advanceTimersByTimeAsync(8_000);
  await last;
  expect(listReceived(connection)[0]).toEqual({ body: "Hi there", lobbyEpoch: 1, type: "chat" });

  const refused = expect(coordinator.sendChat({ body: "Spam" })).rejects.toThrow("Too fast.");
  // An error from the relay fails the waiting line but leaves the socket open, hence connected
  // together with the phase "error".
  connection.send({ code: "rateLimited", message: "Too fast.", type: "error" });
  await refused;
  expect(coordinator.getSnapshot()).toMatchObject({ connected: true, phase: "error" });
});

it("looks up a selected game that isn't in the library, once for each lobby", async () => {
  const { change, coordinator, join, lookUp } = await startScriptedLobby();
  await join();
  const game = { coreId: "snes9x", systemId: "snes", title: "Super Game: Part II" } as const;
  change({ selectedGame: { game, proposalId: "1" } });
  await waitUntil(() => coordinator.getSnapshot().selectedGameMetadata !== null);
  // The same game comes once more in a changed lobby. Waiting for the new status makes sure that
  // this was handled before the lookups are counted.
  change({ status: "gameSelected" });
  await waitUntil(() => coordinator.getSnapshot().lobby?.status === "gameSelected");
  expect(lookUp.mock.calls).toEqual([
    [
      expect.objectContaining({ id: "lobby-snes-super-game-part-ii" }),
      false,
      { importRemoteArtwork: expect.any(Boolean) },
    ],
  ]);
  coordinator.leaveLobby({});
  // What was remembered for the lobby that was left must not keep the same game from getting its
  // metadata here.
  await join();
  await waitUntil(() => coordinator.getSnapshot().selectedGameMetadata !== null);
});
