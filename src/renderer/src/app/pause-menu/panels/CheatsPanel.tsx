/*
 * Builds the panel for finding, downloading, switching and entering cheats. One numbered list of
 * rows runs through it: the search button is row 0, the search results follow and the saved sets
 * come last, and the selection in the pauseMenu store is an index into that list. Clicks on a
 * row's controls first move the selection there and then call runCheatAction with the kind of row.
 * The form for manual cheats stands outside the numbering.
 */
import type { CheatCandidate, CheatSet } from "@retrovane/shared/cheats";
import { Search, ShieldOff, Trash2 } from "lucide-react";
import type { ReactNode } from "react";
import { useStore } from "zustand";
import { Badge, Button, EmptyState, Input, Textarea, Toggle } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { Highlighted } from "../HighlightAnnouncer.tsx";
import styles from "../pause-menu.module.css";
import { cheatSetPanelActionIds } from "../pause-menu-items.ts";
import { type CheatPanelRow, createCheatPanelRows } from "./cheat-rows.ts";
import { InGamePanel, PanelRow } from "./InGamePanel.tsx";

export function CheatsPanel() {
  const { cheats, panelActions, pauseMenu } = useApplication();
  const { cheatCandidates, cheatSets } = useStore(cheats.store);
  const isSearchSelected = useStore(pauseMenu.store, (state) => state.panelSelectionIndex === 0);
  // The index is taken over the whole list before it is cut into sections, so a row's number
  // agrees with panelSelectionIndex and doesn't restart at each heading.
  const rows = createCheatPanelRows({ cheatCandidates, cheatSets }).map((row, index) => (
    <CheatRow key={createKey(row)} index={index} row={row} />
  ));
  // Skips the search row and the candidates. With three candidates and two sets it is 4: slice(1,
  // 4) gives the results at 1 to 3, and slice(4) the sets at 4 and 5. It relies on
  // createCheatPanelRows keeping the order search, candidates, sets.
  const firstSet = 1 + cheatCandidates.length;
  return (
    <InGamePanel
      eyebrow="Cheats"
      title="Download or enter cheats"
      description="Pick the closest server match, then toggle downloaded cheats on or off."
      hints={[
        ["Up / Down", "Row"],
        ["Left / Right", "Cheat action"],
        ["A", "Use action"],
        ["B", "Back"],
      ]}
      toolbar={
        <Button
          size="md"
          variant="primary"
          data-selected={isSearchSelected}
          onClick={() => {
            pauseMenu.setPanelSelectionIndex(0);
            panelActions.runCheatAction({ kind: "search" });
          }}
        >
          <Search size={16} aria-hidden="true" />
          Find Cheats
          {isSearchSelected && <Highlighted text="Find Cheats" />}
        </Button>
      }
    >
      {cheatCandidates.length > 0 && (
        <CheatSection title="Search Results" count={cheatCandidates.length}>
          {rows.slice(1, firstSet)}
        </CheatSection>
      )}
      <CheatSection title="Saved Cheats" count={cheatSets.length}>
        {cheatSets.length > 0 ? (
          rows.slice(firstSet)
        ) : (
          <EmptyState
            icon={<ShieldOff size={22} aria-hidden="true" />}
            message="No cheats saved"
            hint="Find server cheats or add one manually."
          />
        )}
      </CheatSection>
      <ManualCheat />
    </InGamePanel>
  );
}

function createKey(row: CheatPanelRow): string {
  // The prefix keeps a candidate and a saved set apart even if their ids are equal.
  if (row.kind === "candidate") return `candidate:${row.candidate.gameId}`;
  return row.kind === "cheatSet" ? `set:${row.cheatSet.id}` : row.kind;
}

function CheatSection({
  children,
  count,
  title,
}: {
  children: ReactNode;
  count: number;
  title: string;
}) {
  return (
    <section aria-label={title} className={styles.section}>
      <h3 className={styles.sectionTitle}>
        {title} <Badge>{count}</Badge>
      </h3>
      {children}
    </section>
  );
}

function CheatRow({ index, row }: { index: number; row: CheatPanelRow }) {
  // The search row is drawn as the toolbar button. Returning here also narrows the type, so what
  // isn't a candidate below must be a set.
  if (row.kind === "search") return null;
  return row.kind === "candidate" ? (
    <CheatCandidateRow index={index} candidate={row.candidate} />
  ) : (
    <CheatSetRow index={index} cheatSet={row.cheatSet} />
  );
}

function CheatCandidateRow({ candidate, index }: { candidate: CheatCandidate; index: number }) {
  const { panelActions, pauseMenu } = useApplication();
  const isSelected = useStore(pauseMenu.store, (state) => state.panelSelectionIndex === index);
  // Similarity is treated as a fraction: 0.876 is shown as 88% match.
  return (
    <PanelRow index={index} label={candidate.displayName} value="Download Cheats">
      <Badge>{`${Math.round(candidate.similarity * 100)}% match`}</Badge>
      <span className={styles.rowText}>
        <strong>{candidate.displayName}</strong>
        <span>{candidate.gameId}</span>
      </span>
      <Button
        size="md"
        data-selected={isSelected}
        onClick={() => {
          pauseMenu.setPanelSelectionIndex(index);
          panelActions.runCheatAction({ candidate, kind: "candidate" });
        }}
      >
        Download Cheats
      </Button>
    </PanelRow>
  );
}

function CheatSetRow({ cheatSet, index }: { cheatSet: CheatSet; index: number }) {
  const { panelActions, pauseMenu } = useApplication();
  // Undefined unless this row is selected. The remainder keeps the action index within the list
  // however far it has run up: with two actions, 3 % 2 gives the second.
  const focusedAction = useStore(pauseMenu.store, (state) =>
    state.panelSelectionIndex === index
      ? cheatSetPanelActionIds[state.panelActionIndex % cheatSetPanelActionIds.length]
      : undefined,
  );
  const { enabled, lines, name, type } = cheatSet;
  const run = (actionId: (typeof cheatSetPanelActionIds)[number]) => {
    // Sets the row and the action together, so that the highlight lands on the control that was
    // clicked before the action runs.
    pauseMenu.setPanelSelectionIndex(index, cheatSetPanelActionIds.indexOf(actionId));
    panelActions.runCheatAction({ cheatSet, kind: "cheatSet" }, actionId);
  };
  // Names what a press will do, not the present state: an enabled set reads Disable. The row's
  // value falls back to it whenever delete isn't the focused action.
  const toggleLabel = enabled ? "Disable" : "Enable";
  return (
    <PanelRow
      index={index}
      label={name}
      value={focusedAction === "delete" ? "Delete" : toggleLabel}
    >
      <Toggle
        aria-label={`${toggleLabel} ${name}`}
        data-selected={focusedAction === "toggle"}
        on={enabled}
        onChange={() => run("toggle")}
      />
      <span className={styles.rowText}>
        <strong>{name}</strong>
        <span>{`${type} / ${lines.length} ${lines.length === 1 ? "line" : "lines"}`}</span>
      </span>
      <Button size="md" data-selected={focusedAction === "delete"} onClick={() => run("delete")}>
        <Trash2 size={16} aria-hidden="true" />
        Delete
      </Button>
    </PanelRow>
  );
}

function ManualCheat() {
  const { cheats, panelActions } = useApplication();
  // Both fields live in the cheats store, so the text isn't lost merely because the form is
  // unmounted. The button needs lines that are more than whitespace; a name isn't demanded here.
  const { manualCheatInput, manualCheatName } = useStore(cheats.store);
  return (
    <section aria-label="Manual Cheat" className={styles.section}>
      <h3 className={styles.sectionTitle}>Manual Cheat</h3>
      <Input
        aria-label="Cheat name"
        placeholder="Cheat name"
        value={manualCheatName}
        onChange={(event) => cheats.setManualCheatName(event.target.value)}
      />
      <Textarea
        aria-label="Cheat lines"
        placeholder="Paste cheat lines"
        rows={4}
        value={manualCheatInput}
        onChange={(event) => cheats.setManualCheatInput(event.target.value)}
      />
      <Button
        size="md"
        variant="primary"
        disabled={manualCheatInput.trim() === ""}
        onClick={panelActions.saveManualCheat}
      >
        Add Manual Cheat
      </Button>
    </section>
  );
}
