/*
 * Wraps its children together with a bubble tied to the wrapper by a generated id; no state here
 * tracks hover or focus, and the bubble is rendered whenever the tooltip isn't disabled.
 */
import type { ReactNode } from "react";
import { useId } from "react";
import { classNames } from "../../../utils/class-names.ts";
import styles from "./Tooltip.module.css";

interface TooltipProps {
  content: ReactNode;
  children: ReactNode;
  placement?: "top" | "bottom" | "left" | "right";
  disabled?: boolean;
  bubbleClassName?: string;
}

export function Tooltip({
  content,
  children,
  placement = "top",
  disabled = false,
  bubbleClassName,
}: TooltipProps) {
  const id = useId();
  // useId has to run before this return, since hooks must be called in the same order on each
  // render.
  if (disabled) return <span className={styles.wrapper}>{children}</span>;
  return (
    <span className={styles.wrapper} aria-describedby={id}>
      {children}
      <span
        id={id}
        role="tooltip"
        className={classNames(styles.bubble, bubbleClassName)}
        data-placement={placement}
      >
        {content}
      </span>
    </span>
  );
}
