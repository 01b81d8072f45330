/*
 * Lists the library games that can join the open game's disc set and passes the picked one's id to
 * `attachDisc`. The outer component only watches the open flag; the inner one reads the library
 * and builds the list.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import { Plus } from "lucide-react";
import { Badge, Button, EmptyState, Modal } from "../../ui-kit/index.ts";
import { selectLibraryGames, useDesktopHomeModel } from "../library/useDesktopHomeModel.ts";
import styles from "./rom-settings.module.css";
import { type RomSettingsProps, useRomSettings } from "./useRomSettings.ts";

export function RomSettingsDiscAttachModal({ settings }: RomSettingsProps) {
  const open = useRomSettings(settings, (state) => state.discAttachOpen);
  // Mounting the inner part only while open keeps a closed dialog from following the library and
  // sorting it on each change.
  return open ? <OpenDiscAttachModal settings={settings} /> : null;
}

function OpenDiscAttachModal({ settings }: RomSettingsProps) {
  const game = useRomSettings(settings, (state) => state.game);
  const libraryGames = useDesktopHomeModel(selectLibraryGames);
  const candidates = createCandidateGames(game, libraryGames);
  return (
    <Modal
      open
      title="Attach Disc"
      width="min(560px, calc(100vw - 32px))"
      bodyClassName={styles.candidates}
      onClose={() => settings.setDiscAttachOpen(false)}
    >
      {candidates.length === 0 && (
        <EmptyState
          message="No matching discs"
          hint="Import another game for this system, then attach it here."
        />
      )}
      {candidates.map(({ fileName, id, systemId, title }) => (
        <div key={id} className={styles.row}>
          <span className={styles.lines}>
            <span className={styles.name}>{title}</span>
            <span className={styles.detail} title={fileName}>
              {fileName}
            </span>
          </span>
          <Badge>{systemId.toUpperCase()}</Badge>
          <Button variant="primary" onClick={() => settings.attachDisc(id)}>
            <Plus size={13} aria-hidden="true" /> Attach
          </Button>
        </div>
      ))}
    </Modal>
  );
}

/** The library shows neither the discs within sets nor, without a set, more than one disc a game. */
function createCandidateGames(
  game: LibraryGame,
  libraryGames: readonly LibraryGame[],
): LibraryGame[] {
  // Keeps other games of the same system that aren't in a set yet: for a game of system A, a
  // second A game stays, while the game itself, a B game and an A set drop out. `filter` returns a
  // new array, so sorting in place leaves the library's own list untouched.
  return libraryGames
    .filter(({ discSet, id, systemId }) => id !== game.id && systemId === game.systemId && !discSet)
    .sort((left, right) => left.title.localeCompare(right.title));
}
