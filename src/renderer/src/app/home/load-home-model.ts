/*
 * Gathers what the home screen needs into one model: the library, the service addresses, the
 * controllers and the playable consoles. The library and the addresses are requested together, and
 * the state that may change meanwhile is read only after both have come. If either request fails,
 * the whole load fails and no partial model is returned.
 */
import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import {
  defaultPlatformDescriptors,
  filterDesktopPlatformDescriptorsForRuntime,
  type PlatformDescriptor,
} from "@retrovane/shared/platform";
import type { ControllerDeviceDescriptor } from "../controllers/controller-descriptor.ts";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { DesktopHomeModel } from "./desktop-home.ts";

type Computer = Pick<DesktopServices, "architecture" | "platform">;

/**
 * Controllers and runner status are functions and not values, so that they can be asked after the
 * wait.
 */
export interface HomeModelSources
  extends Computer,
    Pick<DesktopServices, "getDesktopServiceConfigurationSnapshot" | "getLibrarySnapshot"> {
  getConnectedControllers(): readonly ControllerDeviceDescriptor[];
  getRunnerStatus(): RunnerStatusSnapshot | undefined;
}

export async function loadDesktopHomeModel(sources: HomeModelSources): Promise<DesktopHomeModel> {
  const [{ libraryGames, watchFolders }, addresses] = await Promise.all([
    sources.getLibrarySnapshot(),
    sources.getDesktopServiceConfigurationSnapshot(),
  ]);
  // The protected address alone turns on both cheats and metadata; each also has an address of its
  // own. With only cheatServiceBaseUrl set, cheats count as configured and metadata doesn't.
  const { cheatServiceBaseUrl, metadataServiceBaseUrl, protectedClientBaseUrl } = addresses;
  return {
    avatarServiceUrl: addresses.avatarServiceUrl,
    cheatsConfigured: Boolean(protectedClientBaseUrl || cheatServiceBaseUrl),
    // What changes while the library is read counts as it is now.
    connectedControllers: sources.getConnectedControllers(),
    libraryGames,
    metadataConfigured: Boolean(protectedClientBaseUrl || metadataServiceBaseUrl),
    platformFilters: listPlayablePlatforms(sources, sources.getRunnerStatus()),
    watchFolders,
    websiteUrl: addresses.websiteUrl,
  };
}

/** The consoles that this computer and its runner can play; all, until the runner has told its own. */
export function listPlayablePlatforms(
  { architecture, platform }: Computer,
  status: RunnerStatusSnapshot | undefined,
): PlatformDescriptor[] {
  const platforms = filterDesktopPlatformDescriptorsForRuntime(defaultPlatformDescriptors, {
    arch: architecture,
    platform,
  });
  // An empty list means that the runner has named no consoles, not that it plays none. Only a
  // runner that is missing or in error then leaves nothing to play; in another phase, or without a
  // status, all consoles of this computer stay.
  if (!status || status.supportedPlatformIds.length === 0) {
    const isRunnerUnavailable = status?.phase === "error" || status?.phase === "missing";
    return isRunnerUnavailable ? [] : platforms;
  }
  // Both sides must agree: if the computer allows a and b and the runner names b and c, only b is
  // left. A list that was named counts even in the error phase.
  return platforms.filter(({ id }) => status.supportedPlatformIds.includes(id));
}
