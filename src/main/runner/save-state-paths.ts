/*
 * Turns a session and a slot id into a file path by passing the game and core ids to the library's
 * path resolver. Netplay sessions go to the resolver's netplay methods under one shared session
 * key, other sessions to the plain ones. Of the three lookups, only the one for loading checks
 * here whether a file exists.
 */
import { existsSync } from "node:fs";
import {
  desktopNetplaySaveStateSessionKey,
  type RunnerActiveSession,
} from "@retrovane/shared/emulation";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";

/** Where the save-state slots of the running game lie. */
export class SessionSaveStatePaths {
  constructor(private readonly paths: DesktopManagedLibraryPathResolver) {}

  resolveSaveStateFilePath(session: RunnerActiveSession, slotId: string): string {
    const { coreId, gameId } = session;
    return session.saveDataMode === "netplay"
      ? this.paths.resolveNetplayCoreSaveStateFilePath(
          gameId,
          coreId,
          desktopNetplaySaveStateSessionKey,
          slotId,
        )
      : this.paths.resolveCoreSaveStateFilePath(gameId, coreId, slotId);
  }

  resolveSaveStatePreviewFilePath(session: RunnerActiveSession, slotId: string): string {
    const { coreId, gameId } = session;
    return session.saveDataMode === "netplay"
      ? this.paths.resolveNetplayCoreSaveStatePreviewFilePath(
          gameId,
          coreId,
          desktopNetplaySaveStateSessionKey,
          slotId,
        )
      : this.paths.resolveCoreSaveStatePreviewFilePath(gameId, coreId, slotId);
  }

  /** Slots written before there was a folder per core still load. */
  resolveLoadStateFilePath(session: RunnerActiveSession, slotId: string): string {
    const filePath = this.resolveSaveStateFilePath(session, slotId);
    // A netplay session gets its own path even when no file is there, so it never picks up a slot
    // from normal play. Otherwise a missing file leads to the path without a core id, which isn't
    // checked: for a slot never saved, the caller gets a path to nothing.
    return session.saveDataMode === "netplay" || existsSync(filePath)
      ? filePath
      : this.paths.resolveSaveStateFilePath(session.gameId, slotId);
  }
}
