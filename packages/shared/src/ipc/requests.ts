/*
 * Declares the requests as a table of families, in which each entry ties a payload type to a reply
 * type. An entry is made by one of three helpers: `request` sends no payload, `requestWith` sends
 * exactly the one it is given, and `requestWithOptional` puts a default in place of a missing or
 * null one. At run time an entry holds nothing but `createPayload`; the reply lives only in the
 * types, so nothing here checks what a handler really returns. A call's arguments go through
 * `createPayload`, the handler takes the resulting payload, and its reply comes back to the page
 * as a promise.
 */
import type {
  DesktopServiceConfigurationSnapshot,
  DesktopUpdateCheckRequest,
  DesktopUpdateCheckResult,
} from "../account/index.ts";
import type {
  BackupExportRequest,
  BackupExportResult,
  BackupExportSummary,
  BackupImportReply,
  BackupImportRequest,
  BackupPreview,
  BackupPreviewRequest,
  BackupProgressSnapshot,
  CloudBackupProviderRequest,
  CloudBackupRemoteFileRequest,
  CloudBackupSnapshot,
} from "../backup/index.ts";
import type { DesktopBiosManagerSnapshot } from "../bios/index.ts";
import type { CheatCandidate, CheatSet, ManualCheatSetInput } from "../cheats/index.ts";
import type {
  ClipCaptureStatusSnapshot,
  ClipLibraryEntry,
  ClipLibraryEntryUpdate,
  DiscControlSnapshot,
  LoadRomPayload,
  NativeControllerMetadataSnapshot,
  RunnerCommandName,
  RunnerCommands,
  RunnerStatusSnapshot,
  SaveStateLibraryEntry,
  SaveStateLibraryEntryNotes,
  SaveStateSlot,
  SaveStateSlotId,
  SaveStateSlotRequest,
  SaveStateSlotsRequest,
  ScreenshotExportRequest,
  ScreenshotLibraryEntry,
  SessionRequest,
  SetInputStatePayload,
} from "../emulation/index.ts";
import type { DesktopFeedbackPayload, DesktopFeedbackSubmissionResult } from "../feedback/index.ts";
import type {
  DesktopControllerSettingsSnapshot as ControllerSettings,
  DesktopInputMappingProfile,
} from "../input/index.ts";
import type {
  DesktopLibraryImport,
  DesktopLibrarySnapshot as Library,
  LibraryDiscSetUpdatePayload,
  LibraryGameLaunchPreferencesUpdatePayload,
  LibraryGameMetadataPayload,
  LibraryGameSystemUpdatePayload,
  LibraryMetadataProgressSnapshot,
  MetadataResolutionResult,
} from "../library/index.ts";
import type {
  DesktopGamerTagAvailabilitySnapshot,
  DesktopGamerTagSnapshot,
  DesktopNetplayCreateLobbyRequest,
  DesktopNetplayCreateRoomRequest,
  DesktopNetplayInviteEmailRequest,
  DesktopNetplayJoinRoomRequest,
  DesktopNetplayStartingPoint,
  LobbyActivityKind,
  LobbyGameCandidate,
  DesktopNetplayLobbyStateSnapshot as LobbyState,
  NetplayLobbyPreview,
  NetplayLobbyReadinessStatus,
  NetplayPublicLobbySummary,
  DesktopNetplayStateSnapshot as RoomState,
} from "../netplay/index.ts";
import type { DesktopPreloadIssueReport, DesktopSentryPageConfig } from "../observability/index.ts";
import type {
  DesktopAppSettingsSnapshot as AppSettings,
  DesktopAudioVideoSettingsSnapshot as AudioVideoSettings,
} from "../settings/index.ts";
import type { DesktopWindowStateSnapshot } from "../window/index.ts";
import { request, requestWith, requestWithOptional } from "./request.ts";

/**
 * Looks the payload up in `RunnerCommands`, so that a request such as `setPlaybackSpeed` follows
 * the runner's command when its payload changes. The constraint on `Name` turns a misspelled
 * command into a compile error. Only the payload is taken from there: the reply is still stated in
 * the table, as `setDiscImage` does with its `DiscControlSnapshot`.
 */
type RunnerPayload<Name extends RunnerCommandName> = RunnerCommands[Name]["payload"];
/**
 * The lists of save states, screenshots and clips take this or null, with null as the default.
 * `listClipLibrary()` sends `[null]` and `listClipLibrary({ gameId: "a" })` sends `[{ gameId: "a"
 * }]`, so their handlers have to deal with null but not with undefined. `listCheatSets` has no
 * such default and needs a game.
 */
type GameRequest = { gameId: string };
/**
 * The property differs from that of `GameRequest`, so the compiler refuses one where the other is
 * due. The cheats use both: `listCheatSets` goes by `gameId`, while `searchCheats` and
 * `importCheatCandidate` go by `libraryGameId`. Where a request needs more, the further fields are
 * intersected with this type, which keeps the payload one flat object.
 */
type LibraryGameRequest = { libraryGameId: string };
/**
 * Serves the library of save states and that of clips alike. Both ids are plain strings, so the
 * compiler can't tell an entry of one library from an entry of the other; only the request that is
 * called decides where the id is looked up. The game's id has to come along even though the entry
 * has an id of its own.
 */
type EntryRequest = GameRequest & { entryId: string };
/**
 * Has its own name for the second id, so an `EntryRequest` doesn't fit here. Deleting and
 * revealing use this type, but `exportScreenshot` takes the imported `ScreenshotExportRequest`,
 * which a change here doesn't reach.
 */
type ScreenshotRequest = GameRequest & { screenshotId: string };
/**
 * Saving and loading a state go by session, and both reply with nothing, so a caller that shows
 * the slots has to ask `listSaveStates` again after a save. `deleteSaveState` takes the imported
 * `SaveStateSlotRequest` instead and replies with the slots itself.
 */
type SlotRequest = SessionRequest & { slotId: SaveStateSlotId };
/**
 * For what is done to a file that already has a record: removing it, making it the active one or
 * revealing it. The first two reply with a whole new snapshot, so the caller can replace the one
 * it holds; revealing replies with nothing.
 */
type BiosFileRequest = { recordId: string };
/**
 * Importing and replacing go by the requirement to be met, not by a record. The payload names no
 * file, so a handler has to find out by itself which file is meant.
 */
type BiosRequirementRequest = { requirementId: string };
/**
 * Shared by the check and the save, whose replies differ: the check gives an availability
 * snapshot, the save the tag's own snapshot. The type lets every string through, even an empty
 * one. Removing a tag is a request of its own, `clearDesktopGamerTag`, without a payload.
 */
type GamerTagRequest = { gamerTag: string };
/**
 * The code of a lobby, for joining or previewing it. The code of a room travels under another
 * name, `roomInviteCode`, in `publishDesktopNetplayLobbyGameRoom`, so the two can't be swapped
 * unnoticed.
 */
type InviteRequest = { inviteCode: string };
/**
 * Ties an action to one proposed game of the lobby: setting readiness, launching, publishing the
 * room and returning to the lobby. With the id in the payload, a handler can tell a call about an
 * earlier proposal from one about the present one. Each of these requests replies with the whole
 * lobby state.
 */
type ProposalRequest = { proposalId: string };
/**
 * Pausing and resuming a session need a reason. Leaving a room or a lobby takes a `Partial` of
 * this, which makes the reason optional but not the payload: the shortest call that compiles is
 * `leaveDesktopNetplayRoom({})`, since `requestWith` asks for one argument.
 */
type ReasonRequest = { reason: string };
/**
 * The reply of both artwork imports. Unlike most of the updates around them, these don't reply
 * with a `Library`, so the caller gets the address of the cover and no new list of games. The
 * address can't be null, which leaves a handler only a rejected promise to report that there is no
 * cover.
 */
type CoverAsset = { coverAssetUrl: string };
/**
 * The reply of the exports of save states, screenshots and clips. The path may be null in a reply
 * that is otherwise in order, so a caller has to check it before it shows or uses the path; a
 * rejected promise is a separate case.
 */
type ExportedFile = { filePath: string | null };

/**
 * Everything that the page can ask of the back end. The channel names, the page's functions and the
 * types of the handlers all come from this table.
 */
export const desktopIpcRequests = {
  runner: {
    getRunnerStatusSnapshot: request<RunnerStatusSnapshot>(),
    getNativeControllerMetadata: request<NativeControllerMetadataSnapshot>(),
    getDiscControlSnapshot: requestWith<SessionRequest, DiscControlSnapshot>(),
    /** Gives the id of the session that it has opened. */
    loadRom: requestWith<LoadRomPayload, string | undefined>(),
    closeRom: requestWith<SessionRequest, void>(),
    forceStopRunner: request<void>(),
    pause: requestWith<SessionRequest, void>(),
    resume: requestWith<SessionRequest, void>(),
    setAudioMuted: requestWith<RunnerPayload<"setAudioMuted">, void>(),
    setAudioSettings: requestWith<RunnerPayload<"setAudioSettings">, void>(),
    setDiscImage: requestWith<RunnerPayload<"setDiscImage">, DiscControlSnapshot>(),
    setHardwareRenderFrameRateLimit: requestWith<
      RunnerPayload<"setHardwareRenderFrameRateLimit">,
      void
    >(),
    setVideoPerformanceMode: requestWith<RunnerPayload<"setVideoPerformanceMode">, void>(),
    setInputState: requestWith<SetInputStatePayload, void>(),
    setPlaybackSpeed: requestWith<RunnerPayload<"setPlaybackSpeed">, void>(),
  },
  saveStates: {
    listSaveStates: requestWith<SaveStateSlotsRequest, SaveStateSlot[]>(),
    saveState: requestWith<SlotRequest, void>(),
    loadState: requestWith<SlotRequest, void>(),
    deleteSaveState: requestWith<SaveStateSlotRequest, SaveStateSlot[]>(),
    copySaveStateSlotToLibrary: requestWith<
      SaveStateSlotRequest & SaveStateLibraryEntryNotes,
      SaveStateLibraryEntry
    >(),
    listSaveStateLibrary: requestWithOptional<GameRequest | null, SaveStateLibraryEntry[]>(null),
    updateSaveStateLibraryEntry: requestWith<
      EntryRequest & SaveStateLibraryEntryNotes,
      SaveStateLibraryEntry
    >(),
    deleteSaveStateLibraryEntry: requestWith<EntryRequest, SaveStateLibraryEntry[]>(),
    exportSaveStateLibraryEntry: requestWith<
      EntryRequest & { gameTitle?: string | null },
      ExportedFile
    >(),
    importSaveStateLibraryEntry: request<{ entry: SaveStateLibraryEntry | null }>(),
    revealSaveStateLibraryEntry: requestWith<EntryRequest, void>(),
  },
  screenshots: {
    captureScreenshot: requestWith<SessionRequest, void>(),
    listScreenshots: requestWithOptional<GameRequest | null, ScreenshotLibraryEntry[]>(null),
    deleteScreenshot: requestWith<ScreenshotRequest, ScreenshotLibraryEntry[]>(),
    exportScreenshot: requestWith<ScreenshotExportRequest, ExportedFile>(),
    revealScreenshotInFolder: requestWith<ScreenshotRequest, void>(),
    openScreenshotsFolder: request<void>(),
  },
  clips: {
    getClipCaptureStatusSnapshot: request<ClipCaptureStatusSnapshot>(),
    saveReplayClip: requestWith<SessionRequest, { entry: ClipLibraryEntry | null }>(),
    startClipRecording: requestWith<SessionRequest, ClipCaptureStatusSnapshot>(),
    stopClipRecording: requestWith<SessionRequest, { entry: ClipLibraryEntry | null }>(),
    listClipLibrary: requestWithOptional<GameRequest | null, ClipLibraryEntry[]>(null),
    updateClipLibraryEntry: requestWith<ClipLibraryEntryUpdate, ClipLibraryEntry>(),
    deleteClipLibraryEntry: requestWith<EntryRequest, ClipLibraryEntry[]>(),
    exportClipLibraryEntry: requestWith<EntryRequest, ExportedFile>(),
    revealClipLibraryEntry: requestWith<EntryRequest, void>(),
    openClipsFolder: request<void>(),
  },
  library: {
    getLibrarySnapshot: request<Library>(),
    /** For a bridge that lacks the library whose changes it was sent. */
    getWholeLibrarySnapshot: request<Library>(),
    /** What else the back end has to do at its start waits for this. */
    reportLibraryShown: request<void>(),
    addImportedSources: request<DesktopLibraryImport>(),
    addImportedSourcePaths: requestWith<{ importedSourcePaths: string[] }, Library>(),
    removeImportedSource: requestWith<string, Library>(),
    addWatchFolder: request<Library>(),
    removeWatchFolder: requestWith<string, Library>(),
    deleteLibraryGame: requestWith<LibraryGameRequest, Library>(),
    revealLibraryGameSource: requestWith<LibraryGameRequest, void>(),
    updateLibraryGameMetadata: requestWith<LibraryGameMetadataPayload, Library>(),
    updateLibraryGameSystem: requestWith<LibraryGameSystemUpdatePayload, Library>(),
    updateLibraryGameLaunchPreferences: requestWith<
      LibraryGameLaunchPreferencesUpdatePayload,
      Library
    >(),
    updateLibraryGameDiscSet: requestWith<LibraryDiscSetUpdatePayload, Library>(),
    importArtworkAsset: requestWith<
      LibraryGameRequest & { sourceFilePath: string; sourceUrl?: string },
      CoverAsset
    >(),
    importArtworkAssetFromUrl: requestWith<
      LibraryGameRequest & { sourceUrl: string },
      CoverAsset
    >(),
  },
  metadata: {
    getLibraryMetadataEnrichmentProgress: request<LibraryMetadataProgressSnapshot>(),
    resolveLibraryGameMetadata: requestWith<
      LibraryGameRequest & { forceRefresh?: boolean },
      MetadataResolutionResult
    >(),
    refreshMissingLibraryGameMetadata: request<LibraryMetadataProgressSnapshot>(),
  },
  bios: {
    getBiosManagerSnapshot: request<DesktopBiosManagerSnapshot>(),
    importBiosFile: requestWith<BiosRequirementRequest, DesktopBiosManagerSnapshot>(),
    replaceBiosFile: requestWith<BiosRequirementRequest, DesktopBiosManagerSnapshot>(),
    removeBiosFile: requestWith<BiosFileRequest, DesktopBiosManagerSnapshot>(),
    setActiveBiosFile: requestWith<BiosFileRequest, DesktopBiosManagerSnapshot>(),
    revealBiosFile: requestWith<BiosFileRequest, void>(),
  },
  cheats: {
    listCheatSets: requestWith<GameRequest, CheatSet[]>(),
    searchCheats: requestWith<LibraryGameRequest, { candidates: CheatCandidate[] }>(),
    importCheatCandidate: requestWith<LibraryGameRequest & { candidateId: string }, CheatSet[]>(),
    saveManualCheatSet: requestWith<ManualCheatSetInput, CheatSet[]>(),
    updateCheatSet: requestWith<
      GameRequest & { cheatSetId: string; enabled: boolean },
      CheatSet[]
    >(),
    deleteCheatSet: requestWith<GameRequest & { cheatSetId: string }, CheatSet[]>(),
  },
  settings: {
    getAppSettings: request<AppSettings>(),
    saveAppSettings: requestWith<AppSettings, AppSettings>(),
    saveGameplaySettings: requestWith<AppSettings["gameplay"], AppSettings>(),
    saveClipSettings: requestWith<AppSettings["clips"], AppSettings>(),
    saveLibrarySettings: requestWith<AppSettings["library"], AppSettings>(),
    saveNetplaySettings: requestWith<AppSettings["netplay"], AppSettings>(),
    saveServiceSettings: requestWith<AppSettings["services"], AppSettings>(),
    getAudioVideoSettings: request<AudioVideoSettings>(),
    saveAudioVideoSettings: requestWith<AudioVideoSettings, AudioVideoSettings>(),
    saveAudioSettings: requestWith<AudioVideoSettings["audio"], AudioVideoSettings>(),
    saveVideoSettings: requestWith<AudioVideoSettings["video"], AudioVideoSettings>(),
    saveVoiceSettings: requestWith<AudioVideoSettings["voice"], AudioVideoSettings>(),
    getControllerSettings: request<ControllerSettings | null>(),
    saveControllerSettings: requestWith<ControllerSettings | null, ControllerSettings | null>(),
    getInputMappingProfile: request<DesktopInputMappingProfile | null>(),
    saveInputMappingProfile: requestWith<DesktopInputMappingProfile, DesktopInputMappingProfile>(),
  },
  gamerTag: {
    getDesktopGamerTag: request<DesktopGamerTagSnapshot>(),
    checkDesktopGamerTagAvailability: requestWith<
      GamerTagRequest,
      DesktopGamerTagAvailabilitySnapshot
    >(),
    saveDesktopGamerTag: requestWith<GamerTagRequest, DesktopGamerTagSnapshot>(),
    clearDesktopGamerTag: request<DesktopGamerTagSnapshot>(),
  },
  application: {
    getAppVersion: request<string>(),
    getDesktopServiceConfigurationSnapshot: request<DesktopServiceConfigurationSnapshot>(),
  },
  updateCheck: {
    checkDesktopUpdate: requestWith<DesktopUpdateCheckRequest, DesktopUpdateCheckResult>(),
  },
  feedback: {
    submitDesktopFeedback: requestWith<DesktopFeedbackPayload, DesktopFeedbackSubmissionResult>(),
  },
  window: {
    getWindowState: request<DesktopWindowStateSnapshot>(),
    closeWindow: request<void>(),
    /** Tells that the page works on a close request, however long that takes. */
    postponeWindowClose: request<void>(),
    minimizeWindow: request<void>(),
    toggleMaximizeWindow: request<DesktopWindowStateSnapshot>(),
  },
  backup: {
    getDesktopBackupExportSummary: request<BackupExportSummary>(),
    getDesktopBackupProgressSnapshot: request<BackupProgressSnapshot>(),
    exportDesktopBackup: requestWith<BackupExportRequest, BackupExportResult>(),
    previewDesktopBackup: requestWithOptional<BackupPreviewRequest, BackupPreview | null>({
      backupFilePath: null,
    }),
    importDesktopBackup: requestWith<BackupImportRequest, BackupImportReply>(),
    revealDesktopBackup: requestWith<{ backupFilePath: string }, void>(),
  },
  cloudBackup: {
    getDesktopCloudBackupSnapshot: request<CloudBackupSnapshot>(),
    connectDesktopCloudBackup: requestWith<CloudBackupProviderRequest, CloudBackupSnapshot>(),
    disconnectDesktopCloudBackup: requestWith<CloudBackupProviderRequest, CloudBackupSnapshot>(),
    deleteDesktopCloudBackup: requestWith<CloudBackupRemoteFileRequest, CloudBackupSnapshot>(),
  },
  netplay: {
    getDesktopNetplayStateSnapshot: request<RoomState>(),
    createDesktopNetplayRoom: requestWith<DesktopNetplayCreateRoomRequest, RoomState>(),
    joinDesktopNetplayRoom: requestWith<DesktopNetplayJoinRoomRequest, RoomState>(),
    leaveDesktopNetplayRoom: requestWith<Partial<ReasonRequest>, RoomState>(),
    requestDesktopNetplaySessionPause: requestWith<ReasonRequest, RoomState>(),
    requestDesktopNetplaySessionResume: requestWith<ReasonRequest, RoomState>(),
    emailDesktopNetplayInvite: requestWith<
      DesktopNetplayInviteEmailRequest,
      { acceptedAt: string | null }
    >(),
    getDesktopNetplayLobbyStateSnapshot: request<LobbyState>(),
    createDesktopNetplayLobby: requestWith<DesktopNetplayCreateLobbyRequest, LobbyState>(),
    joinDesktopNetplayLobby: requestWith<InviteRequest & { displayName?: string }, LobbyState>(),
    previewDesktopNetplayLobby: requestWith<InviteRequest, NetplayLobbyPreview>(),
    leaveDesktopNetplayLobby: requestWith<Partial<ReasonRequest>, LobbyState>(),
    selectDesktopNetplayLobbyGame: requestWith<{ game: LobbyGameCandidate }, LobbyState>(),
    selectDesktopNetplayLobbyLibraryGame: requestWith<
      LibraryGameRequest & {
        /**
         * May be left out, and the handler then sees undefined, as no default is filled in here.
         * This request names the game only by its id in the library, whereas
         * `selectDesktopNetplayLobbyGame` carries the whole candidate.
         */
        startingPoint?: DesktopNetplayStartingPoint;
        /**
         * Can be missing, null or a string, so a handler should test for both undefined and null.
         * The type doesn't tie it to `startingPoint`: a label without a starting point compiles
         * too.
         */
        startStateLabel?: string | null;
      },
      LobbyState
    >(),
    setDesktopNetplayLobbyGameReadiness: requestWith<
      ProposalRequest & { detail: string | null; status: NetplayLobbyReadinessStatus },
      LobbyState
    >(),
    launchDesktopNetplayLobbyGame: requestWith<ProposalRequest, LobbyState>(),
    publishDesktopNetplayLobbyGameRoom: requestWith<
      ProposalRequest & { roomInviteCode: string },
      LobbyState
    >(),
    returnDesktopNetplayLobbyToLobby: requestWith<ProposalRequest, LobbyState>(),
    sendDesktopNetplayLobbyChat: requestWith<{ body: string }, LobbyState>(),
    refreshDesktopNetplayLobbyVoiceToken: request<LobbyState>(),
    reportDesktopNetplayLobbyActivity: requestWith<{ kind: LobbyActivityKind }, LobbyState>(),
    listPublicDesktopNetplayLobbies: request<NetplayPublicLobbySummary[]>(),
    startDesktopNetplayPublicLobbyDirectory: request<void>(),
    stopDesktopNetplayPublicLobbyDirectory: request<void>(),
  },
  crashReporting: {
    getDesktopSentryConfiguration: request<DesktopSentryPageConfig>(),
    reportDesktopPreloadIssue: requestWith<DesktopPreloadIssueReport, void>(),
  },
};

/**
 * Taken from the value, which is why the table has no type annotation: one with plain string keys
 * would lose the exact names and the types of each entry. An entry `restartRom:
 * requestWith<SessionRequest, void>()` under `runner` would give the channel
 * "retrovane:restart-rom" and a page function that returns `Promise<void>`, and the handlers of
 * `runner` wouldn't compile until they had a `restartRom`. To keep a request from the page, its
 * key also has to go into `bridgeOnlyRequestKeys`.
 */
export type DesktopIpcRequests = typeof desktopIpcRequests;
/**
 * Families only group the handlers. Moving an entry to another family leaves its channel and its
 * page function as they are, but another set of handlers then has to supply it. The same key in
 * two families would give both requests one channel.
 */
export type DesktopIpcFamily = keyof DesktopIpcRequests;
