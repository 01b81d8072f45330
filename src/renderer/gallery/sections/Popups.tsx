/*
 * Shows the parts that open over the page, or are used inside such parts, with fixed sample data.
 * Selects, popovers and tooltips get no open state from here, while the two modals are driven by
 * one state value. A picked search result travels back through a callback into state and is
 * printed beside the search field. The same list of systems feeds the selects, also those nested
 * in popovers and in a modal, so a select can be tried inside another layer.
 */
import { Download, Folder, Gamepad2, HelpCircle, Trash2 } from "lucide-react";
import { useState } from "react";
import {
  Button,
  DropdownCanvas,
  IconButton,
  MenuItem,
  Modal,
  Popover,
  Search,
  Select,
  Tooltip,
} from "../../src/ui-kit/index.ts";
import { sampleGames } from "../samples/games.ts";
import { Section, Specimen } from "./Specimen.tsx";
import styles from "./sections.module.css";

/**
 * Kept as literals so that a size can be passed on as a prop and compared in the menu specimen,
 * where "sm" goes without a description and "md" is the selected item.
 */
const sizes = ["sm", "md", "lg"] as const;
/**
 * Options shared by the selects of this section, whatever their label says; the "Format" selects
 * in the popovers list systems too. "gba" has to stay in the list, as the sized selects name it as
 * their default value. One entry is disabled so that an option that can't be picked is on show.
 */
const systems = [
  { value: "gb", label: "Game Boy" },
  { value: "gba", label: "Game Boy Advance" },
  { value: "genesis", label: "Genesis" },
  { value: "n64", label: "Nintendo 64" },
  { value: "ps1", label: "PlayStation", disabled: true },
  { value: "saturn", label: "Saturn" },
  { value: "snes", label: "Super Nintendo" },
];
/**
 * Maps at most nine sample games to the shape Search takes. It runs once when the module loads, so
 * the array keeps its identity between renders. Index 1, the second result, is disabled to show
 * such a row among normal ones.
 */
const results = sampleGames.slice(0, 9).map((game, index) => ({
  id: game.id,
  title: game.title,
  subtitle: game.genre,
  meta: game.system,
  imageSrc: game.cover,
  disabled: index === 1,
}));

/**
 * Renders the popups from two pieces of state, one for the modals and one for the search. The
 * popovers and tooltips are mapped over their placements, and the placement doubles as React key
 * and as part of the visible or accessible name, so a placement may appear only once per list.
 */
export function Popups() {
  // One value for both modals instead of two booleans, so they can't be open together: "open"
  // shows the dialog, "locked" the notice, and "closed" neither.
  const [dialog, setDialog] = useState<"closed" | "open" | "locked">("closed");
  // Title of the last result picked, shown in the output element so that the effect of
  // onResultSelect can be seen.
  const [chosen, setChosen] = useState("");
  // Used by the first modal as its onClose and by its "Choose folder" button, which therefore only
  // shuts the dialog and picks nothing. The notice is given no onClose.
  const close = () => setDialog("closed");
  // The last popover leaves out the width the others set to 250, to show one sized without it.
  // "Open dialog" sits in a tooltip, which tries a trigger that also opens a modal.
  return (
    <Section title="Popups">
      <Specimen name="Select">
        {sizes.map((size) => (
          <Select
            key={size}
            aria-label={`System, ${size}`}
            size={size}
            options={systems}
            defaultValue="gba"
          />
        ))}
        <Select aria-label="Nothing chosen" options={systems} placeholder="Choose a system" />
        <Select aria-label="Disabled" options={systems} disabled />
      </Specimen>
      <Specimen name="Search">
        <Search
          aria-label="Find a game"
          placeholder="Find a game"
          results={results}
          onResultSelect={({ title }) => setChosen(title)}
        />
        <output aria-label="Chosen game">{chosen}</output>
      </Specimen>
      <Specimen name="Search, waiting and empty">
        <Search aria-label="Slow search" placeholder="Slow search" loading />
        <Search aria-label="Vain search" placeholder="Vain search" emptyText="Nothing found." />
      </Specimen>
      <Specimen name="Popover">
        {(["bottom-start", "bottom-end", "top-start", "top-end"] as const).map((placement) => (
          <Popover
            key={placement}
            placement={placement}
            width={250}
            trigger={<Button size="md">{placement}</Button>}
          >
            <MenuItem size="sm" icon={<Download size={15} />} label="Export" shortcut="Ctrl E" />
            <MenuItem size="sm" icon={<Trash2 size={15} />} label="Delete" tone="danger" />
            <Select
              aria-label={`Format, ${placement}`}
              placeholder="Choose a format"
              options={systems}
              width="100%"
            />
          </Popover>
        ))}
        <Popover placement="bottom-end" trigger={<Button size="md">content-wide</Button>}>
          <MenuItem size="sm" icon={<Download size={15} />} label="Export" />
        </Popover>
      </Specimen>
      <Specimen name="Tooltip">
        {(["top", "bottom", "left", "right"] as const).map((placement) => (
          <Tooltip key={placement} placement={placement} content="Shown on hover and on focus">
            <IconButton size="lg" aria-label={`Help, ${placement}`}>
              <HelpCircle size={17} />
            </IconButton>
          </Tooltip>
        ))}
      </Specimen>
      <Specimen name="Modal">
        <Tooltip content="Asks where your games are">
          <Button size="md" onClick={() => setDialog("open")}>
            Open dialog
          </Button>
        </Tooltip>
        <Button size="md" onClick={() => setDialog("locked")}>
          Open notice
        </Button>
        <Modal
          open={dialog === "open"}
          onClose={close}
          title="Add games"
          headerActions={<Button>Learn more</Button>}
        >
          <div className={styles.stack}>
            <p>Point at a folder, and every game in it joins your library.</p>
            <Select
              aria-label="System of the games"
              placeholder="Find out the system of each game"
              size="md"
              options={systems}
              width="100%"
            />
            <Button size="md" variant="primary" onClick={close}>
              <Folder size={15} /> Choose folder
            </Button>
          </div>
        </Modal>
        <Modal
          open={dialog === "locked"}
          title="Saving your game"
          hideClose
          disableBackdropClose
          disableEscClose
        >
          <p>This takes a moment. The window can still be moved and closed.</p>
        </Modal>
      </Specimen>
      <Specimen wide name="DropdownCanvas and MenuItem">
        {(["violet", "plain"] as const).map((tone) => (
          <DropdownCanvas key={tone} tone={tone} className={styles.panel}>
            {sizes.map((size) => (
              <MenuItem
                key={size}
                size={size}
                icon={<Gamepad2 size={16} />}
                label={`Play, ${size}`}
                meta="2 h"
                description={size === "sm" ? undefined : "Goes on where you left"}
                selected={size === "md"}
              />
            ))}
          </DropdownCanvas>
        ))}
        <DropdownCanvas tone="plain" padding="sm" className={styles.panel}>
          {(["default", "success", "warning", "danger"] as const).map((tone) => (
            <MenuItem key={tone} selected tone={tone} label={tone} shortcut="F1" />
          ))}
          <MenuItem disabled label="Disabled" />
        </DropdownCanvas>
      </Specimen>
    </Section>
  );
}
