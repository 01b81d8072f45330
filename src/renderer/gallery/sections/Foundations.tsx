/*
 * Shows the theme's colours and type styles by building CSS variable names from lists of words, so
 * a name here must match a variable in the stylesheets.
 */
import type { CSSProperties } from "react";
import { Section, Specimen } from "./Specimen.tsx";
import styles from "./sections.module.css";

/**
 * The name "surface-1" becomes var(--color-surface-1).
 */
const grounds = ["ground", "surface-1", "surface-2", "surface-3", "accent"];
const tints = ["violet", "pink", "green", "amber", "red", "cyan", "blue", "fire"];
const types = [
  "display",
  "heading",
  "title",
  "label",
  "label-small",
  "text",
  "text-small",
  "figure",
];

export function Foundations() {
  // Comparing with grounds checks for the same array, not equal contents, to choose the heading.
  // The cast is needed because CSSProperties has no custom properties such as --swatch.
  return (
    <Section title="Foundations">
      {[grounds, tints].map((names) => (
        <Specimen key={names[0]} wide stacked name={names === grounds ? "Grounds" : "Tints"}>
          <div className={styles.swatches}>
            {names.map((name) => (
              <span
                key={name}
                className={styles.swatch}
                style={{ "--swatch": `var(--color-${name})` } as CSSProperties}
              >
                {name}
              </span>
            ))}
          </div>
        </Specimen>
      ))}
      <Specimen wide stacked name="Type">
        {types.map((name) => (
          <span key={name} style={{ font: `var(--type-${name})` }}>
            {name}: The night ferry leaves at 21:40
          </span>
        ))}
      </Specimen>
    </Section>
  );
}
