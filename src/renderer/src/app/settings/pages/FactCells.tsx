import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import styles from "./FactCells.module.css";

interface Fact {
  icon?: LucideIcon;
  caption: string;
  value: string;
  text?: ReactNode;
}

export function FactCells({ facts }: { facts: readonly Fact[] }) {
  return (
    <dl className={styles.cells}>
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
