/**
 * Gives managed artwork one form of address: "/a.png" or "a.png" after the scheme becomes
 * "managed/a.png". Null, other schemes and addresses without a file name come back unchanged.
 */
const artworkScheme = "retrovane-artwork://";
const managedArtworkUrl = `${artworkScheme}managed/`;

/** Older records name managed artwork without its host. */
export function normalizeDesktopArtworkAssetUrl(url: string | null): string | null {
  if (!url?.startsWith(artworkScheme) || url.startsWith(managedArtworkUrl)) return url;
  const fileName = url
    .slice(artworkScheme.length)
    .replace(/^\/+/, "")
    .replace(/^managed\//, "");
  return fileName ? managedArtworkUrl + fileName : url;
}
