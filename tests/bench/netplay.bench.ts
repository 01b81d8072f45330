/*
 * Plays one game between two players over lines with growing delay, and reports frame rate, stalls
 * and the time from a press to the picture. The players and their test game are set up once; for
 * each delay, the lines are changed, a new session is joined and the measuring starts when both
 * are playing. Frames are counted before any key is pressed, so the presses cannot disturb the
 * rate.
 */
import { setTimeout as delay } from "node:timers/promises";
import type { NetplayPlayer } from "../end-to-end/netplay-player.ts";
import { TwoPlayers } from "../end-to-end/two-players.ts";
import { type Benchmark, type Measurement, median } from "./benchmark.ts";
import { prepareWindow } from "./prepare-window.ts";
import { timePresses } from "./press-times.ts";

const oneWayDelaysMs = [0, 25, 50, 100];
const measuredSeconds = 60;
const presses = 40;
const frameMs = 1000 / 60;

const benchmark: Benchmark = {
  title: "Two players in one game, over lines of different length",
  async run() {
    const tearDown = await prepareWindow();
    const players = await TwoPlayers.start();
    try {
      const [hostGame, guestGame] = await players.addTestGame("snes.sfc");
      const { guest, host } = players;
      const measurements: Measurement[] = [];
      for (const delayMs of oneWayDelaysMs) {
        // Both lines get the delay before the session begins, so joining already happens under it.
        for (const { line } of [host, guest]) line.conditions = { delayMs };
        // The inner call finishes first: the guest needs what hosting returns in order to join.
        await guest.join(await host.host(hostGame, "snes9x"), guestGame);
        measurements.push(...(await measure(players, delayMs)));
      }
      return measurements;
    } finally {
      await players.stop();
      tearDown();
    }
  },
};

export default benchmark;

async function measure({ guest, host }: TwoPlayers, delayMs: number): Promise<Measurement[]> {
  const players = [host, guest];
  await Promise.all(players.map((player) => player.waitForPhase("playing")));
  await delay(2000); // the first moments belong to the start
  // The lists of what each player was told keep growing through all sessions. Remembering their
  // lengths leaves out stalls from earlier lines and from the start.
  const firstTold = players.map(({ told }) => told.length);
  const rates = await Promise.all(players.map(measureFrameRate));
  const stalls = players.flatMap(({ told }, index) =>
    told.slice(firstTold[index]).filter(({ phase }) => phase === "stalled"),
  );
  // With 4 frames of input delay and 50 ms each way, 4 * 1000 / (2 * 50) allows 40 frames a
  // second. At 0 ms the division gives infinity, and the upper limit of 60 holds.
  const inputDelay = host.room?.room?.session.controller.inputDelayFrames ?? 0;
  const [ownPage, otherPage] = [host.application.page, guest.application.page];
  const ownMs = median(await timePresses(ownPage, presses));
  // The presses again go to the host, but this time the guest's page is passed as well, for the
  // other's picture.
  const otherMs = median(await timePresses(ownPage, presses, otherPage));
  const label = `${delayMs} ms each way`;
  // An input crosses both players' lines within the input delay, or the game waits for it.
  const mostFrames = Math.min(60, (inputDelay * 1000) / (2 * delayMs));
  // The slower of the two players decides the frame rate.
  return [
    {
      aim: `${mostFrames.toFixed(0)}, what the input delay allows`,
      label: `${label}, frames a second; ${stalls.length} stalls in ${measuredSeconds} s`,
      value: Math.min(...rates).toFixed(1),
    },
    {
      label: `${label}, press to own and the other's picture; of this, ${(inputDelay * frameMs).toFixed(0)} ms input delay`,
      value: `${ownMs.toFixed(0)} and ${otherMs.toFixed(0)} ms`,
    },
  ];
}

function measureFrameRate({ application: { page } }: NetplayPlayer): Promise<number> {
  return page.evaluate(async (seconds) => {
    let [first, last] = [0, 0];
    const unsubscribe = window.retrovaneDesktop.onRawEmulatorFrameReady(({ frameIndex }) => {
      // Keeps the first index that is not 0. From 120 to 3,720 in 60 s makes 60 frames a second.
      first ||= frameIndex;
      last = frameIndex;
    });
    await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
    unsubscribe();
    return (last - first) / seconds;
  }, measuredSeconds);
}
