/*
 * Draws the name as an SVG of square pixels from the letter patterns below. The two halves are
 * separate paths so that each can have its own style, and both are worked out once when the module
 * loads.
 */
import styles from "./TextLogo.module.css";

const letters = {
  A: [".###.", "#...#", "#...#", "#####", "#...#", "#...#", "#...#"],
  E: ["#####", "#....", "#....", "####.", "#....", "#....", "#####"],
  N: ["#...#", "##..#", "##..#", "#.#.#", "#..##", "#..##", "#...#"],
  O: [".###.", "#...#", "#...#", "#...#", "#...#", "#...#", ".###."],
  R: ["####.", "#...#", "#...#", "####.", "#.#..", "#..#.", "#...#"],
  T: ["#####", "..#..", "..#..", "..#..", "..#..", "..#..", "..#.."],
  V: ["#...#", "#...#", "#...#", "#...#", "#...#", ".#.#.", "..#.."],
};
type Letter = keyof typeof letters;

const retro = draw(["R", "E", "T", "R", "O"], 0);
/**
 * Five letters come before, so V starts at x = 5 * 6 = 30. The final E starts at 48 and ends at
 * 53, the width of the viewBox.
 */
const vane = draw(["V", "A", "N", "E"], 5);

export function TextLogo({ className }: { className?: string }) {
  return (
    <svg role="img" aria-label="Retrovane" className={className} height={14} viewBox="0 0 53 7">
      <path className={styles.retro} d={retro} />
      <path className={styles.vane} d={vane} />
    </svg>
  );
}

/** Each letter takes 5 pixels and a gap. */
function draw(word: Letter[], lettersBefore: number): string {
  return word
    .flatMap((letter, index) =>
      letters[letter].flatMap((row, y) =>
        [...row].map((pixel, x) =>
          pixel === "#" ? `M${(lettersBefore + index) * 6 + x} ${y}h1v1h-1z` : "",
        ),
      ),
    )
    .join("");
}
