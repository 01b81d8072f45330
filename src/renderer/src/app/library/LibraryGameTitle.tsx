/*
 * Measures how much of a title is cut off and turns that width into the length and duration of a
 * slide.
 */
import { type CSSProperties, useLayoutEffect, useRef, useState } from "react";
import { classNames } from "../../ui-kit/index.ts";
import styles from "./game-title.module.css";

const pixelsPerSecond = 26;

/** Slides to its end and back while its game is pointed at, if it doesn't fit. */
export function LibraryGameTitle({ title, active }: { title: string; active: boolean }) {
  const boxRef = useRef<HTMLSpanElement>(null);
  const [overflow, setOverflow] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another title has another width
  useLayoutEffect(() => {
    // Measured before the browser paints, so the switch to the sliding markup doesn't flicker.
    const box = boxRef.current;
    if (active && box) setOverflow(box.scrollWidth - box.clientWidth);
  }, [active, title]);

  const scrollStyle = active ? createScrollStyle(overflow) : undefined;
  return (
    <span ref={boxRef} className={classNames(styles.title, scrollStyle && styles.sliding)}>
      {scrollStyle ? <span style={scrollStyle}>{title}</span> : title}
    </span>
  );
}

export function createScrollStyle(overflow: number): CSSProperties | undefined {
  if (overflow <= 2) return undefined;
  // 130 px take 5 s; 26 px would take 1 s but get 1.8, and 300 px stop at 8.
  const seconds = Math.min(8, Math.max(1.8, overflow / pixelsPerSecond));
  return { "--overflow": `${overflow}px`, animationDuration: `${seconds}s` } as CSSProperties;
}
