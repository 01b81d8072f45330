/*
 * Measures whether one relay process keeps 100 rooms of two players each at full speed, and how
 * much processor time that takes. The relay runs as a child process that sends its address once it
 * listens; the players run in this process, so their own work is not in the relay's figure.
 * Counting starts only when all players have begun to advance.
 */
import { fork } from "node:child_process";
import { once } from "node:events";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { ScriptedPlayer } from "@retrovane/local-services/testing/scripted-player";
import { SignedInstallation } from "@retrovane/local-services/testing/signed-installation";
import type { NetplaySessionDescriptor } from "@retrovane/shared/netplay";
import type { Benchmark, Measurement } from "./benchmark.ts";
import { readCpuSeconds } from "./process-cost.ts";

const roomCount = 100;
const measuredMs = 10_000;

const session: NetplaySessionDescriptor = {
  controller: { inputDelayFrames: 3 },
  core: { coreId: "snes9x", coreName: "snes9x", coreOptionsSha256: "", coreVersion: "1" },
  game: { contentKey: "snes-1", romSha256: "a".repeat(64), systemId: "snes", title: "Game" },
  hostAppVersion: "1.0.0",
  voice: null,
};

const benchmark: Benchmark = {
  title: `The netplay relay with ${roomCount} rooms`,
  async run() {
    const relay = fork(path.join(import.meta.dirname, "relay-process.ts"));
    // The listener is added in the same turn as the fork, so the address can't arrive unheard. It
    // is the first argument of the event.
    const [address] = await once(relay, "message");
    const players = await fillRooms(address);
    try {
      return await measure(relay.pid ?? 0, players);
    } finally {
      for (const player of players) player.close("leave-room");
      // The relay process exits when its channel closes, so this is what ends it; the players
      // leave first.
      relay.disconnect();
    }
  },
};

export default benchmark;

async function fillRooms(address: string): Promise<ScriptedPlayer[]> {
  const installation = await new SignedInstallation().register(address);
  const client = installation.createRestClient(address);
  const players: ScriptedPlayer[] = [];
  for (let index = 0; index < roomCount; index += 1) {
    const { room } = await client.createRoom({ desktopProtocolVersion: 4, session });
    for (const role of ["host", "guest"] as const) {
      const { inviteCode } = room;
      const player = new ScriptedPlayer({
        address,
        frameMs: 1000 / 60,
        installation,
        inviteCode,
        role,
      });
      players.push(player);
      await player.connect();
    }
  }
  // Rooms filled early already play while later ones are still being set up. Without this wait,
  // players still at frame 0 would pull the average down.
  while (players.some(({ game }) => game.frame === 0)) await delay(50);
  return players;
}

async function measure(relayId: number, players: ScriptedPlayer[]): Promise<Measurement[]> {
  const countFrames = () => players.reduce((sum, { game }) => sum + game.frame, 0);
  const [frames, cpuSeconds, startedAtMs] = [
    countFrames(),
    readCpuSeconds(relayId),
    performance.now(),
  ];
  await delay(measuredMs);
  const seconds = (performance.now() - startedAtMs) / 1000;
  // Divided by the time that really passed, as the delay may run over. 200 players that advance
  // 120,000 frames together in 10 s give 120,000 / 200 / 10 = 60.
  const framesPerSecond = (countFrames() - frames) / players.length / seconds;
  const cores = (readCpuSeconds(relayId) - cpuSeconds) / seconds;
  return [
    { aim: "60", label: "frames a second in each room", value: framesPerSecond.toFixed(0) },
    { aim: "under 1", label: "processor cores", value: cores.toFixed(2) },
  ];
}
