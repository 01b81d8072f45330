/*
 * Turns key presses into the index of a matching label. The text typed so far is kept in a ref,
 * which lasts between renders without causing one.
 */
import type { KeyboardEvent } from "react";
import { useRef } from "react";

const pauseMs = 600;

/** Finds the label that begins with the letters typed so far; one letter again means the next one. */
export function useTypeAhead() {
  const typed = useRef({ text: "", at: 0 });

  return (event: KeyboardEvent, labels: readonly string[], from: number): number | undefined => {
    // Named keys such as "Enter" are longer than one character; a space counts as a letter.
    if (event.key.length !== 1 || event.ctrlKey || event.metaKey || event.altKey) return undefined;
    const now = event.timeStamp;
    const letter = event.key.toLowerCase();
    const earlier = now - typed.current.at < pauseMs ? typed.current.text : "";
    const text = earlier === letter ? letter : earlier + letter;
    typed.current = { text, at: now };

    // One letter looks past the current row, while longer text may keep it: at Game Boy, "g" moves
    // to Game Gear but "ga" stays.
    const start = text.length === 1 ? from + 1 : from;
    for (let step = 0; step < labels.length; step++) {
      const index = (start + step) % labels.length;
      if (labels[index]?.trim().toLowerCase().startsWith(text)) return index;
    }
    return undefined;
  };
}
