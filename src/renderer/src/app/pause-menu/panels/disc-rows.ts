import type { DiscControlSnapshot, DiscImage } from "@retrovane/shared/emulation";

/** The discs that can be chosen. With a single one there is nothing to change. */
export function listChangeableDiscs(
  snapshot: DiscControlSnapshot | undefined,
): readonly DiscImage[] {
  return snapshot?.supported && snapshot.images.length > 1 ? snapshot.images : [];
}

/** With the tray open no disc is. */
export function isInserted(
  { currentImageIndex, ejected }: DiscControlSnapshot,
  { imageIndex }: DiscImage,
): boolean {
  return imageIndex === currentImageIndex && !ejected;
}
