/*
 * Starts the main process in a fixed order: environment, profile paths, folders, then the parts
 * that build on them.
 */
import { app } from "electron";
import { configureShellCommandLine } from "./boot/command-line.ts";
import { registerApplicationLifecycle } from "./boot/lifecycle.ts";
import { createDesktopServices } from "./create-services.ts";
import { loadDesktopEnvironment } from "./environment/environment-files.ts";
import { configureDesktopProfilePaths, protectProfileFolders } from "./environment/profile.ts";
import { registerDesktopProtocolSchemes } from "./library/media/media-protocols.ts";
import { initializeDesktopSentryMain } from "./observability/crash-reporting.ts";

// Comes first because the profile's name and root are read from these variables.
loadDesktopEnvironment();
configureDesktopProfilePaths();
try {
  protectProfileFolders();
} catch (error) {
  console.error("Failed to start Retrovane Desktop.", (error as Error).message);
  // Exits at once, so nothing below runs with folders that can't be used.
  process.exit(1);
}
configureShellCommandLine();
initializeDesktopSentryMain();
// Electron accepts privileged schemes only before the application is ready, so nothing above may
// wait for that.
registerDesktopProtocolSchemes();
// Two at once would undo each other's changes to the same library.
if (app.requestSingleInstanceLock()) registerApplicationLifecycle(createDesktopServices());
else {
  console.info("Retrovane Desktop is open already.");
  app.quit();
}
