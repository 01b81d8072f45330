import { createCoverSourceSet, type LibraryGame } from "@retrovane/shared/library";
import { useEffect, useRef } from "react";
import styles from "./cover-art.module.css";
import { createLibraryGameCoverInitials } from "./library-game-presentation.ts";

export function LibraryGameCoverArt({ game }: { game: LibraryGame }) {
  const { coverAssetUrl } = game;
  if (coverAssetUrl) return <Cover address={coverAssetUrl} />;
  return (
    <span role="img" aria-label="Artwork pending" className={styles.placeholder}>
      <span className={styles.initials}>{createLibraryGameCoverInitials(game)}</span>
    </span>
  );
}

/** Gives up its request when its card scrolls away: the covers in view would wait for their turn. */
function Cover({ address }: { address: string }) {
  const ref = useRef<HTMLImageElement>(null);
  useEffect(() => {
    const image = ref.current;
    return () => {
      const isOnlyHidden = image?.isConnected; // as while a game runs
      if (!image || image.complete || isOnlyHidden) return;
      image.removeAttribute("srcset");
      image.removeAttribute("src");
    };
  }, []);
  return (
    <img
      ref={ref}
      srcSet={createCoverSourceSet(address)}
      src={address}
      alt=""
      draggable={false} // it would come back as a dropped file
      loading="lazy"
    />
  );
}
