import type { LibraryGame } from "@retrovane/shared/library";
import styles from "./cover-art.module.css";
import { createLibraryGameCoverInitials } from "./library-game-presentation.ts";

export function LibraryGameCoverArt({ game }: { game: LibraryGame }) {
  if (game.coverAssetUrl) {
    // A cover that is dragged would come back as a dropped file.
    return <img src={game.coverAssetUrl} alt="" draggable={false} loading="lazy" />;
  }
  return (
    <span role="img" aria-label="Artwork pending" className={styles.placeholder}>
      <span className={styles.initials}>{createLibraryGameCoverInitials(game)}</span>
    </span>
  );
}
