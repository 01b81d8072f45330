/*
 * Draws the head of a panel: icon, texts and actions. Eyebrow and meta share a line above the
 * title, and that line is left out when neither is given.
 */
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./PanelHeader.module.css";

/**
 * HTML's `title` is a string attribute, taken out to make room for content.
 */
interface PanelHeaderProps extends Omit<ComponentPropsWithoutRef<"div">, "title"> {
  icon?: ReactNode;
  eyebrow?: ReactNode;
  title?: ReactNode;
  subtitle?: ReactNode;
  meta?: ReactNode;
  actions?: ReactNode;
  dense?: boolean;
}

export function PanelHeader({
  icon,
  eyebrow,
  title,
  subtitle,
  meta,
  actions,
  dense = false,
  className,
  ...rest
}: PanelHeaderProps) {
  // The title is set in a div and adds no heading to the page's outline; a caller who wants one
  // passes a heading element.
  return (
    <div className={classNames(styles.header, dense && styles.dense, className)} {...rest}>
      <Slot className={styles.icon}>{icon}</Slot>
      <div className={styles.text}>
        {(isGiven(eyebrow) || isGiven(meta)) && (
          <div className={styles.kicker}>
            <Slot>{eyebrow}</Slot>
            <Slot>{meta}</Slot>
          </div>
        )}
        <Slot as="div" className={styles.title}>
          {title}
        </Slot>
        <Slot as="div" className={styles.subtitle}>
          {subtitle}
        </Slot>
      </div>
      <Slot as="div" className={styles.actions}>
        {actions}
      </Slot>
    </div>
  );
}
