/*
 * Measures two costs of game controllers: the first lookup of a pad, in time and memory, and the
 * composing of bindings for a launch with four pads. The lookup comes before everything else in
 * the run, as only the first one in a process pays for reading the database.
 */
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import {
  composeRuntimeInputMappingProfile,
  migrateDesktopControllerSettingsSnapshot,
  resolveControllerAliasEntry,
} from "../../packages/shared/src/input/index.ts";
import { type Benchmark, median } from "./benchmark.ts";

/**
 * One pad for each player; the position in this list becomes the player's index.
 */
const pads = [
  "0:Xbox One S Controller (STANDARD GAMEPAD Vendor: 045e Product: 02ea)",
  "1:Wireless Controller (STANDARD GAMEPAD Vendor: 054c Product: 09cc)",
  "2:8BitDo SN30 Pro (Vendor: 2dc8 Product: 6001)",
  "3:usb gamepad (Vendor: 0810 Product: e501)",
];

const benchmark: Benchmark = {
  title: "Pads",
  async run() {
    const firstLookup = measureFirstLookup();
    const settings = migrateDesktopControllerSettingsSnapshot({
      advanced: { axisThreshold: 0.55, deadzone: 0.18, menuButtonOpensOnRelease: true },
      knownControllers: [],
      macros: [],
      playerAssignments: pads.map((primaryControllerId, playerIndex) => ({
        playerIndex,
        primaryControllerId,
      })),
      profiles: [],
      shortcuts: [],
      systemDefaults: [],
    });
    // A single run is short, so the median of 500 keeps a few slow ones from deciding the result.
    const times = Array.from({ length: 500 }, () => {
      const start = performance.now();
      composeRuntimeInputMappingProfile(settings, "ps2");
      return performance.now() - start;
    });
    return [
      ...firstLookup,
      {
        aim: "under 5 ms",
        label: "bindings of a launch with four pads",
        value: `${median(times).toFixed(2)} ms`,
      },
    ];
  },
};

/** The first lookup of the process reads the controller database. */
function measureFirstLookup() {
  setFlagsFromString("--expose-gc");
  // The flag affects only contexts created after it is set, so the collector is fetched from a new
  // one.
  const collectGarbage: () => void = runInNewContext("gc");
  collectGarbage();
  const memoryBefore = process.memoryUsage().heapUsed;
  const start = performance.now();
  resolveControllerAliasEntry({ controllerId: pads[0] ?? "" });
  const elapsed = performance.now() - start;
  // Collecting before both readings leaves out garbage, so the difference is what the lookup keeps
  // in memory.
  collectGarbage();
  const memory = process.memoryUsage().heapUsed - memoryBefore;
  return [
    { aim: "under 20 ms", label: "first look-up of a pad", value: `${elapsed.toFixed(1)} ms` },
    {
      aim: "under 1 MB",
      label: "memory of the controller database",
      value: `${(memory / 1e6).toFixed(2)} MB`,
    },
  ];
}

export default benchmark;
