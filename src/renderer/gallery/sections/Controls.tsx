/*
 * Lays out the buttons, switches and text fields of the UI kit side by side in their sizes and
 * states. Most specimens are fixed markup produced by mapping over lists of variants and sizes.
 * Two pieces of state make the switches and the choice controls respond, and each is shared by two
 * controls, so using one visibly moves the other.
 */
import { Play, RotateCcw, Settings, Star } from "lucide-react";
import { useState } from "react";
import {
  Button,
  Chip,
  IconButton,
  Input,
  PlayButton,
  SegmentedButtonToggle,
  Textarea,
  Toggle,
  ViewToggle,
} from "../../src/ui-kit/index.ts";
import { Section, Specimen } from "./Specimen.tsx";

/**
 * The const assertion keeps the literal types, so the entries fit the size props instead of
 * widening to string. They also serve as React keys.
 */
const sizes = ["sm", "md", "lg"] as const;
/**
 * Both choice controls take this same list. The icon view has a label for each option too, and the
 * starting choice has to match one of the values.
 */
const choices = [
  { value: "play", label: "Play", icon: <Play size={14} /> },
  { value: "rate", label: "Rate", icon: <Star size={14} /> },
];

export function Controls() {
  // One boolean drives two switches. The opposite one shows !on and negates what it reports: while
  // on is true it appears off, and turning it on reports true, which sets on to false.
  const [on, setOn] = useState(true);
  // Held here rather than in either control, so picking "rate" in one selects it in the other.
  const [choice, setChoice] = useState("play");
  // Buttons that show only an icon are given an aria-label, since they have no text to be named
  // by. The disabled switches get no change handler and keep their fixed values.
  return (
    <Section title="Controls">
      {(["default", "primary"] as const).map((variant) => (
        <Specimen key={variant} name={`Button, ${variant}`}>
          {sizes.map((size) => (
            <Button key={size} variant={variant} size={size}>
              <Play size={14} /> Play {size}
            </Button>
          ))}
          <Button variant={variant} size="md" active>
            Active
          </Button>
          <Button variant={variant} size="md" disabled>
            Disabled
          </Button>
        </Specimen>
      ))}
      <Specimen name="Button, icon">
        {sizes.map((size) => (
          <Button key={size} variant="icon" size={size} aria-label={`Settings ${size}`}>
            <Settings size={15} />
          </Button>
        ))}
        <Button variant="icon" size="md" active aria-label="Active">
          <Settings size={15} />
        </Button>
        <Button variant="icon" size="md" disabled aria-label="Disabled">
          <Settings size={15} />
        </Button>
      </Specimen>
      <Specimen name="IconButton">
        {sizes.map((size) => (
          <IconButton key={size} size={size} aria-label={`Reset ${size}`}>
            <RotateCcw size={15} />
          </IconButton>
        ))}
        <IconButton active aria-label="Active">
          <RotateCcw size={15} />
        </IconButton>
        <IconButton disabled aria-label="Disabled">
          <RotateCcw size={15} />
        </IconButton>
      </Specimen>
      <Specimen name="PlayButton">
        {sizes.map((size) => (
          <PlayButton key={size} size={size} aria-label={`Play ${size}`} />
        ))}
        <PlayButton disabled aria-label="Disabled" />
      </Specimen>
      <Specimen name="Chip">
        <Chip>All</Chip>
        <Chip active>Puzzle</Chip>
        <Chip disabled>Disabled</Chip>
      </Specimen>
      <Specimen name="Toggle">
        <Toggle aria-label="Switch" on={on} onChange={setOn} />
        <Toggle aria-label="Opposite switch" on={!on} onChange={(opposite) => setOn(!opposite)} />
        <Toggle aria-label="Disabled, on" on disabled />
        <Toggle aria-label="Disabled, off" on={false} disabled />
      </Specimen>
      <Specimen name="SegmentedButtonToggle and ViewToggle">
        <SegmentedButtonToggle
          ariaLabel="Choice"
          options={choices}
          value={choice}
          onChange={setChoice}
        />
        <ViewToggle
          aria-label="Choice by icon"
          options={choices}
          value={choice}
          onChange={setChoice}
        />
      </Specimen>
      <Specimen stacked name="Input">
        <Input aria-label="Name" placeholder="Your gamer tag" />
        <Input aria-label="Filled" defaultValue="marisol" />
        <Input aria-label="Disabled" disabled defaultValue="Disabled" />
      </Specimen>
      <Specimen stacked name="Textarea">
        <Textarea aria-label="Notes" placeholder="Notes on this save" />
      </Specimen>
    </Section>
  );
}
