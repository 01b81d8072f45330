/*
 * Carries a launch from the page's request to a running game. `prepareLaunch` reads the settings,
 * readies the BIOS, checks the disc image and assembles the command, which `launchGame` then hands
 * to the runner. A failure up to and including `loadRom` rejects the launch; the clip status and
 * cheat sync that follow can only log a warning.
 */
import type {
  ClipRecordingSettings,
  LoadRomPayload,
  RunnerLoadRomPayload,
} from "@retrovane/shared/emulation";
import {
  type DesktopControllerSettingsSnapshot,
  defaultCoreInputMappingProfiles,
  resolveCoreInputMappingProfileForPlatform,
  resolveLibretroControllerDeviceIdForCoreInputMappingProfile,
} from "@retrovane/shared/input";
import {
  type CoreId,
  type PlatformId,
  resolveDesktopCoreIdForLaunch,
} from "@retrovane/shared/platform";
import {
  type DesktopAppSettingsSnapshot,
  getDesktopGameSpeedRatio,
} from "@retrovane/shared/settings";
import {
  type DesktopClipCaptureStatusService,
  refreshClipCaptureStatus,
} from "../../library/clips/clip-capture-status.ts";
import type { DesktopClipGStreamerRuntimeResolver } from "../../library/clips/gstreamer-runtime.ts";
import type { DesktopManagedLibraryPathResolver } from "../../library/managed/managed-library-paths.ts";
import type { DesktopAppSettingsService } from "../../settings/app-settings.ts";
import type { DesktopAudioVideoSettingsService } from "../../settings/audio-video-settings.ts";
import type { DesktopControllerSettingsService } from "../../settings/controller-settings.ts";
import type { RunnerProcessManager } from "../runner-process-manager.ts";
import { resolveDesktopCoreGraphicsProfileForLaunch } from "./core-graphics-profile.ts";
import { validateDiscImageCompanionsForLaunch } from "./disc-image-check.ts";

/** Puts the BIOS files of a console into its core's system folder, or throws when one is missing. */
export interface BiosLaunchPreflight {
  prepareBiosForLaunch(request: {
    coreId: CoreId;
    platformId: PlatformId;
    systemDirectoryPath: string;
  }): Promise<void>;
}

/**
 * The whole object is also handed to `refreshClipCaptureStatus`, which takes the services it needs
 * from it.
 */
export interface GameLaunchServices {
  desktopAppSettingsService: DesktopAppSettingsService;
  desktopAudioVideoSettingsService: DesktopAudioVideoSettingsService;
  desktopBiosLaunchPreflightService: BiosLaunchPreflight;
  desktopClipCaptureStatusService: DesktopClipCaptureStatusService;
  desktopClipGStreamerRuntimeResolver: DesktopClipGStreamerRuntimeResolver;
  desktopControllerSettingsService: DesktopControllerSettingsService;
  desktopManagedLibraryPathResolver: DesktopManagedLibraryPathResolver;
  runnerProcessManager: RunnerProcessManager;
  /**
   * Called after the game has loaded, with the settings that were read before the launch.
   */
  syncStartupCheatsForActiveGame(
    gameId: string,
    appSettings: DesktopAppSettingsSnapshot,
  ): Promise<void>;
}

/**
 * Turns the page's short request into the runner's full command, and waits for the game. Gives the id
 * of its session.
 */
export async function launchGame(
  services: GameLaunchServices,
  request: LoadRomPayload,
): Promise<string | undefined> {
  // Whatever fails in here does so before the runner has been told anything.
  const { appSettings, command } = await prepareLaunch(services, request);
  await services.runnerProcessManager.loadRom(command);
  // The session is read before the cheat sync is awaited, so a change of session during that wait
  // doesn't alter the id returned. Without an active session the result is undefined.
  const { activeSession } = services.runnerProcessManager.getStatusSnapshot();

  // The game runs now: a failure from here on must not make the page believe that it doesn't.
  void updateClipStatusAfterLaunch(services);
  // The caller gets the session id only after the sync has finished or failed.
  await warnOnFailure("Cheat sync after the launch", () =>
    services.syncStartupCheatsForActiveGame(request.gameId, appSettings),
  );
  return activeSession?.sessionId;
}

/** Readies the files that the game needs beside its own. */
export async function prepareLaunch(
  services: GameLaunchServices,
  request: LoadRomPayload,
): Promise<{ appSettings: DesktopAppSettingsSnapshot; command: RunnerLoadRomPayload }> {
  const { desktopManagedLibraryPathResolver: paths } = services;
  const { gameId, platformId } = request;
  // The three reads don't depend on each other and run side by side. If one of them fails, the
  // launch fails.
  const [{ audio, video }, appSettings, controllerSettings] = await Promise.all([
    services.desktopAudioVideoSettingsService.getSettings(),
    services.desktopAppSettingsService.getSettings(),
    services.desktopControllerSettingsService.getSettings(),
  ]);
  const clipRecordingSettings = await createClipRecordingSettings(services, gameId, appSettings);
  // The core may differ from the one in the request, so everything below uses this value,
  // including the save and system folders.
  const coreId = resolveDesktopCoreIdForLaunch(request);
  const systemDirectoryPath = paths.resolveCoreSystemDataDirectoryPath(coreId);

  // This must be awaited before the command is sent: it fills the system folder that the command
  // names, and its error is what stops a launch without a BIOS.
  await services.desktopBiosLaunchPreflightService.prepareBiosForLaunch({
    coreId,
    platformId,
    systemDirectoryPath,
  });
  // Missing tracks are reported here by name, before the runner tries to open the disc.
  await validateDiscImageCompanionsForLaunch(request.source);

  // The request is spread first so that the fields after it win, as the resolved `coreId` does.
  // For the controller and the graphics profile, a value in the request goes before the saved one,
  // and null counts as no value. The graphics profile is then still limited for the console, even
  // when the request chose it.
  const command: RunnerLoadRomPayload = {
    ...request,
    audioSettings: audio,
    clipRecordingSettings,
    controllerDeviceId:
      request.controllerDeviceId ?? resolveControllerDeviceId(controllerSettings, platformId),
    coreGraphicsProfile: resolveDesktopCoreGraphicsProfileForLaunch({
      configuredCoreGraphicsProfile: request.coreGraphicsProfile ?? video.coreGraphicsProfile,
      platformId,
    }),
    coreId,
    hardwareRenderFrameRateLimit: video.hardwareRenderFrameRateLimit,
    playbackSpeedRatio: getDesktopGameSpeedRatio(appSettings.gameplay.defaultGameSpeed),
    runtimeDirectoryPaths: {
      saveDirectoryPath: paths.resolveCoreSaveDataDirectoryPath(gameId, coreId),
      systemDirectoryPath,
    },
    videoPerformanceMode: video.performanceMode,
  };
  // The settings go back with the command so that the cheat sync works from the same snapshot
  // instead of reading them again.
  return { appSettings, command };
}

/** Nothing waits for it: the runner looks for encoders first, which can take a minute. */
export function updateClipStatusAfterLaunch(services: GameLaunchServices): Promise<void> {
  // Since the wrapper catches the error, the promise doesn't reject, and `launchGame` can leave it
  // unawaited without causing an unhandled rejection.
  return warnOnFailure("Clip capture status after the launch", () =>
    refreshClipCaptureStatus(services),
  );
}

async function createClipRecordingSettings(
  services: GameLaunchServices,
  gameId: string,
  { clips }: DesktopAppSettingsSnapshot,
): Promise<ClipRecordingSettings> {
  // The runtime is looked up even when the replay buffer is off, because it is also passed to the
  // runner in its own right. Null means that none was found, and it then turns the replay buffer
  // off whatever the setting says.
  const gstreamerRuntime = await services.desktopClipGStreamerRuntimeResolver.resolveRuntime();
  return {
    cacheDirectoryPath:
      services.desktopManagedLibraryPathResolver.resolveClipRecordingCacheDirectoryPath(gameId),
    gstreamerRuntime,
    quality: clips.quality,
    replayBufferEnabled: clips.replayBufferEnabled && gstreamerRuntime !== null,
    replayLengthSeconds: clips.replayLengthSeconds,
  };
}

function resolveControllerDeviceId(
  settings: DesktopControllerSettingsSnapshot | null,
  platformId: PlatformId,
): string | null {
  // Without saved settings, the built-in profile for the console is used. If none of those
  // matches, `profile` is undefined and the shared function decides what that means.
  const profile = settings
    ? resolveCoreInputMappingProfileForPlatform(settings, platformId)
    : defaultCoreInputMappingProfiles.find(({ systemId }) => systemId === platformId);
  return resolveLibretroControllerDeviceIdForCoreInputMappingProfile(profile);
}

/**
 * `run` is called inside the `try`, so an error thrown before it returns a promise is caught as
 * well as a later rejection. The returned promise resolves either way, and callers can't tell from
 * it whether the step worked.
 */
async function warnOnFailure(step: string, run: () => Promise<void>): Promise<void> {
  try {
    await run();
  } catch (error) {
    console.warn(`[retrovane-runner] ${step} failed.`, error);
  }
}
