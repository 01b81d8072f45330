import type { ReactNode } from "react";
import { SectionLabel } from "../../src/ui-kit/index.ts";
import styles from "./sections.module.css";

interface SectionProps {
  title: string;
  children: ReactNode;
}

export function Section({ title, children }: SectionProps) {
  return (
    <section id={title} className={styles.section}>
      <h2>{title}</h2>
      <div className={styles.specimens}>{children}</div>
    </section>
  );
}

interface SpecimenProps {
  name: string;
  /** Takes the whole row instead of a part of it. */
  wide?: boolean;
  /** Sets what is shown one under another, each as wide as the specimen. */
  stacked?: boolean;
  children: ReactNode;
}

export function Specimen({ name, wide = false, stacked = false, children }: SpecimenProps) {
  return (
    <div className={wide ? styles.wideSpecimen : styles.specimen}>
      <SectionLabel withLine>{name}</SectionLabel>
      <div className={stacked ? styles.stack : styles.row}>{children}</div>
    </div>
  );
}
