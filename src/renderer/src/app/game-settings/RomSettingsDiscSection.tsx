/*
 * Manages which discs belong to a game and in what order they are launched. With a disc set it
 * draws one row per disc, whose buttons pass the disc's id to `settings`; without one it offers
 * only to add a disc. A single updating flag turns off every button in the section, so a second
 * change can't be started from here while one is under way.
 */
import type { LibraryGameDiscSetSummary, LibraryGameDiscSummary } from "@retrovane/shared/library";
import { ArrowDown, ArrowUp, Disc3, FolderOpen, Plus, Star, X } from "lucide-react";
import type { ReactNode } from "react";
import { Badge, Button, EmptyState, IconButton, SettingsSection } from "../../ui-kit/index.ts";
import styles from "./rom-settings.module.css";
import { type RomSettingsProps, useRomSettings } from "./useRomSettings.ts";

export function RomSettingsDiscSection({ settings }: RomSettingsProps) {
  const discSet = useRomSettings(settings, ({ game }) => game.discSet);
  const updating = useRomSettings(settings, (state) => state.updatingDiscSet);
  return (
    <SettingsSection
      icon={<Disc3 size={17} aria-hidden="true" />}
      title="Discs"
      description={
        discSet
          ? "Ordered discs used to build the launch playlist."
          : "Attach additional discs when auto-detection misses a set."
      }
      actions={
        <Button disabled={updating} onClick={() => settings.setDiscAttachOpen(true)}>
          <Plus size={13} aria-hidden="true" /> Add Disc
        </Button>
      }
    >
      {discSet ? (
        <>
          <div className={styles.row}>
            <span className={styles.grow}>{discSet.discCount} discs</span>
            <Badge>{discSet.systemId.toUpperCase()}</Badge>
            <Button disabled={updating} onClick={settings.splitDiscSet}>
              Split Set
            </Button>
          </div>
          {discSet.discs.map((disc) => (
            <DiscRow
              key={disc.libraryGameId}
              disc={disc}
              discSet={discSet}
              settings={settings}
              updating={updating}
            />
          ))}
        </>
      ) : (
        <EmptyState
          message="Single disc"
          hint="This game is not currently grouped with another disc."
        />
      )}
    </SettingsSection>
  );
}

interface DiscRowProps extends RomSettingsProps {
  disc: LibraryGameDiscSummary;
  /**
   * The whole set comes along because a row needs its boot disc, parent and order to decide which
   * buttons apply.
   */
  discSet: LibraryGameDiscSetSummary;
  updating: boolean;
}

function DiscRow({ disc, discSet, settings, updating }: DiscRowProps) {
  const { discNumber, fileName, label, libraryGameId } = disc;
  const isBootDisc = libraryGameId === discSet.bootDiscLibraryGameId;
  // The parent can't be removed on its own: its button is off and the hint points to splitting the
  // set.
  const isParent = libraryGameId === discSet.parentLibraryGameId;
  // Builds one icon button of the row. `isOff` is that button's own reason to be disabled, on top
  // of the shared updating flag. The hint falls back to the label text when it is left out or
  // undefined, which is how the remove button gets its plain hint on the other discs.
  const action = (
    text: string,
    icon: ReactNode,
    isOff: boolean,
    onClick: () => void,
    hint = text,
  ) => (
    <IconButton aria-label={text} title={hint} disabled={updating || isOff} onClick={onClick}>
      {icon}
    </IconButton>
  );
  // The move buttons compare disc objects by identity, which works because `disc` comes from this
  // very `discs` array. Of three discs the first can't move up and the last can't move down; in a
  // set of one both buttons are off.
  return (
    <div className={styles.row}>
      <span className={styles.discNumber}>{discNumber}</span>
      <span className={styles.lines}>
        <span className={styles.name}>{label}</span>
        <span className={styles.detail} title={fileName}>
          {fileName}
        </span>
      </span>
      {isBootDisc && <Badge variant="new">Boot</Badge>}
      {action(`Use ${label} as boot disc`, <Star size={14} />, isBootDisc, () =>
        settings.setBootDisc(libraryGameId),
      )}
      {action(`Move ${label} up`, <ArrowUp size={14} />, disc === discSet.discs[0], () =>
        settings.moveDisc(libraryGameId, -1),
      )}
      {action(`Move ${label} down`, <ArrowDown size={14} />, disc === discSet.discs.at(-1), () =>
        settings.moveDisc(libraryGameId, 1),
      )}
      {action(`Show ${label} file`, <FolderOpen size={14} />, false, () =>
        settings.revealSource(libraryGameId),
      )}
      {action(
        `Remove ${label} from set`,
        <X size={14} />,
        isParent,
        () => settings.detachDisc(libraryGameId),
        isParent ? "The parent disc stays in the set. Split the set instead." : undefined,
      )}
    </div>
  );
}
