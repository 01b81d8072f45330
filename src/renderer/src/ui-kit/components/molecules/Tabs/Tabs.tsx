/*
 * Draws a tab list and its tabs as ARIA-labelled markup. No state is kept here: the caller decides
 * which tab is active.
 */
import type { ComponentPropsWithoutRef, ComponentPropsWithRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { Slot } from "../../Slot.tsx";
import styles from "./Tabs.module.css";

export function Tabs({ className, ...rest }: ComponentPropsWithoutRef<"div">) {
  return <div role="tablist" className={classNames(styles.tabs, className)} {...rest} />;
}

interface TabProps extends ComponentPropsWithRef<"button"> {
  active?: boolean;
  badge?: ReactNode;
}

/**
 * The rest comes after the fixed attributes, so a caller can replace aria-selected or the type,
 * while className is merged.
 */
export function Tab({ active = false, badge, className, children, ...rest }: TabProps) {
  return (
    <button
      type="button"
      role="tab"
      aria-selected={active}
      className={classNames(styles.tab, className)}
      {...rest}
    >
      {children}
      <Slot className={styles.badge}>{badge}</Slot>
    </button>
  );
}
