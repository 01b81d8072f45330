/*
 * Builds the table of handlers for everything the page can ask and registers it family by family.
 * Each factory takes the services it needs from the one object that is passed in, and the table's
 * type holds the list of families complete. Calling this once the services exist is all that is
 * needed to connect them to the page.
 */
import type { DesktopIpcFamily } from "@retrovane/shared/ipc";
import type { DesktopServices } from "../create-services.ts";
import { createAccountHandlers } from "./account-handlers.ts";
import { createApplicationHandlers } from "./application-handlers.ts";
import { createBackupHandlers } from "./backup-handlers.ts";
import { createBiosHandlers } from "./bios-handlers.ts";
import { createCheatHandlers } from "./cheat-handlers.ts";
import { createClipHandlers } from "./clip-handlers.ts";
import { createCrashReportingHandlers } from "./crash-reporting-handlers.ts";
import { createGamerTagHandlers } from "./gamer-tag-handlers.ts";
import { handleRequests, type PageRequestHandlers } from "./handle-requests.ts";
import { createLibraryHandlers } from "./library-handlers.ts";
import { replyWithLibraryChanges } from "./library-replies.ts";
import { createMetadataHandlers } from "./metadata-handlers.ts";
import { createNetplayLobbyHandlers } from "./netplay-lobby-handlers.ts";
import { createNetplayRoomHandlers } from "./netplay-room-handlers.ts";
import { createRunnerHandlers } from "./runner-handlers.ts";
import { createSaveStateHandlers } from "./save-state-handlers.ts";
import { createScreenshotHandlers } from "./screenshot-handlers.ts";
import { createSettingsHandlers } from "./settings-handlers.ts";
import { createWindowHandlers } from "./window-handlers.ts";

/** Answers everything that the page may ask; a family without its answers doesn't compile. */
export function answerPage(services: DesktopServices): void {
  // The mapped type demands an entry for each family. Four of them have no line of their own: the
  // account handlers bring feedback and updateCheck, the backup handlers bring backup and
  // cloudBackup. The library's handlers are wrapped before they are registered, and netplay is
  // merged from two sets; if both had a handler of the same name, the lobby's would replace the
  // room's, as it is spread last.
  const handlers: { [Family in DesktopIpcFamily]: PageRequestHandlers<Family> } = {
    crashReporting: createCrashReportingHandlers(),
    ...createAccountHandlers(services),
    ...createBackupHandlers(services),
    application: createApplicationHandlers(services),
    bios: createBiosHandlers(services),
    cheats: createCheatHandlers(services),
    clips: createClipHandlers(services),
    gamerTag: createGamerTagHandlers(services),
    library: replyWithLibraryChanges(createLibraryHandlers(services)),
    metadata: createMetadataHandlers(services),
    netplay: { ...createNetplayRoomHandlers(services), ...createNetplayLobbyHandlers(services) },
    runner: createRunnerHandlers(services),
    saveStates: createSaveStateHandlers(services),
    screenshots: createScreenshotHandlers(services),
    settings: createSettingsHandlers(services),
    window: createWindowHandlers(),
  };
  // Only the handlers are passed on, not the name of their family, so a request's own name has to
  // tell it apart.
  for (const family of Object.values(handlers)) handleRequests(family);
}
