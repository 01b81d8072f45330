import {
  applyLibraryChanges,
  DesktopIpcChannel,
  type LibraryChanges,
  type SentLibrary,
} from "@retrovane/shared/ipc";
import { invokeDesktopIpc } from "./invoke.ts";

let lastLibrary: SentLibrary | undefined;

/** A library crosses as its changes. The page gets it whole, with the same objects for the rest. */
export async function invokeLibraryRequest(
  channel: string,
  ...payload: [] | [unknown]
): Promise<unknown> {
  const reply = await invokeDesktopIpc(channel, ...payload);
  if (!isLibraryChanges(reply)) return reply;
  const received = applyLibraryChanges(reply, lastLibrary);
  // Mostly a page that was loaded anew: the changes are to what it had before.
  if (!received) return invokeLibraryRequest(DesktopIpcChannel.getWholeLibrarySnapshot);
  lastLibrary = received;
  return received.library;
}

function isLibraryChanges(reply: unknown): reply is LibraryChanges {
  return typeof reply === "object" && reply !== null && "basedOn" in reply;
}
