/*
 * Draws a sidebar from parts that the caller puts together: the aside itself, sections with an
 * optional title, and a spacer to set between them.
 */
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { SectionLabel } from "../../atoms/SectionLabel/SectionLabel.tsx";
import { isGiven } from "../../Slot.tsx";
import styles from "./Sidebar.module.css";

export function Sidebar({ className, ...rest }: ComponentPropsWithoutRef<"aside">) {
  return <aside className={classNames(styles.sidebar, className)} {...rest} />;
}

/**
 * Leaves out the div's own title, which takes only a string and would show as a tooltip.
 */
interface SidebarSectionProps extends Omit<ComponentPropsWithoutRef<"div">, "title"> {
  title?: ReactNode;
}

/**
 * Without a title no label element is drawn.
 */
export function SidebarSection({ title, className, children, ...rest }: SidebarSectionProps) {
  return (
    <div className={classNames(styles.section, className)} {...rest}>
      {isGiven(title) && <SectionLabel className={styles.title}>{title}</SectionLabel>}
      {children}
    </div>
  );
}

export function SidebarSpacer({ className, ...rest }: ComponentPropsWithoutRef<"div">) {
  return <div className={classNames(styles.spacer, className)} {...rest} />;
}
