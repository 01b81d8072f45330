/*
 * Draws a person or similar entry as a row: avatar with an optional status dot, name line,
 * subtitle and extras at the end. The row itself can be pressed when it has an onClick; the
 * handlers pass through pressable, and the actions sit in a wrapper that keeps their clicks from
 * the row.
 */
import type { ComponentPropsWithRef, CSSProperties, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { pressable } from "../../../utils/pressable.ts";
import type { ControlSize, Presence, Shape } from "../../../vocabulary.ts";
import type { AvatarTone } from "../../atoms/Avatar/Avatar.tsx";
import { Avatar } from "../../atoms/Avatar/Avatar.tsx";
import { StatusDot } from "../../atoms/StatusDot/StatusDot.tsx";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./UserRow.module.css";

interface UserRowProps extends ComponentPropsWithRef<"div"> {
  name?: ReactNode;
  tag?: ReactNode;
  subtitle?: ReactNode;
  meta?: ReactNode;
  /**
   * Drawn without a wrapper, so unlike a click in the actions, one in here also reaches the row's
   * onClick.
   */
  right?: ReactNode;
  actions?: ReactNode;
  avatar?: ReactNode;
  avatarImageSrc?: string | null | undefined;
  avatarImageAlt?: string | null | undefined;
  /**
   * Left undefined, no inline style is set on the avatar.
   */
  avatarBackground?: CSSProperties["background"];
  avatarTone?: AvatarTone;
  avatarShape?: Shape;
  status?: Presence;
  /**
   * Matters only together with status, since without one no dot is drawn.
   */
  statusPulsing?: boolean;
  active?: boolean;
  size?: ControlSize;
  disabled?: boolean;
}

/**
 * The handlers, role and tabIndex are taken out of the rest so that pressable can combine them
 * with disabled; left in the rest, which is spread later, they would overwrite what it returns.
 */
export function UserRow({
  name,
  tag,
  subtitle,
  meta,
  right,
  actions,
  avatar,
  avatarImageSrc,
  avatarImageAlt,
  avatarBackground,
  avatarTone = "violet",
  avatarShape = "circle",
  status,
  statusPulsing = false,
  active = false,
  size = "md",
  disabled = false,
  onClick,
  onKeyDown,
  role,
  tabIndex,
  className,
  ...rest
}: UserRowProps) {
  // The clickable style needs both an onClick and an enabled row. When disabled is false,
  // aria-disabled becomes undefined and the attribute is left out.
  return (
    <div
      className={classNames(
        styles.row,
        active && styles.active,
        onClick && !disabled && styles.clickable,
        disabled && styles.disabled,
        className,
      )}
      data-size={size}
      aria-disabled={disabled || undefined}
      {...pressable({ onClick, onKeyDown, role, tabIndex }, disabled)}
      {...rest}
    >
      <Avatar
        size={size}
        shape={avatarShape}
        tone={avatarTone}
        imageSrc={avatarImageSrc}
        imageAlt={avatarImageAlt}
        style={avatarBackground === undefined ? undefined : { background: avatarBackground }}
        status={status && <StatusDot framed status={status} pulsing={statusPulsing} />}
      >
        {avatar}
      </Avatar>
      <div className={styles.text}>
        <div className={styles.line}>
          <span className={styles.name}>{name}</span>
          <Slot className={styles.tag}>{tag}</Slot>
        </div>
        <Slot className={styles.subtitle}>{subtitle}</Slot>
      </div>
      <Slot className={styles.meta}>{meta}</Slot>
      {right}
      {isGiven(actions) && (
        // biome-ignore lint/a11y/noStaticElementInteractions: only keeps clicks from the row
        // biome-ignore lint/a11y/useKeyWithClickEvents: only keeps clicks from the row
        <div className={styles.actions} onClick={(event) => event.stopPropagation()}>
          {actions}
        </div>
      )}
    </div>
  );
}
