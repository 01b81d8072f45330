/*
 * Shows the save slots of a chosen game and lets the user copy one into the library. The shared
 * slotSource holds the game, the mode and the loaded slots; the controls call its methods, and the
 * panel renders again from its store. Each SlotCard hands its slot to saveStateLibrary together
 * with the game, mode and core that apply at the time of the click.
 */
import type { SaveStateSlot } from "@retrovane/shared/emulation";
import { Archive, RefreshCw, Save } from "lucide-react";
import { useMemo } from "react";
import { useStore } from "zustand";
import {
  Badge,
  Button,
  EmptyState,
  SectionLabel,
  SegmentedButtonToggle,
  Select,
} from "../../ui-kit/index.ts";
import { formatDate, formatTime } from "../format-date.ts";
import { selectLibraryGames, useDesktopHomeModel } from "../library/useDesktopHomeModel.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { describeSaveStateSlot } from "../session/save-states.ts";
import styles from "./ActiveSlotsPanel.module.css";
import { FilterField } from "./MediaFilterBar.tsx";

/**
 * The values are the save data modes that slotSource works with; as const keeps them as literal
 * types instead of plain strings.
 */
const modes = [
  { label: "Solo", value: "singlePlayer" },
  { label: "Multiplayer", value: "netplay" },
] as const;

/** The save slots of one game, to be copied into the library. */
export function ActiveSlotsPanel() {
  const { slotSource } = useApplication();
  const { errorMessage, gameId, loading, saveDataMode, slots } = useStore(slotSource.store);
  const libraryGames = useDesktopHomeModel(selectLibraryGames);
  // The chosen id may have no match in the library, for instance while the library is empty. Then
  // the panel shows the empty state and Refresh is disabled.
  const game = libraryGames.find(({ id }) => id === gameId);
  // Sorted by the whole label without regard to case, so games with equal titles are ordered by
  // system. The sort changes the array made by map, not the shared library list, and is repeated
  // when that list changes.
  const gameOptions = useMemo(
    () =>
      libraryGames
        .map(({ id, systemId, title }) => ({
          label: `${title} (${systemId.toUpperCase()})`,
          value: id,
        }))
        .sort((a, b) => a.label.localeCompare(b.label, undefined, { sensitivity: "base" })),
    [libraryGames],
  );
  // Changes the wording alone; which slots are listed is up to slotSource.
  const isNetplay = saveDataMode === "netplay";
  return (
    <section aria-label="Slots by game" className={styles.panel}>
      <div className={styles.head}>
        <div className={styles.text}>
          <SectionLabel>Slots By Game</SectionLabel>
          <h3>Copy active save slots into the managed library.</h3>
          <p>
            {isNetplay
              ? "Pick a game, review its dedicated multiplayer Autosave and slots, then archive the state you want to keep."
              : "Pick a game, review Autosave, Quick Save, and manual slots, then archive the state you want to keep."}
          </p>
        </div>
        <div className={styles.controls}>
          <SegmentedButtonToggle
            ariaLabel="Save slot mode"
            options={modes}
            value={saveDataMode}
            onChange={slotSource.chooseMode}
          />
          <FilterField label="Game">
            <Select
              aria-label="Choose game save slots"
              disabled={gameOptions.length === 0}
              options={gameOptions}
              size="md"
              value={gameId}
              width={230}
              onChange={slotSource.chooseGame}
            />
          </FilterField>
          <Button disabled={!game || loading} size="md" onClick={slotSource.refresh}>
            <RefreshCw size={14} aria-hidden="true" />
            Refresh
          </Button>
        </div>
      </div>
      {errorMessage && (
        <p role="alert" className={styles.error}>
          {errorMessage}
        </p>
      )}
      {game ? (
        <>
          <p className={styles.context}>
            <Badge>{game.systemId.toUpperCase()}</Badge>
            <Badge>{slotSource.resolveCoreId() ?? "Default core"}</Badge>
            <Badge>{isNetplay ? "Multiplayer slots" : "Solo slots"}</Badge>
            {game.title}
          </p>
          {loading && <p className={styles.context}>Loading save slots...</p>}
          <ul className={styles.slots}>
            {slots.map((slot) => (
              <SlotCard key={slot.slotId} isNetplay={isNetplay} slot={slot} />
            ))}
          </ul>
        </>
      ) : (
        <EmptyState icon={<Save size={30} />} message="No games are available yet." />
      )}
    </section>
  );
}

/**
 * One slot as a card. The picture depends on previewImageUrl and the button on exists, so a filled
 * slot without a picture says "Empty" in the picture's place and can still be copied.
 */
function SlotCard({ isNetplay, slot }: { isNetplay: boolean; slot: SaveStateSlot }) {
  const { saveStateLibrary, slotSource } = useApplication();
  const { exists, previewImageUrl, slotId, updatedAt } = slot;
  const label = describeSaveStateSlot(slotId);
  return (
    <li className={styles.slot} data-populated={exists}>
      <span className={styles.preview}>
        {previewImageUrl ? <img src={previewImageUrl} alt="" loading="lazy" /> : "Empty"}
      </span>
      <strong>{isNetplay ? `Multiplayer ${label}` : label}</strong>
      <span>{updatedAt ? `${formatDate(updatedAt)} ${formatTime(updatedAt)}` : "Empty slot"}</span>
      <Button
        disabled={!exists}
        onClick={() => {
          // Read on the click rather than during rendering, so the card needs no subscription of
          // its own and the copy uses the current choice. Without a game nothing is copied.
          const { gameId, saveDataMode } = slotSource.store.getState();
          const coreId = slotSource.resolveCoreId();
          if (gameId) saveStateLibrary.copySlotToLibrary({ coreId, gameId, saveDataMode }, slot);
        }}
      >
        <Archive size={13} aria-hidden="true" />
        Add to Library
      </Button>
    </li>
  );
}
