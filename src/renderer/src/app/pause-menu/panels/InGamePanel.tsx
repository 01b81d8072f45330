/*
 * Supplies the common frame, the button hints and the selectable rows from which the pause menu's
 * panels are built. The frame follows the selected position in the pause menu store to keep that
 * row in view, and a row compares its own index with the same position to know whether it is
 * highlighted. A panel must therefore number its rows exactly as the menu's selection counts them.
 */
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { useStore } from "zustand";
import { Button, classNames } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { Highlighted } from "../HighlightAnnouncer.tsx";
import styles from "../pause-menu.module.css";
import { usePrintedLetters } from "../usePrintedLetters.ts";
import { useSelectionInView } from "../useSelectionInView.ts";

interface InGamePanelProps {
  children: ReactNode;
  description: string;
  eyebrow: string;
  /**
   * The button text doubles as the React key, so it must be unique within one list of hints.
   */
  hints: readonly (readonly [button: string, label: string])[];
  title: string;
  toolbar?: ReactNode;
}

/** What all panels share: what they are, what the buttons do, and a way back. Their rows scroll. */
export function InGamePanel({
  children,
  description,
  eyebrow,
  hints,
  title,
  toolbar,
}: InGamePanelProps) {
  const { pauseMenu, pauseMenuActions } = useApplication();
  const selectedRow = useStore(pauseMenu.store, (state) => state.panelSelectionIndex);
  const rowsRef = useSelectionInView(selectedRow);
  return (
    <section className={styles.panel}>
      <div className={styles.header}>
        <div className={styles.headerText}>
          <span className={styles.eyebrow}>{eyebrow}</span>
          <h2 className={styles.title}>{title}</h2>
          <p className={styles.description}>{description}</p>
        </div>
        <Button size="md" onClick={pauseMenuActions.closeGameplayToolsPanel}>
          Back
        </Button>
      </div>
      <ControlHints hints={hints} />
      {toolbar && <div className={styles.toolbar}>{toolbar}</div>}
      <div ref={rowsRef} className={styles.rows}>
        {children}
      </div>
    </section>
  );
}

/**
 * Button names pass through toPrintedLetters before display, so callers write the generic name,
 * such as "A". Exported because the overwrite question shows hints without the rest of the frame.
 */
export function ControlHints({ hints }: Pick<InGamePanelProps, "hints">) {
  const toPrintedLetters = usePrintedLetters();
  return (
    <ul className={styles.hints} aria-label="Controller controls">
      {hints.map(([button, label]) => (
        <li key={button}>
          <kbd>{toPrintedLetters(button)}</kbd>
          {label}
        </li>
      ))}
    </ul>
  );
}

interface PanelRowProps extends ComponentPropsWithoutRef<"div"> {
  index: number;
  label: string;
  /** What a key would act on or change, for those who don't see it. */
  value?: string | undefined;
}

/** A click anywhere in it selects it first. */
export function PanelRow({ children, className, index, label, value, ...rest }: PanelRowProps) {
  const { pauseMenu } = useApplication();
  // The selector yields a boolean, so a move from row 2 to row 3 changes the result for just those
  // two rows.
  const isSelected = useStore(pauseMenu.store, (state) => state.panelSelectionIndex === index);
  // The capture phase runs before a button's own click handler, so the selection is already on
  // this row when the button acts. The remaining props are spread last, which means an
  // onClickCapture passed by a caller would replace this one.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields of a form
    <div
      role="group"
      aria-label={label}
      className={classNames(styles.row, className)}
      data-selected-panel-row={isSelected || undefined}
      onClickCapture={() => pauseMenu.setPanelSelectionIndex(index)}
      {...rest}
    >
      {isSelected && <Highlighted text={value ? `${label}: ${value}` : label} />}
      {children}
    </div>
  );
}
