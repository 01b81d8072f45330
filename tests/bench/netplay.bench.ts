import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { startLocalServices } from "@retrovane/local-services";
import type { LibraryGame } from "@retrovane/shared/library";
import { createProfileRoot, removeFolder } from "../application.ts";
import setUp from "../end-to-end/global-setup.ts";
import { NetplayPlayer } from "../end-to-end/netplay-player.ts";
import { writeTestGame } from "../fixtures/games/build.ts";
import { type Benchmark, type Measurement, median } from "./benchmark.ts";
import { timePresses } from "./press-times.ts";

const oneWayDelaysMs = [0, 25, 50, 100];
const measuredSeconds = 60;
const presses = 40;
const frameMs = 1000 / 60;

interface Seat {
  game: LibraryGame;
  player: NetplayPlayer;
}

const benchmark: Benchmark = {
  title: "Two players in one game, over lines of different length",
  async run() {
    const tearDown = await setUp();
    const [services, profileRoot, folder] = await Promise.all([
      startLocalServices(),
      createProfileRoot(),
      mkdtemp(path.join(tmpdir(), "retrovane-netplay-bench-")),
    ]);
    const filePath = await writeTestGame("snes.sfc", folder);
    const seats: Seat[] = [];
    try {
      for (const profile of ["host", "guest"]) {
        const player = await NetplayPlayer.start({ profile, profileRoot, services });
        seats.push({ game: await player.addGame(filePath), player });
      }
      const measurements: Measurement[] = [];
      for (const delayMs of oneWayDelaysMs) {
        measurements.push(...(await measure(seats as [Seat, Seat], delayMs)));
      }
      return measurements;
    } finally {
      await Promise.all(seats.map(({ player }) => player.stop()));
      await services.stop();
      await Promise.all([removeFolder(profileRoot), removeFolder(folder)]);
      tearDown();
    }
  },
};

export default benchmark;

async function measure([host, guest]: [Seat, Seat], delayMs: number): Promise<Measurement[]> {
  const players = [host.player, guest.player];
  for (const { line } of players) line.conditions = { delayMs };
  await guest.player.join(await host.player.host(host.game, "snes9x"), guest.game);
  await Promise.all(players.map((player) => player.waitForPhase("playing")));
  await delay(2000); // the first moments belong to the start
  const firstTold = players.map(({ told }) => told.length);
  const rates = await Promise.all(players.map(measureFrameRate));
  const stalls = players.flatMap(({ told }, index) =>
    told.slice(firstTold[index]).filter(({ phase }) => phase === "stalled"),
  );
  const inputDelay = host.player.room?.room?.session.controller.inputDelayFrames ?? 0;
  const pressMs = median(await timePresses(host.player.application.page, presses));
  const label = `${delayMs} ms each way`;
  // An input crosses both players' lines within the input delay, or the game waits for it.
  const mostFrames = Math.min(60, (inputDelay * 1000) / (2 * delayMs));
  return [
    {
      aim: `${mostFrames.toFixed(0)}, what the input delay allows`,
      label: `${label}, frames a second; ${stalls.length} stalls in ${measuredSeconds} s`,
      value: Math.min(...rates).toFixed(1),
    },
    {
      label: `${label}, press to picture; of this, ${(inputDelay * frameMs).toFixed(0)} ms input delay`,
      value: `${pressMs.toFixed(0)} ms`,
    },
  ];
}

function measureFrameRate({ application: { page } }: NetplayPlayer): Promise<number> {
  return page.evaluate(async (seconds) => {
    let [first, last] = [0, 0];
    const unsubscribe = window.retrovaneDesktop.onRawEmulatorFrameReady(({ frameIndex }) => {
      first ||= frameIndex;
      last = frameIndex;
    });
    await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
    unsubscribe();
    return (last - first) / seconds;
  }, measuredSeconds);
}
