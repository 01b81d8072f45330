/*
 * Draws one save as a single button with slot text, preview picture, title, meta and an optional
 * badge. It holds no state: active sets the class, the pressed state and the badge's variant,
 * while empty changes just the class, so an empty slot can still be clicked.
 */
import type { ComponentPropsWithRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import type { Tone } from "../../../vocabulary.ts";
import { Badge } from "../../atoms/Badge/Badge.tsx";
import { Thumbnail } from "../../atoms/Thumbnail/Thumbnail.tsx";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./SaveSlot.module.css";

/**
 * The button's own slot and title attributes take strings; leaving them out lets these props hold
 * any node instead.
 */
interface SaveSlotProps extends Omit<ComponentPropsWithRef<"button">, "slot" | "title"> {
  slot?: ReactNode;
  title?: ReactNode;
  meta?: ReactNode;
  preview?: ReactNode;
  previewImageSrc?: string | null | undefined;
  previewImageAlt?: string | null | undefined;
  tone?: Tone;
  badge?: ReactNode;
  active?: boolean;
  empty?: boolean;
}

export function SaveSlot({
  slot,
  title,
  meta,
  preview,
  previewImageSrc,
  previewImageAlt,
  tone = "violet",
  badge,
  active = false,
  empty = false,
  className,
  ...rest
}: SaveSlotProps) {
  // The remaining props are spread after type and aria-pressed, so a caller can override both.
  return (
    <button
      type="button"
      className={classNames(
        styles.saveSlot,
        active && styles.active,
        empty && styles.empty,
        className,
      )}
      aria-pressed={active}
      {...rest}
    >
      <Slot className={styles.slot}>{slot}</Slot>
      <Thumbnail
        size="xl"
        shape="soft"
        tone={tone}
        imageSrc={previewImageSrc}
        imageAlt={previewImageAlt}
      >
        {preview}
      </Thumbnail>
      <span className={styles.text}>
        <Slot className={styles.title}>{title}</Slot>
        <Slot className={styles.meta}>{meta}</Slot>
      </span>
      {isGiven(badge) && <Badge variant={active ? "new" : "muted"}>{badge}</Badge>}
    </button>
  );
}
