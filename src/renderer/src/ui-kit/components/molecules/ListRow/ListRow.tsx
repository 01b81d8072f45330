/*
 * Draws one entry of a list as a single button, from thumbnail and title to rating. Since the
 * whole row is the button, the content passed in must not hold other controls; clicks reach the
 * caller through the button props.
 */
import type { ComponentPropsWithRef, CSSProperties, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { Rating } from "../../atoms/Rating/Rating.tsx";
import { Thumbnail } from "../../atoms/Thumbnail/Thumbnail.tsx";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./ListRow.module.css";

/**
 * HTML's `title` is a string attribute, so it gives way to visible content of any kind.
 */
interface ListRowProps extends Omit<ComponentPropsWithRef<"button">, "title"> {
  thumb?: ReactNode;
  /**
   * Has no effect without `thumb`, which decides whether the Thumbnail is drawn.
   */
  thumbBackground?: CSSProperties["background"];
  title?: ReactNode;
  genre?: ReactNode;
  console?: ReactNode;
  size?: ReactNode;
  rating?: ReactNode;
}

export function ListRow({
  thumb,
  thumbBackground,
  title,
  genre,
  console,
  size,
  rating,
  className,
  ...rest
}: ListRowProps) {
  return (
    <button type="button" className={classNames(styles.row, className)} {...rest}>
      {isGiven(thumb) && (
        <Thumbnail className={styles.thumb} style={{ background: thumbBackground }}>
          {thumb}
        </Thumbnail>
      )}
      <span className={styles.title}>{title}</span>
      <Slot className={styles.genre}>{genre}</Slot>
      <Slot className={styles.console}>{console}</Slot>
      <Slot className={styles.size}>{size}</Slot>
      {isGiven(rating) && <Rating className={styles.rating}>{rating}</Rating>}
    </button>
  );
}
