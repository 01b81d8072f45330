import type { DesktopAppSettingsSnapshot } from "@retrovane/shared/settings";

/** Whether covers may come from the web. */
export function importsRemoteArtwork({ library, services }: DesktopAppSettingsSnapshot): boolean {
  return services.artworkEnabled && library.artworkSource === "retrovane-cloud";
}
