/*
 * Takes the command that an ordinary launch prepares, replaces what depends on the user or the
 * machine and gives it to the runner. The session id can be read only after the ROM has loaded; it
 * is then written into the room's context, which is changed in place. Clip status and startup
 * cheats follow.
 */
import {
  type GameLaunchServices,
  prepareLaunch,
  updateClipStatusAfterLaunch,
} from "../../runner/launch/launch-game.ts";
import {
  type DesktopNetplayRoomContext,
  resolveDesktopNetplayFallbackPlayerIndex,
} from "../room/room-context.ts";

/** Starts a room's game so that nothing which differs between two machines reaches its core. */
export class DesktopNetplaySessionLauncher {
  constructor(private readonly services: GameLaunchServices) {}

  async loadGameForNetplay(context: DesktopNetplayRoomContext): Promise<void> {
    const { desktopManagedLibraryPathResolver: paths, runnerProcessManager: runner } =
      this.services;
    const { coreId, inviteCode, libraryGame, role } = context;
    // The same index goes into the command and into the save folder, so the two agree.
    const playerIndex = resolveDesktopNetplayFallbackPlayerIndex(role);
    const { appSettings, command } = await prepareLaunch(this.services, {
      coreGraphicsProfile: "native",
      coreId,
      gameId: libraryGame.id,
      platformId: libraryGame.systemId,
      source: libraryGame.source,
      title: libraryGame.title,
    });
    // Leaves the key out altogether instead of setting it to undefined.
    const { controllerDeviceId: _own, ...shared } = command;
    // The spread has to come first, as later keys win over the prepared ones.
    await runner.loadRom({
      ...shared,
      audioRuntimeMode: "netplay",
      netplayPlayerIndex: playerIndex,
      netplaySessionKey: inviteCode,
      playbackSpeedRatio: 1,
      runtimeDirectoryPaths: {
        ...command.runtimeDirectoryPaths,
        // What the game saves belongs to this room and player.
        saveDirectoryPath: paths.resolveNetplayCoreSaveDataDirectoryPath(
          libraryGame.id,
          command.coreId,
          inviteCode,
          playerIndex,
        ),
      },
      saveDataMode: "netplay",
      startPaused: false,
    });
    context.netplaySessionId = runner.getStatusSnapshot().activeSession?.sessionId ?? null;
    // Not awaited, so it can't hold up the launch. The cheats below are awaited, and their failure
    // rejects this call although the game is already loaded.
    void updateClipStatusAfterLaunch(this.services);
    await this.services.syncStartupCheatsForActiveGame(libraryGame.id, appSettings);
  }
}
