/*
 * Lets the host choose between a fresh start and a saved state for the lobby's game. The save
 * states are loaded when the window mounts, and again if the game or core changes, then sorted
 * into groups for the picker. Either choice goes through the same function, which stores the point
 * in the lobby and then closes the window. The current choice is read from the lobby snapshot, and
 * is used to mark the matching entry and to pick the tabs shown first.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import type { DesktopNetplayStartingPoint } from "@retrovane/shared/netplay";
import { HardDrive, Play } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { Button, Modal, PanelHeader, Pill, SaveSlot, Tab, Tabs } from "../../ui-kit/index.ts";
import textStyles from "../../ui-kit/styles/text.module.css";
import {
  countAvailableOptions,
  createNetplayStartingPointGroups,
  createNetplayStartingPointId,
  freshStartLabel,
  type NetplayStartingPointGroup,
} from "../netplay/starting-points.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./lobby-game.module.css";

interface MultiplayerLobbyStartPointModalProps {
  coreId: string;
  game: LibraryGame;
}

/** Whether the lobby's game begins anew, or from which of the host's saved states. */
export function MultiplayerLobbyStartPointModal({
  coreId,
  game,
}: MultiplayerLobbyStartPointModalProps) {
  const { lobby, lobbyUi } = useApplication();
  const selected = useStore(lobby.store, ({ snapshot }) => snapshot.selectedStartingPoint);
  const { errorMessage, groups } = useStartingPointGroups(game.id, coreId);
  // Only the first render reads the selection; after that the tabs decide. With a state selected,
  // the window opens on the state side and shows the loading line until the groups arrive.
  const [mode, setMode] = useState(selected.kind === "fresh" ? "fresh" : "state");
  // The window closes only after the lobby has taken the point, so it stays open while that is
  // pending. The label goes along with the point as its readable name.
  const choose = async (point: DesktopNetplayStartingPoint, label: string) => {
    await lobby.setSelectedStartingPoint(point, label);
    lobbyUi.closeStartPointModal();
  };
  // Without groups this is 0, which keeps the "Load state" tab disabled during loading. Groups
  // with 2, 0 and 3 available options give a badge of 5.
  const stateCount = groups?.reduce((sum, group) => sum + countAvailableOptions(group), 0) ?? 0;
  return (
    <Modal
      open
      disableBackdropClose
      title="Choose Starting Point"
      width="min(880px, calc(100vw - 32px))"
      onClose={lobbyUi.closeStartPointModal}
    >
      <PanelHeader
        title={game.title}
        subtitle="Pick where the lobby starts when everyone readies up."
        actions={<Pill>{groups ? "Lobby" : "Loading"}</Pill>}
      />
      {errorMessage && <p role="alert">{errorMessage}</p>}
      <Tabs aria-label="Multiplayer starting mode">
        <Tab active={mode === "fresh"} onClick={() => setMode("fresh")}>
          {freshStartLabel}
        </Tab>
        <Tab
          active={mode === "state"}
          badge={stateCount}
          disabled={stateCount === 0}
          onClick={() => setMode("state")}
        >
          Load state
        </Tab>
      </Tabs>
      {mode === "fresh" ? (
        <div className={styles.group}>
          <div className={styles.line}>
            <Play size={20} aria-hidden="true" />
            <span className={textStyles.lines}>
              <strong className={textStyles.name}>{freshStartLabel}</strong>
              <span className={textStyles.detail}>
                Boot the selected game normally when everyone readies up.
              </span>
            </span>
            <Button
              size="md"
              variant="primary"
              active={selected.kind === "fresh"}
              onClick={() => choose({ kind: "fresh" }, freshStartLabel)}
            >
              Use Start Fresh
            </Button>
          </div>
        </div>
      ) : groups ? (
        <StartingPointPicker groups={groups} selected={selected} onChoose={choose} />
      ) : (
        <p className={textStyles.detail}>Loading available save states...</p>
      )}
    </Modal>
  );
}

interface StartingPointPickerProps {
  groups: readonly NetplayStartingPointGroup[];
  onChoose: (point: DesktopNetplayStartingPoint, label: string) => void;
  selected: DesktopNetplayStartingPoint;
}

/**
 * Mounted only once groups exist, so its first render can already look for the selected state in
 * them.
 */
function StartingPointPicker({ groups, onChoose, selected }: StartingPointPickerProps) {
  // Points are compared by id, because the one in the snapshot need not be the same object as the
  // one in an option.
  const selectedId = createNetplayStartingPointId(selected);
  // Opens on the group that holds the selected state. When none does, as after a fresh start, it
  // opens on "singlePlayer", which has to match a group's id for a tab to be active.
  const [groupId, setGroupId] = useState(
    groups.find(({ options }) => options.some(({ id }) => id === selectedId))?.id ?? "singlePlayer",
  );
  // Can be undefined if no group has that id; then neither slots nor an empty message appear, only
  // the tabs.
  const group = groups.find(({ id }) => id === groupId);
  return (
    <div className={styles.group}>
      <Tabs aria-label="Save state source">
        {groups.map((it) => (
          <Tab
            key={it.id}
            active={it.id === groupId}
            badge={countAvailableOptions(it)}
            onClick={() => setGroupId(it.id)}
          >
            {it.label}
          </Tab>
        ))}
      </Tabs>
      {group?.options.length === 0 && <p className={textStyles.detail}>{group.emptyMessage}</p>}
      <div className={styles.slots}>
        {group?.options.map((option) => (
          <SaveSlot
            key={option.id}
            slot={option.chip}
            title={option.label}
            meta={option.description}
            badge={option.badge}
            preview={<HardDrive size={18} aria-hidden="true" />}
            previewImageSrc={option.previewImageUrl}
            active={option.id === selectedId}
            empty={option.empty}
            disabled={option.empty}
            onClick={() => onChoose(option.startingPoint, option.label)}
          />
        ))}
      </div>
    </div>
  );
}

/**
 * Lets a failed load still produce groups, so that the picker has its tabs and empty messages
 * instead of loading forever.
 */
const noStates = { libraryEntries: [], netplaySlots: [], singlePlayerSlots: [] };

/**
 * Returns an empty object until the first load ends, then groups, with an error message beside
 * them if the load failed.
 */
function useStartingPointGroups(gameId: string, coreId: string) {
  const { services } = useApplication();
  const [loaded, setLoaded] = useState<{
    errorMessage?: string;
    groups?: NetplayStartingPointGroup[];
  }>({});
  useEffect(() => {
    // Belongs to one run of the effect. An answer that comes after the game changed or the window
    // closed finds it false and is dropped, so it can't replace newer groups.
    let isCurrent = true;
    const show = (next: typeof loaded) => {
      if (isCurrent) setLoaded(next);
    };
    // The three lists load side by side but count as one: if a single request fails, the results
    // of the others aren't used and the failure branch runs.
    Promise.all([
      services.listSaveStates(gameId, coreId, "singlePlayer"),
      services.listSaveStates(gameId, coreId, "netplay"),
      services.listSaveStateLibrary({ gameId }),
    ]).then(
      ([singlePlayerSlots, netplaySlots, libraryEntries]) => {
        const states = { libraryEntries, netplaySlots, singlePlayerSlots };
        show({ groups: createNetplayStartingPointGroups(coreId, states) });
      },
      (error) => {
        // Something thrown that isn't an Error, or an Error with an empty message, ends up with
        // the general text below.
        const message = error instanceof Error ? error.message : "";
        show({
          errorMessage: message || "Save states could not be loaded.",
          groups: createNetplayStartingPointGroups(coreId, noStates),
        });
      },
    );
    // React runs this before the effect's next run and on unmount. It doesn't stop the requests,
    // it only makes their answers count for nothing.
    return () => {
      isCurrent = false;
    };
  }, [services, gameId, coreId]);
  return loaded;
}
