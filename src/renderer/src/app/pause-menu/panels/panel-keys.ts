/*
 * Turns the actions pressed in an open pause menu panel into calls on the session, the settings
 * and the panel selection. The row and action index are read from the pause menu store once; the
 * builder for the asked panel then reads its own data and returns handlers that close over all of
 * it. A set of keys therefore describes one moment: after a press has moved the selection or
 * changed a setting, a new set has to be built, as the dispatcher in pause-menu-actions.ts does
 * for samples that reach a panel.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { MenuActionId } from "@retrovane/shared/input";
import { desktopGameSpeeds } from "@retrovane/shared/settings";
import { clamp } from "../../../ui-kit/index.ts";
import type { ControllerAssignments } from "../../controllers/controller-assignments.ts";
import type { ControllerInputProfile } from "../../controllers/controller-input-profile.ts";
import type { Cheats } from "../../session/cheats.ts";
import type { DiscControl } from "../../session/disc-control.ts";
import type { SaveStates } from "../../session/save-states.ts";
import type { AudioVideo } from "../../settings/audio-video.ts";
import type { PauseMenu } from "../pause-menu.ts";
import {
  cheatSetPanelActionIds,
  type PauseMenuPanelId,
  saveStatePanelActionIds,
} from "../pause-menu-items.ts";
import type { SharedRoom } from "../shared-room.ts";
import { createCheatPanelRows } from "./cheat-rows.ts";
import { isInserted, listChangeableDiscs } from "./disc-rows.ts";
import type { PanelActions } from "./panel-actions.ts";
import {
  createControllerAssignmentOptions,
  createPlayerRows,
  resolveNextControllerAssignmentValue,
} from "./player-controllers.ts";

/** What each key does in a panel. Of keys pressed together the first one counts. */
export type PanelKeys = Partial<Record<MenuActionId, () => unknown>>;

export interface PanelKeysDependencies {
  audioVideo: AudioVideo;
  cheats: Cheats;
  controllerAssignments: ControllerAssignments;
  controllers: ControllerInputProfile;
  discControl: DiscControl;
  panelActions: PanelActions;
  pauseMenu: PauseMenu;
  room: SharedRoom;
  saveStates: SaveStates;
}

/**
 * On the 0 to 100 scale that voice output is clamped to: a step up from 98 asks for 103 and ends
 * at 100.
 */
const volumeStep = 5;

export function createPanelKeys(
  panelId: PauseMenuPanelId,
  session: RunnerActiveSession,
  dependencies: PanelKeysDependencies,
): PanelKeys {
  const {
    audioVideo,
    cheats,
    controllerAssignments,
    controllers,
    discControl,
    panelActions,
    pauseMenu,
    room,
    saveStates,
  } = dependencies;
  const { panelActionIndex, panelSelectionIndex: row } = pauseMenu.store.getState();
  // The row count goes along with the move, since it differs by panel. Spread first into a panel's
  // keys, up and down win over the other keys of the same sample.
  const moveOver = (rowCount: number) => ({
    up: () => pauseMenu.movePanelSelection(-1, rowCount),
    down: () => pauseMenu.movePanelSelection(1, rowCount),
  });

  // Functions, so that only the asked panel reads its stores.
  const panels: Record<PauseMenuPanelId, () => PanelKeys> = {
    saveStates() {
      const { saveStateSlots } = saveStates.store.getState();
      const actionCount = saveStatePanelActionIds.length;
      // The remainder keeps the index within the four actions: 5 % 4 = 1 is load. A negative index
      // finds nothing and falls back to save.
      const actionId = saveStatePanelActionIds[panelActionIndex % actionCount] ?? "save";
      const slot = saveStateSlots[row];
      return {
        ...moveOver(saveStateSlots.length),
        left: () => pauseMenu.movePanelAction(-1, actionCount),
        right: () => pauseMenu.movePanelAction(1, actionCount),
        confirm: () => slot && panelActions.runSaveStateAction(actionId, slot),
      };
    },
    speed() {
      const { down, up } = moveOver(desktopGameSpeeds.length);
      const speed = desktopGameSpeeds[row];
      return {
        up,
        left: up,
        down,
        right: down,
        confirm: () => speed && panelActions.selectPlaybackSpeed(speed),
      };
    },
    cheats() {
      const rows = createCheatPanelRows(cheats.store.getState());
      const selected = rows[row];
      const actionCount = cheatSetPanelActionIds.length;
      const actionId = cheatSetPanelActionIds[panelActionIndex % actionCount];
      // Only a saved cheat set has actions to move between; on other kinds of row left and right
      // do nothing.
      const moveAction = (step: 1 | -1) => () =>
        selected?.kind === "cheatSet" && pauseMenu.movePanelAction(step, actionCount);
      return {
        ...moveOver(rows.length),
        left: moveAction(-1),
        right: moveAction(1),
        confirm: () => selected && panelActions.runCheatAction(selected, actionId),
      };
    },
    controllers() {
      const { connectedControllers } = controllers.store.getState();
      const settings = controllerAssignments.readSettings();
      const players = createPlayerRows(session.platformId, settings, connectedControllers);
      // The row may lie beyond the last player: row 3 with two players takes index 1. Without
      // players the index is -1, which finds nobody, and the panel has no keys.
      const player = players[Math.min(row, players.length - 1)];
      if (!player) return {};
      const { controllerId, hasKeyboard, playerIndex } = player;
      const options = createControllerAssignmentOptions(connectedControllers);
      const change = (direction: 1 | -1) => () => {
        const nextId = resolveNextControllerAssignmentValue(controllerId, direction, options);
        // With no controller connected there is no next id, and the assignment stays as it was.
        if (nextId) controllerAssignments.assignPlayerController(playerIndex, nextId);
      };
      return {
        ...moveOver(players.length),
        left: change(-1),
        right: change(1),
        confirm: change(1),
        secondary: () => controllerAssignments.assignKeyboardBackup(playerIndex, !hasKeyboard),
      };
    },
    audio() {
      const { audio, voice } = audioVideo.settings.current;
      const { voiceRoomAvailable } = room.store.getState();
      // Rows are told apart by position: 0 is game volume, 1 the mute switch, 2 voice volume. On
      // row 1 left and right change nothing.
      const adjust = (direction: 1 | -1) => () => {
        const change = direction * volumeStep;
        if (row === 0) audioVideo.setEmulatorVolume(audio.emulatorVolume + change);
        if (row === 2) {
          audioVideo.setVoiceSettings({ outputVolume: clamp(voice.outputVolume + change, 0, 100) });
        }
      };
      return {
        ...moveOver(voiceRoomAvailable ? 3 : 2),
        left: adjust(-1),
        right: adjust(1),
        confirm: () => row === 1 && audioVideo.setAudioMuted(!audio.startMuted),
      };
    },
    video() {
      const rows = panelActions.listVideoRows(session);
      const { isSwitch = false, options = [] } = rows[row] ?? {};
      const current = Math.max(
        0,
        options.findIndex(({ isCurrent }) => isCurrent),
      );
      // Wraps both ways. With three options, left from 0 gives -1 % 3 = -1, which at() takes as
      // the last; right from 2 gives 3 % 3 = 0. A switch doesn't step: left is index 0 and right
      // index 1 whatever is current, and confirm flips it.
      const choose = (index: number) => () => options.at(index % options.length)?.choose();
      return {
        ...moveOver(rows.length),
        left: choose(isSwitch ? 0 : current - 1),
        right: choose(isSwitch ? 1 : current + 1),
        confirm: choose(current + 1),
      };
    },
    disc() {
      const { discControlSnapshot: snapshot } = discControl.store.getState();
      const discs = listChangeableDiscs(snapshot);
      // Row 0 opens the disc control again, so the discs start at row 1: row 2 is discs[1].
      const disc = discs[row - 1];
      return {
        ...moveOver(1 + discs.length),
        confirm() {
          // A disc that is already inserted isn't selected again.
          if (row === 0) discControl.openDiscControlPanel();
          else if (snapshot && disc && !isInserted(snapshot, disc)) {
            panelActions.selectDiscImage(disc.imageIndex);
          }
        },
      };
    },
  };
  return panels[panelId]();
}
