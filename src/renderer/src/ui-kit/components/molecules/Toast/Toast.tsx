/*
 * Draws one notification from optional parts: icon, texts, action and close button. The tone sets
 * both the ARIA role and the colour of the icon. It has no state and no timer, so its owner must
 * take it away, for example when onClose is called.
 */
import { X } from "lucide-react";
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import type { Tone } from "../../../vocabulary.ts";
import { IconButton } from "../../atoms/IconButton/IconButton.tsx";
import { Thumbnail } from "../../atoms/Thumbnail/Thumbnail.tsx";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./Toast.module.css";

export type ToastTone = "default" | "success" | "warning" | "danger" | "violet";

/**
 * The div's own title takes only a string, so it is left out here to let any node be a title.
 */
interface ToastProps extends Omit<ComponentPropsWithoutRef<"div">, "title"> {
  tone?: ToastTone;
  icon?: ReactNode;
  title?: ReactNode;
  message?: ReactNode;
  action?: ReactNode;
  onClose?: () => void;
}

/**
 * Tones without an entry, such as warning, get a violet icon through the fallback in Toast.
 */
const iconTones: Partial<Record<ToastTone, Tone>> = { success: "green", danger: "red" };

export function Toast({
  tone = "default",
  icon,
  title,
  message,
  action,
  onClose,
  className,
  ...rest
}: ToastProps) {
  // The role alert is announced at once, status only when the screen reader is idle.
  return (
    <div
      role={tone === "danger" ? "alert" : "status"}
      className={classNames(styles.toast, className)}
      data-tone={tone}
      {...rest}
    >
      {isGiven(icon) && (
        <Thumbnail size="sm" shape="soft" tone={iconTones[tone] ?? "violet"}>
          {icon}
        </Thumbnail>
      )}
      <div className={styles.text}>
        <Slot className={styles.title}>{title}</Slot>
        <Slot className={styles.message}>{message}</Slot>
      </div>
      <Slot as="div" className={styles.action}>
        {action}
      </Slot>
      {onClose && (
        <IconButton size="sm" aria-label="Dismiss notification" onClick={() => onClose()}>
          <X size={13} aria-hidden="true" />
        </IconButton>
      )}
    </div>
  );
}
