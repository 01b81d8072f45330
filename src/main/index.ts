import { app } from "electron";
import { configureShellCommandLine } from "./boot/command-line.ts";
import { registerApplicationLifecycle } from "./boot/lifecycle.ts";
import { loadDesktopEnvironment } from "./environment/environment-files.ts";
import { configureDesktopProfilePaths } from "./environment/profile.ts";
import { DesktopManagedLibraryPathResolver } from "./library/managed/managed-library-paths.ts";
import { registerDesktopProtocolSchemes } from "./library/media/media-protocols.ts";
import { DesktopGameplayPowerSaveBlocker } from "./power/gameplay-power-save-blocker.ts";
import { createRunnerProcessManager } from "./runner/create-runner-process-manager.ts";
import { DesktopAudioVideoSettingsService } from "./settings/audio-video-settings.ts";
import { DesktopDisplayModeService } from "./settings/display-mode.ts";
import { DesktopSettingsFile } from "./settings/settings-file.ts";

// These read paths and variables only when they are used, so the steps below still apply to them.
const desktopManagedLibraryPathResolver = new DesktopManagedLibraryPathResolver();
const longLivedObjects = {
  desktopAudioVideoSettingsService: new DesktopAudioVideoSettingsService(new DesktopSettingsFile()),
  desktopDisplayModeService: new DesktopDisplayModeService(),
  desktopGameplayPowerSaveBlocker: new DesktopGameplayPowerSaveBlocker(),
  desktopManagedLibraryPathResolver,
  runnerProcessManager: createRunnerProcessManager(desktopManagedLibraryPathResolver),
};

loadDesktopEnvironment();
configureDesktopProfilePaths();
configureShellCommandLine();
registerDesktopProtocolSchemes();
// Two at once would undo each other's changes to the same library.
if (app.requestSingleInstanceLock()) registerApplicationLifecycle(longLivedObjects);
else app.quit();
