/*
 * Draws a player with avatar, status dot, voice bars and text. `muted` outranks `status` and the
 * voice bars: the dot turns to offline and the bars go, even while `speaking` is set. Pressing
 * goes through `pressable`, which gets the handlers together with `disabled`.
 */
import { AnimatePresence, motion } from "motion/react";
import type { ComponentPropsWithRef, ReactNode } from "react";
import { voiceIndicatorMotion } from "../../../motion/presets.ts";
import { useMotionPreset } from "../../../motion/useMotionTransition.ts";
import { classNames } from "../../../utils/class-names.ts";
import { pressable } from "../../../utils/pressable.ts";
import type { Presence } from "../../../vocabulary.ts";
import { Avatar } from "../../atoms/Avatar/Avatar.tsx";
import { StatusDot } from "../../atoms/StatusDot/StatusDot.tsx";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./PlayerPip.module.css";

interface PlayerPipProps extends ComponentPropsWithRef<"div"> {
  avatar?: ReactNode;
  name?: ReactNode;
  label?: ReactNode;
  status?: Presence;
  muted?: boolean;
  speaking?: boolean;
  ping?: ReactNode;
  size?: "sm" | "md";
  /**
   * Drops name, label and ping; the avatar with its dot and the voice bars remain.
   */
  compact?: boolean;
  disabled?: boolean;
}

export function PlayerPip({
  avatar,
  name,
  label,
  status = "online",
  muted = false,
  speaking = false,
  ping,
  size = "md",
  compact = false,
  disabled = false,
  onClick,
  onKeyDown,
  role,
  tabIndex,
  className,
  ...rest
}: PlayerPipProps) {
  // Called here and not beside the bars, since those come and go while a hook must run on each
  // render.
  const indicatorMotion = useMotionPreset(voiceIndicatorMotion);
  // With both given, a slash stands between them: label "Host" and ping "24 ms" show as "Host / 24
  // ms", and either alone is shown bare.
  const hasMeta = isGiven(label) || isGiven(ping);
  // AnimatePresence keeps the bars in the document until their exit animation has ended;
  // `initial={false}` stops them from animating in when the pip first appears already speaking.
  return (
    <div
      className={classNames(
        styles.pip,
        compact && styles.compact,
        speaking && styles.speaking,
        muted && styles.muted,
        disabled && styles.disabled,
        onClick && !disabled && styles.clickable,
        className,
      )}
      aria-disabled={disabled || undefined}
      data-size={size}
      {...pressable({ onClick, onKeyDown, role, tabIndex }, disabled)}
      {...rest}
    >
      <Avatar
        size={size}
        status={<StatusDot framed status={muted ? "offline" : status} pulsing={speaking} />}
      >
        {avatar}
      </Avatar>
      <AnimatePresence initial={false}>
        {speaking && !muted && (
          <motion.span className={styles.voice} aria-hidden="true" {...indicatorMotion}>
            <span className={styles.voiceBar} />
            <span className={styles.voiceBar} />
            <span className={styles.voiceBar} />
          </motion.span>
        )}
      </AnimatePresence>
      {!compact && (
        <span className={styles.text}>
          <Slot className={styles.name}>{name}</Slot>
          {hasMeta && (
            <span className={styles.meta}>
              {label}
              {isGiven(label) && isGiven(ping) && " / "}
              {ping}
            </span>
          )}
        </span>
      )}
    </div>
  );
}
