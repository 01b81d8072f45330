import {
  type DesktopReleaseChannel,
  isDesktopReleaseChannel,
  type UpdateArtifact,
} from "@retrovane/shared/account";
import { app } from "electron";

export type DesktopClientPlatform = UpdateArtifact["platform"];
export type DesktopClientArch = UpdateArtifact["arch"];

/** What the maker's services are told about this computer and this build. */
export function readClientFacts() {
  return {
    appVersion: app.getVersion(),
    arch: normalizeDesktopRuntimeArch(process.arch),
    platform: normalizeDesktopRuntimePlatform(process.platform),
    releaseChannel: resolveDesktopReleaseChannel(process.env, app.isPackaged),
  };
}

/** The Chromium shell gives no version of its own, and the browser's once the window is open. */
export function readShellVersions() {
  const { chrome = "unknown", electron = "chromium-shell", node } = process.versions;
  return { engine: chrome, runtime: node, shell: electron };
}

export function normalizeDesktopRuntimePlatform(platform: string): DesktopClientPlatform {
  if (platform === "darwin") return "macos";
  return platform === "win32" ? "windows" : "linux";
}

export function normalizeDesktopRuntimeArch(arch: string): DesktopClientArch {
  return arch === "arm64" ? "arm64" : "x64";
}

export function resolveDesktopReleaseChannel(
  environment: NodeJS.ProcessEnv,
  isPackaged: boolean,
): DesktopReleaseChannel {
  const channel = environment.RETROVANE_RELEASE_CHANNEL?.trim().toLowerCase() ?? "";
  if (isDesktopReleaseChannel(channel)) return channel;
  return isPackaged ? "stable" : "dev";
}
