import type { DesktopServiceConfigurationSnapshot } from "@retrovane/shared/account";

export const defaultAssetServiceBaseUrl = "https://assets.retrovane.example";

/** Where the maker's services are, read from the environment at every call. */
export class DesktopServiceConfigurationSnapshotService {
  async getSnapshot(): Promise<DesktopServiceConfigurationSnapshot> {
    const { RETROVANE_CHEAT_SERVICE_BASE_URL, RETROVANE_METADATA_SERVICE_BASE_URL } = process.env;
    return {
      avatarServiceUrl: normalizeServiceBaseUrl(process.env.RETROVANE_AVATAR_SERVICE_URL),
      cheatServiceBaseUrl: normalizeServiceBaseUrl(
        resolveAssetServiceBaseUrl(RETROVANE_CHEAT_SERVICE_BASE_URL),
      ),
      metadataServiceBaseUrl: normalizeServiceBaseUrl(
        resolveAssetServiceBaseUrl(RETROVANE_METADATA_SERVICE_BASE_URL),
      ),
      protectedClientBaseUrl: normalizeServiceBaseUrl(resolveProtectedClientBaseUrl()),
      supportEmail: process.env.RETROVANE_SUPPORT_EMAIL?.trim() || null,
      websiteUrl: normalizeServiceBaseUrl(process.env.RETROVANE_WEBSITE_URL),
    };
  }
}

// A variable that is set but empty blocks the fall-back: that is how a service is switched off.

export function resolveAssetServiceBaseUrl(firstChoice: string | undefined): string {
  return firstChoice ?? process.env.CHEAT_SERVER_BASE_URL ?? defaultAssetServiceBaseUrl;
}

export function resolveProtectedClientBaseUrl(): string {
  return (
    process.env.RETROVANE_PROTECTED_CLIENT_BASE_URL ??
    process.env.RETROVANE_DESKTOP_API_BASE_URL ??
    resolveAssetServiceBaseUrl(process.env.RETROVANE_METADATA_SERVICE_BASE_URL)
  );
}

export function normalizeServiceBaseUrl(value: unknown): string | null {
  if (typeof value !== "string" || !URL.canParse(value.trim())) return null;
  return new URL(value.trim()).href.replace(/\/+$/, "");
}

/** Exactly the viewed bytes, without the larger buffer around them. */
export function createFetchBody(bytes: Uint8Array): ArrayBuffer {
  return new Uint8Array(bytes).buffer;
}
