/*
 * Runs the clip library inside the whole app with two clips and follows one of them through a
 * change of order and an edit. It checks that the selection stays with the clip, not with its
 * place in the list, and that closing with Escape saves a tag still being typed.
 */
import type { ClipLibraryEntry } from "@retrovane/shared/emulation";
import { act, cleanup, fireEvent, screen, waitFor, within } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { renderApp } from "../root/testing/render-app.tsx";

afterEach(cleanup);

/**
 * The cast allows leaving out fields this test doesn't need. The title serves as id, which keeps
 * the two clips apart.
 */
const createClip = (title: string, createdAt: string) =>
  ({
    createdAt,
    externalLink: "",
    gameId: "game",
    gameTitle: "Star Orchard",
    id: title,
    mode: "replay",
    notes: "",
    tags: [],
    title,
  }) as unknown as ClipLibraryEntry;

test("shows the same clip in a new order, and keeps a tag that is typed when Escape closes", async () => {
  localStorage.setItem("retrovane.desktop.firstRunModalSeen", "true");
  const clips = [createClip("Older", "2026-01-01"), createClip("Newer", "2026-01-02")];
  const updateClipLibraryEntry = vi.fn(async () => clips[1]);
  const { application } = renderApp({
    getLibrarySnapshot: async () => ({ libraryGames: [], watchFolders: [] }),
    listClipLibrary: async () => clips,
    updateClipLibraryEntry,
  });
  await screen.findByRole("main");
  await act(() => application.clips.listing.openLibrary());
  // Looks the region up anew on each call, so no check relies on an element that has been
  // replaced.
  const findShown = () => within(screen.getByRole("region", { name: "Selected clip" }));
  findShown().getByRole("heading", { name: "Newer" });
  act(() => application.clipBrowser.filter({ sortMode: "oldest" }));
  findShown().getByRole("heading", { name: "Newer" });

  fireEvent.click(findShown().getByRole("button", { name: "Edit Details" }));
  const field = screen.getByRole("textbox", { name: "Clip tags" });
  // The tag is typed but not confirmed with Enter, which is the case the Escape below must handle.
  fireEvent.change(field, { target: { value: "boss" } });
  fireEvent.keyDown(field, { key: "Escape" });
  await waitFor(() => expect(updateClipLibraryEntry).toHaveBeenCalledOnce());
  expect(updateClipLibraryEntry).toHaveBeenCalledWith(expect.objectContaining({ tags: ["boss"] }));
});
