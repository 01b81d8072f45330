import type { RunnerLoadRomPayload } from "@retrovane/shared/emulation";
import { resolveDesktopNetplayControllerRuntimePolicy } from "@retrovane/shared/netplay";

/** Leaves out what differs between the players' computers, since each must play the same game. */
export function equalizeLaunch(launch: RunnerLoadRomPayload): RunnerLoadRomPayload {
  const { saveDirectoryPath, systemDirectoryPath } = launch.runtimeDirectoryPaths;
  const policy = resolveDesktopNetplayControllerRuntimePolicy(launch);
  return {
    ...launch,
    controllerDeviceId: null,
    coreGraphicsProfile: "native",
    playbackSpeedRatio: 1,
    runtimeDirectoryPaths: {
      saveDirectoryPath,
      // Cores look there for files that change how they work. Where players haven't compared
      // theirs, the room's own folder has none.
      systemDirectoryPath: policy?.systemDataHashRequired ? systemDirectoryPath : saveDirectoryPath,
    },
  };
}
