/*
 * Draws one chat message: an avatar, a head with name and time, and the children in a bubble. The
 * outer element takes the caller's props while an inner one carries the motion, so the two sets of
 * attributes and styles don't mix.
 */
import { motion } from "motion/react";
import type { ComponentPropsWithoutRef, CSSProperties, ReactNode } from "react";
import { messageMotion } from "../../../motion/presets.ts";
import { useMotionPreset } from "../../../motion/useMotionTransition.ts";
import { classNames } from "../../../utils/class-names.ts";
import { Avatar } from "../../atoms/Avatar/Avatar.tsx";
import { Slot } from "../../Slot.tsx";
import styles from "./ChatMsg.module.css";

interface ChatMsgProps extends ComponentPropsWithoutRef<"div"> {
  avatar?: ReactNode;
  /** Draws `avatar` as it is, instead of inside an avatar of its own. */
  avatarAsNode?: boolean;
  /**
   * Has an effect only while the avatar is drawn here, not with `avatarAsNode`.
   */
  avatarBackground?: CSSProperties["background"];
  name?: ReactNode;
  time?: ReactNode;
  /**
   * Adds a class only; the order of the elements in the document stays the same for both sides of
   * a chat.
   */
  self?: boolean;
}

export function ChatMsg({
  avatar,
  avatarAsNode = false,
  avatarBackground,
  name,
  time,
  self = false,
  className,
  children,
  ...rest
}: ChatMsgProps) {
  return (
    <div className={classNames(styles.message, self && styles.self, className)} {...rest}>
      <motion.div className={styles.row} {...useMotionPreset(messageMotion)}>
        {avatarAsNode ? (
          avatar
        ) : (
          <Avatar size={26} style={{ background: avatarBackground, fontSize: 13 }}>
            {avatar}
          </Avatar>
        )}
        <div className={styles.body}>
          <div className={styles.head}>
            <span className={styles.name}>{name}</span>
            <Slot className={styles.time}>{time}</Slot>
          </div>
          <div className={styles.bubble}>{children}</div>
        </div>
      </motion.div>
    </div>
  );
}
