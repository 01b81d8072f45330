/*
 * Draws a dot for a presence, passed on as data-status, with independent classes for pulsing and
 * framed.
 */
import type { ComponentPropsWithoutRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import type { Presence } from "../../../vocabulary.ts";
import styles from "./StatusDot.module.css";

interface StatusDotProps extends ComponentPropsWithoutRef<"span"> {
  status: Presence;
  pulsing?: boolean;
  framed?: boolean;
}

/**
 * The status has no default, so a caller must choose one, while both effects are off unless asked
 * for.
 */
export function StatusDot({
  status,
  pulsing = false,
  framed = false,
  className,
  ...rest
}: StatusDotProps) {
  return (
    <span
      className={classNames(
        styles.dot,
        pulsing && styles.pulsing,
        framed && styles.framed,
        className,
      )}
      data-status={status}
      {...rest}
    />
  );
}
