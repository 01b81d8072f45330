/** In pixels, for the cards of the library on ordinary and on dense screens. */
const coverCopyWidths = [200, 400];

/** For an image's `srcset`: the copies of a cover that a card needs no more than. */
export function createCoverSourceSet(coverAssetUrl: string): string | undefined {
  if (!coverAssetUrl.startsWith("retrovane-artwork://")) return undefined;
  return coverCopyWidths
    .map((width, index) => `${coverAssetUrl}?width=${width} ${index + 1}x`)
    .join(", ");
}

/** The copy for places that are smaller still. */
export function findSmallestCover(coverAssetUrl: string): string {
  return createCoverSourceSet(coverAssetUrl)?.split(" ")[0] ?? coverAssetUrl;
}

/** The width that an address of the source set asks for. */
export function readCoverCopyWidth(address: string): number | undefined {
  return coverCopyWidths.find((width) => address.endsWith(`?width=${width}`));
}
