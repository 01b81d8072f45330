/*
 * Shows a game's video stream with layers over it: badge, HUD, players, footer and a veil while
 * paused. An effect ties the stream to the video element, while the status, given or derived from
 * the stream, picks the badge. The section can take the focus, so that the keyboard goes to the
 * game.
 */
import { AnimatePresence, motion } from "motion/react";
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { useEffect, useRef } from "react";
import { pauseCardMotion, pauseOverlayMotion } from "../../../motion/presets.ts";
import { useMotionPreset } from "../../../motion/useMotionTransition.ts";
import { classNames } from "../../../utils/class-names.ts";
import type { Presence } from "../../../vocabulary.ts";
import { StatusDot } from "../../atoms/StatusDot/StatusDot.tsx";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./GameStreamSurface.module.css";

type StreamStatus = "connecting" | "streaming" | "paused" | "offline";

/**
 * Connecting and offline share a dot and differ in the pulsing and the label.
 */
const badges: Record<StreamStatus, { dot: Presence; pulsing: boolean; label: string }> = {
  connecting: { dot: "offline", pulsing: true, label: "Connecting" },
  streaming: { dot: "playing", pulsing: true, label: "Streaming" },
  paused: { dot: "idle", pulsing: false, label: "Paused" },
  offline: { dot: "offline", pulsing: false, label: "Offline" },
};

interface GameStreamSurfaceProps extends ComponentPropsWithoutRef<"section"> {
  stream?: MediaStream | null;
  videoLabel?: string;
  videoMuted?: boolean;
  /**
   * Affects only the badge; the veil depends on paused, so a status of "paused" alone does not
   * draw it.
   */
  status?: StreamStatus;
  badge?: ReactNode;
  showBadge?: boolean;
  placeholder?: ReactNode;
  hud?: ReactNode;
  players?: ReactNode;
  paused?: boolean;
  pauseLabel?: ReactNode;
  pauseAction?: ReactNode;
  footer?: ReactNode;
}

/**
 * The order of these defaults matters, as each may use those before it: a stream makes the status
 * "streaming", which makes the badge "Streaming". Without a stream the status is "connecting", so
 * "offline" and "paused" have to be passed in.
 */
export function GameStreamSurface({
  stream,
  videoLabel = "Game video stream",
  videoMuted = true,
  status = stream ? "streaming" : "connecting",
  badge = badges[status].label,
  showBadge = true,
  placeholder,
  hud,
  players,
  paused = false,
  pauseLabel = "Emulation paused",
  pauseAction,
  footer,
  className,
  children,
  ...rest
}: GameStreamSurfaceProps) {
  const videoRef = useRef<HTMLVideoElement>(null);
  // Runs again only when the stream itself changes, so other updates do not restart playback.
  useEffect(() => {
    const video = videoRef.current;
    if (!video) return;
    // A MediaStream is an object and has no URL for src, so it is set on the element. Null lets go
    // of the former stream.
    video.srcObject = stream ?? null;
    // The promise of play is rejected when the browser blocks autoplay or another load interrupts
    // it; without the catch that would surface as an unhandled rejection.
    if (stream) video.play().catch(() => {});
  }, [stream]);

  const overlayMotion = useMotionPreset(pauseOverlayMotion);
  const cardMotion = useMotionPreset(pauseCardMotion);
  // Taken from the status even when the caller passes a badge of its own, which replaces only the
  // label.
  const { dot, pulsing } = badges[status];
  // The placeholder appears only when there is neither a stream nor children. AnimatePresence
  // stays mounted while the veil comes and goes, since it has to outlive the veil to play its
  // exit; with initial set to false, a surface that starts out paused shows the veil without an
  // entrance.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only notes how it got the focus
    <section
      className={classNames(styles.surface, className)}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the game takes the keyboard
      tabIndex={0}
      // Who clicks knows where the keyboard is; a frame around the game would only disturb.
      onPointerDown={({ currentTarget }) => currentTarget.setAttribute("data-clicked", "")}
      onBlur={({ currentTarget }) => currentTarget.removeAttribute("data-clicked")}
      {...rest}
    >
      <video
        ref={videoRef}
        className={classNames(styles.video, !stream && styles.idle)}
        aria-label={videoLabel}
        muted={videoMuted}
        autoPlay
        playsInline
      />
      {!stream && !isGiven(children) && (
        <Slot as="div" className={styles.placeholder}>
          {placeholder}
        </Slot>
      )}
      <Slot as="div" className={styles.frame}>
        {children}
      </Slot>
      {showBadge && (
        <div className={styles.badge}>
          <StatusDot framed status={dot} pulsing={pulsing} />
          {badge}
        </div>
      )}
      <Slot as="div" className={styles.hud}>
        {hud}
      </Slot>
      <Slot as="div" className={styles.footer}>
        {footer}
      </Slot>
      <Slot as="div" className={styles.players}>
        {players}
      </Slot>
      <AnimatePresence initial={false}>
        {paused && (
          <motion.div className={styles.veil} {...overlayMotion}>
            <motion.div className={styles.pauseCard} {...cardMotion}>
              <Slot className={styles.pauseLabel}>{pauseLabel}</Slot>
              {pauseAction}
            </motion.div>
          </motion.div>
        )}
      </AnimatePresence>
    </section>
  );
}
