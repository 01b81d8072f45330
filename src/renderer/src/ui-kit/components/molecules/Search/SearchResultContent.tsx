/*
 * Draws the inside of a result row when the caller of Search gives no renderResult: picture, title
 * with subtitle, then meta and right. It returns a fragment without an element of its own, so the
 * surrounding row lays the parts out.
 */
import type { ControlSize } from "../../../vocabulary.ts";
import { Thumbnail } from "../../atoms/Thumbnail/Thumbnail.tsx";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./Search.module.css";
import type { SearchResult } from "./Search.tsx";

interface SearchResultContentProps {
  result: SearchResult;
  /**
   * Also sizes the thumbnail, where "sm" becomes 28.
   */
  size: ControlSize;
}

export function SearchResultContent({ result, size }: SearchResultContentProps) {
  return (
    <>
      <Thumbnail
        className={styles.thumbnail}
        size={size === "sm" ? 28 : size}
        imageSrc={result.imageSrc}
        imageAlt={result.imageAlt}
      >
        {isGiven(result.icon) ? result.icon : "?"}
      </Thumbnail>
      <span className={styles.text}>
        <span className={styles.title}>{result.title}</span>
        <Slot className={styles.subtitle}>{result.subtitle}</Slot>
      </span>
      <Slot className={styles.meta}>{result.meta}</Slot>
      {result.right}
    </>
  );
}
