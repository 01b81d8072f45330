/*
 * Lays out short facts as a description list, one cell to a fact, with an icon and a further line
 * of text where the fact brings them.
 */
import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { classNames } from "../../../ui-kit/index.ts";
import styles from "./FactCells.module.css";

interface Fact {
  icon?: LucideIcon;
  /**
   * Also the React key of the cell, so captions must differ within one list.
   */
  caption: string;
  value: string;
  text?: ReactNode;
}

export function FactCells({ facts, narrow }: { facts: readonly Fact[]; narrow?: boolean }) {
  return (
    <dl className={classNames(styles.cells, narrow && styles.narrow)}>
      {facts.map(({ icon: Icon, caption, value, text }) => (
        <div key={caption}>
          {Icon && <Icon size={16} aria-hidden="true" />}
          <dt>{caption}</dt>
          <dd>{value}</dd>
          {text && <dd className={styles.text}>{text}</dd>}
        </div>
      ))}
    </dl>
  );
}
