import { app } from "electron";

/** Vulkan in the web view crashes on too many Linux drivers; "1" brings it back. */
export function configureShellCommandLine(): void {
  if (process.platform !== "linux" || process.env.RETROVANE_DESKTOP_ENABLE_VULKAN === "1") return;
  app.commandLine.appendSwitch("disable-features", "Vulkan");
}
