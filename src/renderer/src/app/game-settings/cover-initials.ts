/*
 * Builds cover initials from the first two words of a title: "moss kingdom go" gives "MK", a blank
 * title "RV".
 */
import type { LibraryGame } from "@retrovane/shared/library";

export function createLibraryGameCoverInitials({ title }: Pick<LibraryGame, "title">): string {
  const words = title.split(/\s+/).filter(Boolean).slice(0, 2);
  return words.map((word) => [...word][0]?.toUpperCase()).join("") || "RV";
}
