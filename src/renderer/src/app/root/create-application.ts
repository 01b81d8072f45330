/*
 * Wires all parts of the page together by hand and returns them as one object. The parts don't
 * import each other's instances: each gets the services, functions and neighbours it needs through
 * its constructor. Where two parts need each other, the earlier one gets an arrow function that
 * looks up the later one when called. Such a function must not run before the later constant is
 * set, or it throws a ReferenceError. Current state, such as the session or the home model, is
 * likewise read from its store at the moment of the call.
 */
import type { RetrovaneDesktopApi } from "@retrovane/shared/ipc";
import {
  defaultDesktopAppSettingsSnapshot,
  defaultDesktopAudioVideoSettingsSnapshot,
  desktopGameSpeeds,
} from "@retrovane/shared/settings";
import { isDialogOpen, isKeyTakenByLayer } from "../../ui-kit/index.ts";
import { Backups } from "../backups/backups.ts";
import { ControllerSettings } from "../controller-settings/controller-settings.ts";
import { createControllerSettingsChanger } from "../controllers/change-controller-settings.ts";
import { ControllerAssignments } from "../controllers/controller-assignments.ts";
import { ControllerInputProfile } from "../controllers/controller-input-profile.ts";
import { BrowserControllerRepository } from "../controllers/controller-repository.ts";
import { TemporaryCoreMappings } from "../controllers/temporary-core-mappings.ts";
import { RomSettingsDialog } from "../game-settings/rom-settings-dialog.ts";
import { createNeutralEmulatorInputState } from "../gameplay-input/emulator-input-state.ts";
import { readConnectedPads } from "../gameplay-input/gamepads.ts";
import { GameplayInput } from "../gameplay-input/gameplay-input.ts";
import { PadCapture } from "../gameplay-input/pad-capture.ts";
import { PointerInput } from "../gameplay-input/pointer-input.ts";
import { DesktopHome } from "../home/desktop-home.ts";
import { loadDesktopHomeModel } from "../home/load-home-model.ts";
import { Library } from "../library/library.ts";
import { LibraryView } from "../library/library-view.ts";
import { Lobby } from "../lobby/lobby.ts";
import { LobbyLaunchBridge } from "../lobby/lobby-launch-bridge.ts";
import { LobbyUi } from "../lobby/lobby-ui.ts";
import { PublicLobbyDirectory } from "../lobby/public-lobby-directory.ts";
import { createMediaLibraries } from "../media/create-media-libraries.ts";
import { createSharedRoom } from "../netplay/create-shared-room.ts";
import { GamerTagGate } from "../netplay/gamer-tag-gate.ts";
import { executeMultiplayerIntent, MultiplayerEntry } from "../netplay/multiplayer-entry.ts";
import { Netplay } from "../netplay/netplay.ts";
import { PauseMirror } from "../netplay/pause-mirror.ts";
import { DesktopModals } from "../overlays/desktop-modals.ts";
import { PanelActions } from "../pause-menu/panels/panel-actions.ts";
import { createPanelKeys } from "../pause-menu/panels/panel-keys.ts";
import { PauseMenu } from "../pause-menu/pause-menu.ts";
import { PauseMenuActions } from "../pause-menu/pause-menu-actions.ts";
import { createBlockedActionToast, isGameplayActive } from "../pause-menu/shared-room.ts";
import { createPresentationFrameRate } from "../player/frames/presentation-frame-rate.ts";
import {
  createRunnerStatusController,
  selectActiveSession,
} from "../player/frames/runner-status.ts";
import { createDesktopServices } from "../services/desktop-services.ts";
import { pageStorage } from "../services/page-storage.ts";
import { Cheats } from "../session/cheats.ts";
import { DiscControl } from "../session/disc-control.ts";
import { EmulatorSession } from "../session/emulator-session.ts";
import { IntervalAutosave } from "../session/interval-autosave.ts";
import { PlaybackSpeed } from "../session/playback-speed.ts";
import { SaveStates } from "../session/save-states.ts";
import { AudioVideo } from "../settings/audio-video.ts";
import { createSettingsScreens } from "../settings/create-settings-screens.ts";
import { SavedSettings } from "../settings/saved-settings.ts";
import { WindowControls } from "../title-bar/window-controls.ts";
import { createToastQueue } from "../toasts/toast-queue.ts";
import { DesktopUpdates } from "../updates/desktop-updates.ts";
import { Voice } from "../voice/voice.ts";

/**
 * Derived from the returned object, so a part added there is part of the type at once.
 */
export type Application = ReturnType<typeof createApplication>;

/** Builds what the page knows and does, each part once, in the order in which they need each other. */
export function createApplication(desktop: RetrovaneDesktopApi) {
  const services = createDesktopServices(desktop);
  const toasts = createToastQueue();
  const { retireToast, showToast } = toasts;
  const { loadAppSettings } = services;

  // Each key under `save` is a section with its own service call, and an update names its section,
  // as the gamer tag gate does below with "netplay". The defaults are a shallow copy: replacing a
  // section leaves the shared constant alone, but nested objects are still the same ones.
  const appSettings = new SavedSettings({
    defaults: { ...defaultDesktopAppSettingsSnapshot },
    load: loadAppSettings,
    save: {
      clips: services.saveClipSettings,
      gameplay: services.saveGameplaySettings,
      library: services.saveLibrarySettings,
      netplay: services.saveNetplaySettings,
      services: services.saveServiceSettings,
    },
  });
  // Own entries come after the spread here and in the parts below, so they win over a service of
  // the same name. Moving the spread to the end would reverse that.
  const audioVideo = new AudioVideo({
    ...services,
    settings: new SavedSettings({
      defaults: { ...defaultDesktopAudioVideoSettingsSnapshot },
      load: services.loadAudioVideoSettings,
      save: {
        audio: services.saveAudioSettings,
        video: services.saveVideoSettings,
        voice: services.saveVoiceSettings,
      },
    }),
    showToast,
  });

  // Needs audioVideo to exist already, since its reset function is read here and not at the time
  // of the call.
  const runnerStatus = createRunnerStatusController({
    onFrameSessionChanged: audioVideo.resetSessionOverrides,
    runnerStatusEvents: services,
  });
  // Looks the session up anew on each call. Callers should keep this function rather than its
  // result, which is outdated once the game changes.
  const getActiveSession = () => selectActiveSession(runnerStatus.store.getState());
  const frameRate = createPresentationFrameRate();

  const media = createMediaLibraries({
    getActiveSession,
    // `home` is built further down, so only a call after that point works.
    getHome: () => home.store.getState().desktopHomeModel,
    retireToast,
    services,
    showToast,
  });
  const { clips, screenshots } = media;

  // The common base for parts that act on the running game. The menu's own base, `inMenu`, extends
  // it below.
  const inSession = { ...services, getActiveSession, showToast };
  const pauseMenu = new PauseMenu();

  const netplay = new Netplay({ ...services, showToast });
  const lobby = new Lobby({
    ...services,
    getVoiceMode: () => audioVideo.settings.current.voice.mode,
    showToast,
    writeToClipboard: (text) => navigator.clipboard.writeText(text),
  });
  const publicLobbies = new PublicLobbyDirectory(services);
  const gamerTagGate = new GamerTagGate({
    ...services,
    executeMultiplayerIntent: (intent) => executeMultiplayerIntent(lobby, intent),
    // Asks the service each time instead of using the copy that appSettings holds, whereas saving
    // does go through appSettings.
    loadLocalTag: async () => (await loadAppSettings()).netplay.gamerTag,
    saveLocalTag: (gamerTag) => appSettings.update("netplay", { gamerTag }),
    showToast,
  });
  const voice = new Voice({
    getSettings: () => audioVideo.settings.current.voice,
    // The dynamic import keeps the voice library out of the startup code. It's fetched at the
    // first call, and later calls get the same module.
    loadClient: () => import("livekit-client"),
    refreshLobbyVoiceToken: services.refreshDesktopNetplayLobbyVoiceToken,
    retireToast,
    showToast,
  });
  const pauseMirror = new PauseMirror();
  const room = createSharedRoom({ frameRate, netplay, pauseMirror, voice });
  const isInRoom = () => isGameplayActive(getActiveSession(), room.store.getState());
  // Returns a guarded version of an action. The room is checked when the action is triggered, not
  // when it's wired up: "Quick Load" shows the blocked toast while a shared game is on and loads
  // as usual once that is over.
  const refuseInRoom = (action: string, run: () => void) => () => {
    if (isInRoom()) showToast(createBlockedActionToast(action));
    else run();
  };

  const saveStates = new SaveStates({
    ...inSession,
    // pauseMenuActions needs saveStates in its constructor, so the way back has to be an arrow
    // function. The same goes for the cheats.
    prepareSaveStatesPanel: () => pauseMenuActions.preparePanel("saveStates"),
  });
  const intervalAutosave = new IntervalAutosave({
    getActiveSession,
    loadAppSettings,
    saveStates,
    showToast,
  });
  const cheats = new Cheats({
    ...inSession,
    prepareCheatsPanel: () => pauseMenuActions.preparePanel("cheats"),
  });
  const discControl = new DiscControl({
    ...inSession,
    openDiscControlPanel: () => pauseMenu.openPanel("disc"),
  });
  const playbackSpeed = new PlaybackSpeed({
    ...inSession,
    // Passes on the speed's place in the list: 0 for the first entry, and -1 for a speed that
    // isn't in it.
    openPlaybackSpeedPanel: (speed) =>
      pauseMenu.openPanel("speed", desktopGameSpeeds.indexOf(speed)),
  });

  // The repository asks which player a pad belongs to, but gameplayInput is among the last parts
  // to be built. Controllers must therefore not be looked up while this function is still running.
  const controllerRepository = new BrowserControllerRepository(
    services.getNativeControllerMetadata,
    (id) => gameplayInput.getPlayerOfPad(id),
  );
  const temporaryCoreMappings = new TemporaryCoreMappings(getActiveSession);
  const controllers = new ControllerInputProfile({
    dismissToastByKey: toasts.dismissToastByKey,
    // Null stands for no running game.
    getActivePlatformId: () => getActiveSession()?.platformId ?? null,
    loadControllerSettings: services.loadControllerSettings,
    loadControllerState: () => controllerRepository.loadControllerState(),
    loadInputMappingProfile: services.loadInputMappingProfile,
    retireToast,
    showToast,
  });

  const home = new DesktopHome({
    // The model is put together from the services plus the controllers and the runner status known
    // at that moment, so each load can give a different result.
    loadDesktopHomeModel: () =>
      loadDesktopHomeModel({
        ...services,
        getConnectedControllers: () => controllers.store.getState().connectedControllers,
        getRunnerStatus: () => runnerStatus.store.getState().runnerStatusSnapshot,
      }),
    showToast,
  });
  // Gets home.refreshDesktopHomeModel as a bare function, as do the settings screens and the
  // backups. It has to keep working without `this`, and so do the other methods passed on in this
  // way.
  const library = new Library({
    ...services,
    forgetLaunchError: () => session.forgetLaunchError(),
    localStorage: pageStorage,
    refreshDesktopHomeModel: home.refreshDesktopHomeModel,
    showToast,
  });
  const romSettings = new RomSettingsDialog({
    // Gives an empty list until the home model has loaded, so the dialog needn't tell the two
    // cases apart.
    getLibraryGames: () => home.store.getState().desktopHomeModel?.libraryGames ?? [],
    getLibrarySnapshot: services.getLibrarySnapshot,
    library,
    listGameScreenshots: screenshots.listGameScreenshots,
    showToast,
  });
  const modals = new DesktopModals({
    addImportedSources: library.addImportedSources,
    addWatchFolder: library.addWatchFolder,
    storage: pageStorage,
  });
  const updates = new DesktopUpdates({ ...services, storage: pageStorage });
  const multiplayer = new MultiplayerEntry({ gamerTagGate, lobby, showToast, updates });

  const settingsScreens = createSettingsScreens({
    appSettings,
    refreshDesktopHomeModel: home.refreshDesktopHomeModel,
    services,
    showToast,
  });
  const backups = new Backups({
    ...services,
    // window.confirm blocks the page until the user has answered.
    confirm: (question) => window.confirm(question),
    dialog: settingsScreens.settingsDialog,
    onLibraryChanged: home.refreshDesktopHomeModel,
    // The three refreshes run side by side. If one fails, the promise rejects at once while the
    // others carry on.
    refreshSettings: () =>
      Promise.all([
        appSettings.refresh(),
        audioVideo.refreshAudioVideoSettings(),
        controllers.refreshInputMappingProfile(),
      ]),
  });
  const session = new EmulatorSession({
    ...services,
    createNeutralInputState: createNeutralEmulatorInputState,
    getActiveSession,
    getLibrary: () => home.store.getState().desktopHomeModel,
    // A clip counts as being written in two cases: a capture is still pending, or a manual
    // recording is running. Checking only one would miss the other.
    isWritingClip: () => {
      const { capturePending, status } = clips.store.getState();
      return capturePending || status.manualRecordingActive;
    },
    // Calling through an arrow function keeps saveStates as `this`, which handing over the bare
    // method wouldn't do by itself.
    protectAutosaveOf: (gameId) => saveStates.protectAutosaveOf(gameId),
    refreshRunnerStatusSnapshot: runnerStatus.refreshRunnerStatusSnapshot,
    runtimePlatform: desktop.platform,
    saveExitAutosaveIfNeeded: saveStates.saveExitAutosaveIfNeeded,
    showToast,
    updatePlaybackSpeed: playbackSpeed.syncPlaybackSpeed,
  });

  const lobbyLaunchBridge = new LobbyLaunchBridge({
    getActiveSession,
    isPageHidden: () => document.hidden,
    lobby,
    netplay,
    runnerStatus,
    session,
    showToast,
  });

  // Gives undefined both when no game has this id and when the home model hasn't loaded yet.
  const findLibraryGame = (gameId: string) =>
    home.store.getState().desktopHomeModel?.libraryGames.find(({ id }) => id === gameId);
  const libraryView = new LibraryView({
    findLibraryGame,
    platform: desktop.platform,
    playLibraryGame: session.playLibraryGame,
  });

  // Shared by the two parts that change controller settings, so both go through the same changer,
  // which is given a way to refresh the input profile.
  const inControllers = {
    changeControllerSettings: createControllerSettingsChanger({
      ...services,
      refresh: () => controllers.refreshInputMappingProfile(),
    }),
    getConnectedControllers: () => controllers.store.getState().connectedControllers,
  };
  const controllerAssignments = new ControllerAssignments({
    ...inControllers,
    getControllerSettings: () => controllers.store.getState().controllerSettings,
    showToast,
  });
  const controllerSettings = new ControllerSettings({
    ...inControllers,
    loadControllerSettings: services.loadControllerSettings,
  });
  const inMenu = {
    ...inSession,
    audioVideo,
    cheats,
    discControl,
    pauseMenu,
    playbackSpeed,
    room,
    saveStates,
  };
  const panelActions = new PanelActions({
    ...inMenu,
    getLibraryGame: findLibraryGame,
    updateLibraryGameLaunchPreferences: library.updateLibraryGameLaunchPreferences,
  });
  // Bundles what the panels' keys need. It's read only when getPanelKeys is called, which then
  // builds the keys for that panel and session.
  const panelKeys = { ...inMenu, controllerAssignments, controllers, panelActions };
  // With this constant set, the panel callbacks given earlier to saveStates and cheats can be
  // called.
  const pauseMenuActions = new PauseMenuActions({
    ...inMenu,
    isDialogOpen,
    getPanelKeys: (panelId, activeSession) => createPanelKeys(panelId, activeSession, panelKeys),
    refreshControllerState: controllers.refreshControllerState,
    screenshots,
    session,
  });

  const padCapture = new PadCapture();
  const pointerInput = new PointerInput();
  // Has to come after pauseMenuActions, whose methods are read right here. Among the shortcuts,
  // quick save, quick load and the cheats panel are refused in a shared room; the others, such as
  // screenshots and clips, are passed on without that guard.
  const gameplayInput = new GameplayInput({
    isKeyTaken: isKeyTakenByLayer,
    isPauseMenuVisible: pauseMenuActions.isMenuVisible,
    onPressedMenuActions: pauseMenuActions.dispatchPressedMenuActions,
    padCapture,
    readPads: readConnectedPads,
    readPointerState: pointerInput.readPointerState,
    setEmulatorInputState: services.setEmulatorInputState,
    setVoicePushToTalkHeld: voice.setPushToTalkHeld,
    shortcutHandlers: {
      captureScreenshot: screenshots.captureScreenshot,
      loadQuickState: refuseInRoom("Quick Load", saveStates.loadQuickStateForActiveSession),
      openCheatsPanel: refuseInRoom("Cheats", cheats.openCheatsPanel),
      openPauseMenu: pauseMenuActions.openPauseMenu,
      saveQuickState: refuseInRoom("Quick Save", saveStates.saveQuickStateForActiveSession),
      saveReplayClip: clips.saveReplayClip,
      setRuntimeShaderPreset: audioVideo.setRuntimeShaderPreset,
      toggleAudioMuted: audioVideo.toggleAudioMuted,
      toggleClipRecording: clips.toggleRecording,
      toggleDefaultShaderPreset: audioVideo.toggleDefaultShaderPreset,
    },
    showToast,
  });

  // The media libraries and settings screens are spread first, so a part listed by name below
  // would replace one of theirs with the same name.
  return {
    ...media,
    ...settingsScreens,
    appSettings,
    audioVideo,
    backups,
    /** Who plays with others leaves them first. Gives whether the window may go. */
    async beforeWindowClose(): Promise<boolean> {
      // Outside a room the session decides, and its answer can keep the window open. In a room the
      // answer is true, but only once leaving has finished; if leaving fails, the promise rejects
      // instead.
      if (!isInRoom()) return session.beforeWindowClose();
      await netplay.leaveRoom("appClosing");
      return true;
    },
    cheats,
    // In a room the session id plays no role, because the game ends by leaving the room. Otherwise
    // exactly the named session is closed.
    closeGame: (sessionId: string): Promise<void> =>
      isInRoom() ? netplay.leaveRoom("gameClosed") : session.closeSession(sessionId),
    controllerAssignments,
    controllerSettings,
    controllers,
    discControl,
    frameRate,
    gameplayInput,
    gamerTagGate,
    getActiveSession,
    home,
    intervalAutosave,
    library,
    libraryView,
    lobby,
    lobbyLaunchBridge,
    lobbyUi: new LobbyUi(),
    modals,
    multiplayer,
    netplay,
    padCapture,
    panelActions,
    pauseMenu,
    pauseMenuActions,
    pauseMirror,
    playbackSpeed,
    pointerInput,
    publicLobbies,
    romSettings,
    room,
    runnerStatus,
    runtimeTarget: { arch: desktop.architecture, platform: desktop.platform },
    saveStates,
    services,
    session,
    temporaryCoreMappings,
    toasts,
    updates,
    voice,
    windowControls: new WindowControls(services),
  };
}
