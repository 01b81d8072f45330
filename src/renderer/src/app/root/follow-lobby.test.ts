/*
 * Drives the whole rendered app with scripted lobby events and settings changes, then reads the
 * stores to see how followLobby reacted. The first test takes one place through connected,
 * reconnecting and empty; the second changes the voice default after the settings have loaded.
 */
import {
  defaultDesktopNetplayLobbyStateSnapshot,
  type NetplayLobby,
} from "@retrovane/shared/netplay";
import { act, cleanup } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { renderApp } from "./testing/render-app.tsx";

afterEach(cleanup);

test("who is muted stays so while away, and whoever gets the place next is heard", async () => {
  const { application, tell } = renderApp({});
  const { store, togglePeerMuted } = application.lobbyUi;
  const tellGuest = (guest: { occupied: boolean; status: string }) => {
    const players = [
      { occupied: true, playerIndex: 0 },
      { ...guest, playerIndex: 1 },
    ];
    const lobby = { lobbyId: "1", players, selectedGame: null } as unknown as NetplayLobby;
    return tell("desktopNetplayLobbyStateChanged", {
      ...defaultDesktopNetplayLobbyStateSnapshot,
      lobby,
      phase: "connected",
    });
  };
  await tellGuest({ occupied: true, status: "connected" });
  act(() => togglePeerMuted(1));
  // The place stays occupied while its player reconnects, so index 1 isn't among the free places
  // and its mute is kept.
  await tellGuest({ occupied: true, status: "reconnecting" });
  expect(store.getState().mutedPlayerIndexes).toEqual([1]);
  // With occupied false, the free places are [1], and that index is dropped from the muted ones.
  await tellGuest({ occupied: false, status: "empty" });
  expect(store.getState().mutedPlayerIndexes).toEqual([]);
});

test("voice that is switched off in the settings is off for the next lobby, at once", async () => {
  const { audioVideo, lobby } = renderApp({}).application;
  await act(() => audioVideo.refreshAudioVideoSettings());
  expect(lobby.store.getState().voiceEnabledForNextLobby).toBe(true);
  const setEnabled = (enabledByDefault: boolean) =>
    act(async () => void audioVideo.settings.update("voice", { enabledByDefault }));
  await setEnabled(false);
  expect(lobby.store.getState().voiceEnabledForNextLobby).toBe(false);
  await setEnabled(true);
  // Switching the default on again doesn't bring voice back: after the first load followLobby acts
  // on a change from on to off alone.
  expect(lobby.store.getState().voiceEnabledForNextLobby).toBe(false);
});
