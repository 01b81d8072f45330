/*
 * Turns changes in the lobby, its UI store and the audio and video settings into toasts, mute
 * lists and voice preferences. The listeners compare the new state with the one before, so that a
 * change elsewhere in a store does little or nothing. They are in place before the lobby and the
 * launch bridge start, so the first changes those cause are seen. The returned function ends the
 * subscriptions but stops neither the lobby nor the bridge.
 */
import { keepIfEqual } from "@retrovane/shared/equality";
import type { NetplayLobby, NetplayTransferProgress } from "@retrovane/shared/netplay";
import { createLobbyVoiceParticipantIdentity } from "../lobby/lobby-players.ts";
import { lobbyTransferToastKey, resolveLobbyTransferToast } from "../lobby/lobby-toasts.ts";
import type { Application } from "./create-application.ts";

/** Tells what happens in the lobby. */
export function followLobby(application: Application): () => void {
  const { audioVideo, home, lobby, lobbyLaunchBridge, lobbyUi } = application;
  const { publicLobbies, toasts, voice } = application;

  // The progress last told, or null while no transfer should be shown. Without it, unrelated lobby
  // changes would show the same toast again.
  let announcedProgress: NetplayTransferProgress | null = null;
  const announceTransfer = () => {
    const { modalOpen, snapshot } = lobby.store.getState();
    const before = announcedProgress;
    // The lobby's window shows it by itself, and the toast would lie over the chat.
    announcedProgress = keepIfEqual(before, modalOpen ? null : snapshot.transferProgress);
    if (announcedProgress === before) return;
    // Opening the lobby's window turns the progress into null, which dismisses the toast; closing
    // it with a transfer under way shows it again.
    const toast = announcedProgress && resolveLobbyTransferToast(snapshot);
    if (toast) toasts.showToast(toast);
    else toasts.dismissToastByKey(lobbyTransferToastKey);
  };
  const showSelectedTitle = () => {
    const { selectedLocalLibraryGameId } = lobby.store.getState().snapshot;
    const { libraryGames = [] } = home.store.getState().desktopHomeModel ?? {};
    const game = libraryGames.find(({ id }) => id === selectedLocalLibraryGameId);
    // If the game isn't in the library, or the home model hasn't loaded, the search text stays as
    // it was.
    if (game) lobbyUi.setGameSearchQuery(game.title);
  };
  const announceEnd = () => {
    const { errorMessage } = lobby.store.getState().snapshot;
    // Who leaves knows why.
    if (!errorMessage) return;
    toasts.showToast({ message: errorMessage, title: "Lobby closed", tone: "default" });
  };

  const announceProblem = () => {
    const { connected, errorMessage } = lobby.store.getState().snapshot;
    if (!connected || !errorMessage) return;
    toasts.showToast({ message: errorMessage, title: "Lobby problem", tone: "danger" });
  };

  const subscriptions = [
    lobby.store.subscribe(({ modalOpen, snapshot }, before) => {
      // A closed lobby counts as outside even while the snapshot still holds its record.
      const isOutside = !snapshot.lobby || snapshot.phase === "closed";
      // This and the transfer toast come before the snapshot check, because both also depend on
      // modalOpen, which can change alone.
      publicLobbies.setActive(modalOpen && isOutside);
      announceTransfer();
      if (snapshot === before.snapshot) return;
      if (isOutside) lobbyUi.resetTransientState();
      else lobbyUi.forgetPeers(listFreePlaces(snapshot.lobby));
      if (snapshot.selectedLocalLibraryGameId !== before.snapshot.selectedLocalLibraryGameId) {
        showSelectedTitle();
      }
      if (snapshot.errorMessage !== before.snapshot.errorMessage) announceProblem();
      if (snapshot.phase === "closed" && before.snapshot.phase !== "closed") announceEnd();
    }),
    lobbyUi.store.subscribe(({ mutedPlayerIndexes }, before) => {
      const { lobby: record } = lobby.store.getState().snapshot;
      if (!record || mutedPlayerIndexes === before.mutedPlayerIndexes) return;
      voice.setMutedParticipantIdentities(
        mutedPlayerIndexes.map((index) =>
          createLobbyVoiceParticipantIdentity(record.lobbyId, index),
        ),
      );
    }),
    audioVideo.settings.store.subscribe(({ isLoaded, settings }, before) => {
      const { enabledByDefault } = settings.voice;
      if (!isLoaded) return;
      // The first load offers the stored default. Later changes can only take voice away from the
      // next lobby, never switch it on.
      if (!before.isLoaded) lobby.offerVoice(enabledByDefault);
      else if (!enabledByDefault && before.settings.voice.enabledByDefault) {
        lobby.setVoiceEnabledForNextLobby(false);
      }
    }),
  ];
  lobby.start();
  lobbyLaunchBridge.start();
  return () => {
    for (const end of subscriptions) end();
  };
}

/**
 * Gives the indexes of unoccupied places: with player 0 present and place 1 empty it returns [1].
 * No lobby gives an empty list.
 */
function listFreePlaces(lobby: NetplayLobby | null): number[] {
  const free = (lobby?.players ?? []).filter(({ occupied }) => !occupied);
  return free.map(({ playerIndex }) => playerIndex);
}
