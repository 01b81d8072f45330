/*
 * Follows the shared room, the pause menu, the runner and the lobby, and turns their changes into
 * toasts and into opening or closing the menu. pauseMirror picks the action from the combined
 * state, followPause carries it out, and explainStandstill then decides whether a lasting toast
 * must say why the picture stands. A menu opened or closed here comes back through the pauseMenu
 * subscription and runs followPause once more. netplay starts after the subscriptions are made, so
 * its first snapshot is followed too.
 */
import { findPauseSequence } from "../netplay/create-shared-room.ts";
import {
  resolvePersistentSyncToast,
  resolveStatusToast,
  syncToastKey,
  whereaboutsTexts,
} from "../netplay/room-toasts.ts";
import { canCoordinatePause, isGameplayActive, syncingToast } from "../pause-menu/shared-room.ts";
import type { DesktopToast } from "../toasts/toast-queue.ts";
import type { Application } from "./create-application.ts";

const standingStillToastKey = "desktop-multiplayer-standing-still";
/**
 * A stall shorter than two seconds passes without a word.
 */
const longestUnexplainedStallMs = 2000;

/** Tells how the room fares, and keeps the pause menu in step with everybody's. */
export function followRoom(application: Application): () => void {
  const { getActiveSession, lobby, netplay, pauseMenu, pauseMirror, room, runnerStatus, toasts } =
    application;

  const showWhile = (key: string, toast: DesktopToast | undefined) => {
    if (toast) toasts.showToast(toast);
    else toasts.dismissToastByKey(key);
  };
  const followPause = () => {
    const { snapshot } = netplay.store.getState();
    const { open, ownsPause } = pauseMenu.store.getState();
    const action = pauseMirror.follow({
      isGameplayActive: isGameplayActive(getActiveSession(), snapshot),
      menu: { open, ownsPause },
      pauseSequence: findPauseSequence(snapshot),
      phase: snapshot.phase,
      sessionEpoch: snapshot.room?.sessionEpoch,
    });
    if (action === "askForPause") room.requestSessionPauseForMenu();
    if (action === "open") pauseMenu.openMenu({ ownsPause: false });
    if (action === "close") pauseMenu.closeMenu();
    // Runs even when there was no action, since the toast depends on the same room, menu and
    // session state that led here.
    explainStandstill();
  };
  let isStallLong = false;
  let stallTimer: ReturnType<typeof setTimeout> | undefined;
  const followStall = (isStalled: boolean) => {
    if (isStalled) {
      // Further stalled snapshots keep the first timer, so the time counts from the start of the
      // stall: with snapshots at 0 and 1500 ms it fires at 2000 ms, not at 3500.
      stallTimer ??= setTimeout(() => {
        isStallLong = true;
        explainStandstill();
      }, longestUnexplainedStallMs);
    } else {
      clearTimeout(stallTimer);
      // Clearing the timeout leaves the old handle in the variable, and ??= would then never start
      // a timer for the next stall.
      stallTimer = undefined;
      isStallLong = false;
    }
  };
  /** The picture stands until the other player goes on, comes back, or joins. */
  const explainStandstill = () => {
    const { snapshot } = netplay.store.getState();
    // every() is true for an empty list, hence the length check below. For local player 0, holders
    // [1] count as the others' pause, while [0, 1] don't.
    const holders = snapshot.room?.pause?.holders ?? [];
    const isOthersPause =
      holders.length > 0 &&
      holders.every(({ playerIndex }) => playerIndex !== snapshot.localPlayerIndex);
    // To a guest the room looks so for a moment while joining.
    const isWaitingForGuest = snapshot.phase === "waitingForGuest" && snapshot.role === "host";
    const isWaiting = isWaitingForGuest || snapshot.phase === "recovering";
    const { status } = room.store.getState();
    // An open menu or a missing session suppresses the toast whatever the reason for the
    // standstill.
    const isUnexplained =
      (isOthersPause || isWaiting || isStallLong) &&
      !pauseMenu.store.getState().open &&
      getActiveSession();
    showWhile(
      standingStillToastKey,
      isUnexplained && status
        ? {
            dedupeKey: standingStillToastKey,
            message: status.message,
            persistent: true,
            title: status.title,
            tone: "violet",
          }
        : undefined,
    );
  };
  const isInLobby = () => {
    const { lobby: record, phase } = lobby.store.getState().snapshot;
    return record !== null && phase !== "closed";
  };
  /** A host who ends the application leaves the game first, then the lobby. */
  const correctWhereabouts = () => {
    if (isInLobby()) return;
    const shown = toasts.store.getState().toasts;
    // The toast is found by its text. Once it has been reworded, later lobby changes no longer
    // find it, so it is corrected once.
    const farewell = shown.find(({ message }) => message === whereaboutsTexts.lobby);
    if (farewell) toasts.showToast({ ...farewell, message: whereaboutsTexts.library });
  };

  const subscriptions = [
    lobby.store.subscribe(correctWhereabouts),
    netplay.store.subscribe(({ isOpening, snapshot }, before) => {
      if (snapshot === before.snapshot) return;
      const toast = resolveStatusToast(before.snapshot, snapshot, isInLobby());
      // Who asked for the room tells why there is none.
      if (toast && !(isOpening && snapshot.phase === "error")) toasts.showToast(toast);
      showWhile(syncToastKey, resolvePersistentSyncToast(snapshot));
      // The toast that asks to wait has served its purpose when a pause can be coordinated, or
      // when no gameplay is active that could be paused.
      if (canCoordinatePause(snapshot) || !isGameplayActive(getActiveSession(), snapshot)) {
        toasts.retireToast(syncingToast.dedupeKey);
      }
      // Must come before followPause, which ends in explainStandstill: that reads isStallLong, and
      // an old true would keep the toast up after the stall is over.
      followStall(snapshot.phase === "stalled");
      followPause();
    }),
    pauseMenu.store.subscribe(({ open, ownsPause }, before) => {
      if (open !== before.open || ownsPause !== before.ownsPause) followPause();
    }),
    runnerStatus.store.subscribe(({ runnerStatusSnapshot }, before) => {
      if (runnerStatusSnapshot !== before.runnerStatusSnapshot) followPause();
    }),
  ];
  netplay.start();
  return () => {
    // Stops a pending stall timer, which would otherwise still show a toast after the
    // subscriptions have ended.
    followStall(false);
    for (const end of subscriptions) end();
  };
}
