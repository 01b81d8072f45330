import { createCoverSourceSet, type LibraryGame } from "@retrovane/shared/library";
import styles from "./cover-art.module.css";
import { createLibraryGameCoverInitials } from "./library-game-presentation.ts";

export function LibraryGameCoverArt({ game }: { game: LibraryGame }) {
  const { coverAssetUrl } = game;
  if (coverAssetUrl) {
    return (
      <img
        srcSet={createCoverSourceSet(coverAssetUrl)}
        src={coverAssetUrl}
        alt=""
        draggable={false} // it would come back as a dropped file
        loading="lazy"
      />
    );
  }
  return (
    <span role="img" aria-label="Artwork pending" className={styles.placeholder}>
      <span className={styles.initials}>{createLibraryGameCoverInitials(game)}</span>
    </span>
  );
}
