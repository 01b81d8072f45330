/*
 * Starts a game as host and as guest with the launch services of a test helper, then checks the
 * command that reached `loadRom`. The save folder counts players from 1, while the player index
 * counts from 0.
 */
import { expect, it } from "vitest";
import { createLaunchServices } from "../../runner/launch/testing/launch-services.ts";
import type { DesktopNetplayRoomContext } from "../room/room-context.ts";
import { createTestGame } from "../testing/test-games.ts";
import { DesktopNetplaySessionLauncher } from "./session-launcher.ts";

it.each([
  ["host", 0, "AB12-CD/player-1"],
  ["guest", 1, "AB12-CD/player-2"],
] as const)(
  "starts a %s's game without anything of the user's own",
  async (role, index, folder) => {
    const { loadRom, prepareBiosForLaunch, services } = createLaunchServices();
    // The game prefers "ultra", so the "native" expected below shows that the preference gave way.
    const libraryGame = createTestGame("/games/harbor-lights.sfc", {
      launchPreferences: { graphicsProfile: "ultra" },
    });
    // The launcher writes the session id into this very object, which is why it starts as null and
    // is read again at the end.
    const context = {
      coreId: "snes9x",
      inviteCode: "AB12-CD",
      libraryGame,
      netplaySessionId: null,
      role,
    } as unknown as DesktopNetplayRoomContext;
    await new DesktopNetplaySessionLauncher(services).loadGameForNetplay(context);
    const [[command]] = loadRom.mock.calls as [Parameters<typeof loadRom>];
    expect(command).toMatchObject({
      audioRuntimeMode: "netplay",
      coreGraphicsProfile: "native",
      netplayPlayerIndex: index,
      netplaySessionKey: "AB12-CD",
      playbackSpeedRatio: 1,
      saveDataMode: "netplay",
    });
    expect(command).not.toHaveProperty("controllerDeviceId");
    // Backslashes are replaced so that the pattern also fits Windows paths.
    expect(command.runtimeDirectoryPaths.saveDirectoryPath.replaceAll("\\", "/")).toMatch(
      new RegExp(`netplay-saves/snes9x/.*/${folder}$`),
    );
    expect(prepareBiosForLaunch).toHaveBeenCalledOnce();
    expect(context.netplaySessionId).toBe("session-1");
  },
);
