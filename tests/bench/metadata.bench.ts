/*
 * Measures how a library of 2,000 new games gets its metadata from services that run locally. It
 * starts the services, writes the games and forks a process that does the lookup and sends back
 * one cost. Requests are counted here, on the side of the services, while the other figures come
 * from that process.
 */
import { once } from "node:events";
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { startLocalServices } from "@retrovane/local-services";
import { forkLibraryProcess } from "../library-process/fork-library.ts";
import type { Benchmark } from "./benchmark.ts";
import type { LookupCost } from "./metadata-lookup.ts";

/**
 * At the aim of one request for 50 games, this makes 40 requests.
 */
const gameCount = 2_000;

const benchmark: Benchmark = {
  title: "Titles, genres and covers for 2,000 new games",
  async run() {
    const userDataPath = await mkdtemp(path.join(tmpdir(), "retrovane-metadata-bench-"));
    let requestCount = 0;
    const services = await startLocalServices({
      onAnswer: ({ endpoint }) => {
        if (endpoint.endsWith("/batch-resolve")) requestCount += 1;
      },
    });
    // Has to come before the fork, because a process receives its environment when it starts.
    Object.assign(process.env, services.environment);
    try {
      await createGames(path.join(userDataPath, "watch-folder"));
      const program = await forkLibraryProcess(
        path.join(import.meta.dirname, "metadata-lookup.ts"),
        userDataPath,
      );
      const [cost]: [LookupCost] = (await once(program, "message")) as [LookupCost];
      const seconds = cost.timeMs / 1000;
      return [
        { label: "Games that got a cover", value: `${cost.foundCount} in ${seconds.toFixed(1)} s` },
        { label: "Requests for metadata", value: `${requestCount}`, aim: "one for 50 games" },
        { label: "Scans of the watch folders", value: `${cost.scanCount}`, aim: "none" },
        {
          label: "Reloads of the page's library",
          value: `${cost.reloadCount} (${(cost.reloadCount / seconds).toFixed(2)} a second)`,
          aim: "at most one a second",
        },
        {
          label: "Longest pause of the event loop",
          value: `${cost.longestPauseMs.toFixed(0)} ms`,
          aim: "under 50 ms",
        },
      ];
    } finally {
      // Services and folder go away even when the lookup fails.
      await services.stop();
      await rm(userDataPath, { recursive: true, force: true });
    }
  },
};

export default benchmark;

async function createGames(folderPath: string): Promise<void> {
  await mkdir(folderPath);
  for (let game = 1; game <= gameCount; game += 1) {
    // The number makes each file's content different, so that no game is a duplicate of another.
    await writeFile(path.join(folderPath, `Some Game ${game} (Europe).nes`), `game ${game}`);
  }
}
