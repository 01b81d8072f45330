import { Play } from "lucide-react";
import type { ComponentPropsWithRef, CSSProperties, MouseEvent, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { pressable } from "../../../utils/pressable.ts";
import { PlayButton } from "../../atoms/PlayButton/PlayButton.tsx";
import { Rating } from "../../atoms/Rating/Rating.tsx";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./Card.module.css";

interface CardProps extends Omit<ComponentPropsWithRef<"div">, "title" | "onPlay"> {
  art?: ReactNode;
  artBackground?: CSSProperties["background"];
  title?: ReactNode;
  console?: ReactNode;
  rating?: ReactNode;
  badge?: ReactNode;
  onPlay?: (event: MouseEvent<HTMLButtonElement>) => void;
}

export function Card({
  art,
  artBackground,
  title,
  console,
  rating,
  badge,
  onPlay,
  onClick,
  onKeyDown,
  role,
  tabIndex,
  className,
  ...rest
}: CardProps) {
  const hasConsole = isGiven(console) && console !== "";
  return (
    <div
      className={classNames(styles.card, onClick && styles.clickable, className)}
      {...pressable({ onClick, onKeyDown, role, tabIndex })}
      {...rest}
    >
      <div className={styles.art} style={{ background: artBackground }}>
        {art}
        <div className={styles.overlay}>
          {onPlay ? (
            <PlayButton
              aria-label={typeof title === "string" ? `Play ${title}` : "Play"}
              onClick={(event) => {
                event.stopPropagation();
                onPlay(event);
              }}
            />
          ) : (
            <span className={styles.playMark} aria-hidden="true">
              <Play size={16} fill="currentColor" />
            </span>
          )}
        </div>
        {badge !== "" && <Slot className={styles.badge}>{badge}</Slot>}
      </div>
      <div className={styles.info}>
        <span className={styles.title}>{title}</span>
        {(hasConsole || isGiven(rating)) && (
          <span className={styles.meta}>
            {hasConsole && <span className={styles.console}>{console}</span>}
            {isGiven(rating) && <Rating className={styles.rating}>{rating}</Rating>}
          </span>
        )}
      </div>
    </div>
  );
}
