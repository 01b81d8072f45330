/*
 * Draws a tile with art, title and details that can be pressed as a whole and may carry a play
 * button of its own. The props for pressing are gathered once and go to one of two places: the
 * outer element without onPlay, or an inner face beside the play button with it. Without onPlay
 * the play mark is mere decoration, hidden from assistive technology.
 */
import { Play } from "lucide-react";
import {
  type ComponentPropsWithRef,
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  useId,
} from "react";
import { classNames } from "../../../utils/class-names.ts";
import { pressable } from "../../../utils/pressable.ts";
import { PlayButton } from "../../atoms/PlayButton/PlayButton.tsx";
import { Rating } from "../../atoms/Rating/Rating.tsx";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./Card.module.css";

/**
 * The DOM's `title` is a string and its onPlay a media event; both names are used for something
 * else here.
 */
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
  // Gives the play button and the title an id each, so that the button is named by both: with the
  // title "Night Ferry" it reads "Play Night Ferry".
  const id = useId();
  const hasConsole = isGiven(console) && console !== "";
  // `rest` comes last, so its props win. They travel with the press props, and so an `aria-label`
  // lands on the face when onPlay is given, while className stays on the outer element.
  const press = { ...pressable({ onClick, onKeyDown, role, tabIndex }), ...rest };
  const content = (
    <>
      <div className={styles.art} style={{ background: artBackground }}>
        {art}
        {badge !== "" && <Slot className={styles.badge}>{badge}</Slot>}
      </div>
      <div className={styles.info}>
        <span id={`${id}title`} className={styles.title}>
          {title}
        </span>
        {(hasConsole || isGiven(rating)) && (
          <span className={styles.meta}>
            {hasConsole && <span className={styles.console}>{console}</span>}
            {isGiven(rating) && <Rating className={styles.rating}>{rating}</Rating>}
          </span>
        )}
      </div>
    </>
  );
  return (
    <div
      className={classNames(styles.card, onClick && styles.clickable, className)}
      {...(!onPlay && press)}
    >
      {/* A button can't hold another, so the play button lies over what is pressed, not in it. */}
      {onPlay ? (
        <div className={styles.face} {...press}>
          {content}
        </div>
      ) : (
        content
      )}
      <div className={styles.overlay}>
        {onPlay ? (
          <PlayButton
            id={`${id}play`}
            aria-label="Play"
            aria-labelledby={`${id}play ${id}title`}
            onClick={onPlay}
          />
        ) : (
          <span className={styles.playMark} aria-hidden="true">
            <Play size={16} fill="currentColor" />
          </span>
        )}
      </div>
    </div>
  );
}
