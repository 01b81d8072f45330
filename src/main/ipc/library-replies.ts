/*
 * Wraps each library handler so that a library in its answer is cut down to what the asking page
 * lacks, while other answers pass unchanged. What each page was last sent is kept between
 * requests.
 */
import { findLibraryChanges, type SentLibrary } from "@retrovane/shared/ipc";
import type { DesktopLibrarySnapshot } from "@retrovane/shared/library";
import type { IpcMainInvokeEvent } from "electron";
import type { PageRequestHandlers } from "./handle-requests.ts";

type Handler = (payload: unknown, event: IpcMainInvokeEvent) => unknown;

/**
 * Of each library, the page is sent only what has changed since its last one. The bridge makes it
 * whole again (`bridge/library-requests.ts`).
 */
export function replyWithLibraryChanges(
  handlers: PageRequestHandlers<"library">,
): PageRequestHandlers<"library"> {
  // Held weakly, so a page's entry doesn't keep its web contents alive.
  const sentLibraries = new WeakMap<IpcMainInvokeEvent["sender"], SentLibrary>();
  // Shared by all pages, so one page's numbers rise but may skip: with replies to A, B and A, page
  // A gets 1 and 3.
  let lastNumber = 0;
  const shortened = Object.entries(handlers as Record<string, Handler>).map(([key, handler]) => {
    const answer: Handler = async (payload, event) => {
      const library = await handler(payload, event);
      if (!isLibrary(library)) return library;
      const isWhole = key === "getWholeLibrarySnapshot";
      const before = isWhole ? undefined : sentLibraries.get(event.sender);
      lastNumber += 1;
      const sent = { library, number: lastNumber };
      // No await lies between reading the last library and storing this one, so overlapping
      // requests can't start from the same one.
      sentLibraries.set(event.sender, sent);
      return findLibraryChanges(sent, before);
    };
    return [key, answer];
  });
  return Object.fromEntries(shortened);
}

function isLibrary(reply: unknown): reply is DesktopLibrarySnapshot {
  return typeof reply === "object" && reply !== null && "libraryGames" in reply;
}
