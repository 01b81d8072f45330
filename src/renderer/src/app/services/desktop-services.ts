/*
 * Lays functions with plain arguments over the desktop bridge and returns both as one object. The
 * wrappers call the bridge directly, put their arguments into its payload objects and hand back
 * its promise, so failures reach the caller. Where a wrapper has the same name as a bridge
 * function, such as deleteCheatSet, it replaces that one and is called with different arguments.
 */
import type { LoadRomPayload, SaveDataMode, SaveStateSlotId } from "@retrovane/shared/emulation";
import type { RetrovaneDesktopApi } from "@retrovane/shared/ipc";
import type { LibraryGame } from "@retrovane/shared/library";
import type { PlatformDescriptor } from "@retrovane/shared/platform";
import {
  type DesktopAudioVideoSettingsSnapshot,
  type DesktopGameSpeed,
  getDesktopGameSpeedRatio,
} from "@retrovane/shared/settings";

type AudioVideoSettings = DesktopAudioVideoSettingsSnapshot;
/**
 * What a caller may add when copying a slot: the bridge's payload without the three ids that have
 * arguments of their own. Taken from the bridge's type, it follows any change there.
 */
type CopyOptions = Omit<
  Parameters<RetrovaneDesktopApi["copySaveStateSlotToLibrary"]>[0],
  "coreId" | "gameId" | "slotId"
>;

const dropboxProvider = { providerId: "dropbox" } as const;

/**
 * What the page's controllers ask of the back end. Most are the bridge's own functions; those named
 * here build the payload from plain arguments, or say by their name what the page means by them.
 */
export function createDesktopServices(desktop: RetrovaneDesktopApi) {
  // The spread comes first, so the functions below win over bridge functions of the same name. It
  // copies own properties only: a bridge whose functions sat on a prototype would lose them here.
  return {
    ...desktop,
    loadControllerSettings: desktop.getControllerSettings,
    loadAppSettings: desktop.getAppSettings,
    loadAudioVideoSettings: desktop.getAudioVideoSettings,
    loadInputMappingProfile: desktop.getInputMappingProfile,

    launchLibraryGame: (game: LibraryGame, platform: PlatformDescriptor) =>
      desktop.loadRom(createLoadRomPayload(game, platform)),
    closeEmulatorSession: (sessionId: string) => desktop.closeRom({ sessionId }),
    forceStopEmulatorSession: desktop.forceStopRunner,
    pauseEmulatorSession: (sessionId: string) => desktop.pause({ sessionId }),
    resumeEmulatorSession: (sessionId: string) => desktop.resume({ sessionId }),
    captureEmulatorScreenshot: (sessionId: string) => desktop.captureScreenshot({ sessionId }),
    loadEmulatorState: (sessionId: string, slotId: SaveStateSlotId) =>
      desktop.loadState({ sessionId, slotId }),
    saveEmulatorState: (sessionId: string, slotId: SaveStateSlotId) =>
      desktop.saveState({ sessionId, slotId }),
    setEmulatorInputState: desktop.setInputState,
    // Callers pass the speed as the settings name it; the conversion into a ratio happens here.
    setPlaybackSpeed: (sessionId: string, gameSpeed: DesktopGameSpeed) =>
      desktop.setPlaybackSpeed({
        playbackSpeedRatio: getDesktopGameSpeedRatio(gameSpeed),
        sessionId,
      }),

    // For the running game, if there is one.
    setRunningAudioSettings: (audioSettings: AudioVideoSettings["audio"]) =>
      desktop.setAudioSettings({ audioSettings, sessionId: null }),
    // Like the audio setter above, this sends null for the session, so a caller needs no session
    // id.
    setRunningHardwareRenderFrameRateLimit: (
      hardwareRenderFrameRateLimit: AudioVideoSettings["video"]["hardwareRenderFrameRateLimit"],
    ) => desktop.setHardwareRenderFrameRateLimit({ hardwareRenderFrameRateLimit, sessionId: null }),
    setRunningVideoPerformanceMode: (
      performanceMode: AudioVideoSettings["video"]["performanceMode"],
    ) => desktop.setVideoPerformanceMode({ performanceMode, sessionId: null }),

    getDiscControlSnapshot: (sessionId: string) => desktop.getDiscControlSnapshot({ sessionId }),
    setDiscImage: (sessionId: string, imageIndex: number) =>
      desktop.setDiscImage({ imageIndex, sessionId }),

    // Without a saveDataMode the key is left out of the payload, not sent as undefined: ("g1",
    // "c1") becomes { coreId: "c1", gameId: "g1" }.
    listSaveStates: (gameId: string, coreId: string | null, saveDataMode?: SaveDataMode) =>
      desktop.listSaveStates({ coreId, gameId, ...(saveDataMode && { saveDataMode }) }),
    // Stricter than listing: the core can't be null and the save data mode can't be left out, so a
    // caller must know both to delete.
    deleteSaveState: (
      gameId: string,
      slotId: SaveStateSlotId,
      coreId: string,
      saveDataMode: SaveDataMode,
    ) => desktop.deleteSaveState({ coreId, gameId, saveDataMode, slotId }),
    // The options are spread before the ids, so the arguments win even if an object with more
    // fields is passed.
    copySaveStateSlotToLibrary: (
      gameId: string,
      slotId: SaveStateSlotId,
      coreId: string | null,
      options: CopyOptions = {},
    ) => desktop.copySaveStateSlotToLibrary({ ...options, coreId, gameId, slotId }),
    // Both ids are plain strings, so the compiler doesn't notice when they are swapped. The game
    // comes first here and in the other functions for library entries.
    deleteSaveStateLibraryEntry: (gameId: string, entryId: string) =>
      desktop.deleteSaveStateLibraryEntry({ entryId, gameId }),
    revealSaveStateLibraryEntry: (gameId: string, entryId: string) =>
      desktop.revealSaveStateLibraryEntry({ entryId, gameId }),

    saveReplayClip: (sessionId: string) => desktop.saveReplayClip({ sessionId }),
    startClipRecording: (sessionId: string) => desktop.startClipRecording({ sessionId }),
    stopClipRecording: (sessionId: string) => desktop.stopClipRecording({ sessionId }),
    deleteClipLibraryEntry: (gameId: string, entryId: string) =>
      desktop.deleteClipLibraryEntry({ entryId, gameId }),
    exportClipLibraryEntry: (gameId: string, entryId: string) =>
      desktop.exportClipLibraryEntry({ entryId, gameId }),
    revealClipLibraryEntry: (gameId: string, entryId: string) =>
      desktop.revealClipLibraryEntry({ entryId, gameId }),

    deleteScreenshot: (gameId: string, screenshotId: string) =>
      desktop.deleteScreenshot({ gameId, screenshotId }),
    revealScreenshotInFolder: (gameId: string, screenshotId: string) =>
      desktop.revealScreenshotInFolder({ gameId, screenshotId }),

    listCheatSets: (gameId: string) => desktop.listCheatSets({ gameId }),
    searchCheats: (libraryGameId: string) => desktop.searchCheats({ libraryGameId }),
    importCheatCandidate: (libraryGameId: string, candidateId: string) =>
      desktop.importCheatCandidate({ candidateId, libraryGameId }),
    // Takes the state wanted, not a toggle, so repeating the call asks for the same result.
    updateCheatSet: (gameId: string, cheatSetId: string, enabled: boolean) =>
      desktop.updateCheatSet({ cheatSetId, enabled, gameId }),
    deleteCheatSet: (gameId: string, cheatSetId: string) =>
      desktop.deleteCheatSet({ cheatSetId, gameId }),

    // Importing goes by the requirement's id, while the three functions below take a record's id.
    // Both are strings, so a mix-up passes the type check.
    importBiosFile: (requirementId: string) => desktop.importBiosFile({ requirementId }),
    removeBiosFile: (recordId: string) => desktop.removeBiosFile({ recordId }),
    setActiveBiosFile: (recordId: string) => desktop.setActiveBiosFile({ recordId }),
    revealBiosFile: (recordId: string) => desktop.revealBiosFile({ recordId }),

    revealLibraryGameSource: (libraryGameId: string) =>
      desktop.revealLibraryGameSource({ libraryGameId }),
    revealDesktopBackup: (backupFilePath: string) =>
      desktop.revealDesktopBackup({ backupFilePath }),
    // The provider is fixed in this module, so callers don't name one.
    connectDesktopCloudBackup: () => desktop.connectDesktopCloudBackup(dropboxProvider),
    disconnectDesktopCloudBackup: () => desktop.disconnectDesktopCloudBackup(dropboxProvider),
    deleteDesktopCloudBackup: (remotePath: string) =>
      desktop.deleteDesktopCloudBackup({ ...dropboxProvider, remotePath }),
  };
}

/**
 * Derived from the function, so a wrapper added above becomes part of the type by itself.
 */
export type DesktopServices = ReturnType<typeof createDesktopServices>;

/**
 * The core comes from the platform argument but the platform id from the game. Nothing here
 * compares the two, so the caller has to pass the platform that belongs to the game.
 */
function createLoadRomPayload(game: LibraryGame, platform: PlatformDescriptor): LoadRomPayload {
  // A game without a preferred profile gets no coreGraphicsProfile key at all.
  const { graphicsProfile } = game.launchPreferences;
  return {
    ...(graphicsProfile && { coreGraphicsProfile: graphicsProfile }),
    coreId: platform.defaultCoreId,
    gameId: game.id,
    platformId: game.systemId,
    source: game.source,
    title: game.title,
  };
}
