/*
 * Draws the play button, whose content comes from the caller; its type defaults to "button" so
 * that it does not submit a surrounding form.
 */
import type { ComponentPropsWithRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import type { ControlSize } from "../../../vocabulary.ts";
import styles from "./PlayButton.module.css";

interface PlayButtonProps extends ComponentPropsWithRef<"button"> {
  size?: ControlSize;
}

export function PlayButton({ size = "md", type = "button", className, ...rest }: PlayButtonProps) {
  return (
    <button
      type={type}
      className={classNames(styles.playButton, className)}
      data-size={size}
      {...rest}
    />
  );
}
