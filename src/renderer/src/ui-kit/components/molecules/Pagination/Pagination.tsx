/*
 * Draws previous and next buttons around a page label. The page belongs to the caller, who learns
 * of a press through onPageChange; indexes count from 0, the label from 1.
 */
import { ChevronLeft, ChevronRight } from "lucide-react";
import { clamp } from "../../../utils/number.ts";
import { Button } from "../../atoms/Button/Button.tsx";
import styles from "./Pagination.module.css";

interface PaginationProps {
  pageCount: number;
  pageIndex: number;
  onPageChange: (pageIndex: number) => void;
  disabled?: boolean;
}

export function Pagination({
  pageCount,
  pageIndex,
  onPageChange,
  disabled = false,
}: PaginationProps) {
  if (pageCount <= 1) return null;
  const lastIndex = pageCount - 1;
  // Brings an index past the end back into range: with 3 pages and index 7, the label reads "Page
  // 3 / 3" and the previous button asks for index 1.
  const shownIndex = clamp(pageIndex, 0, lastIndex);
  return (
    <nav className={styles.pager} aria-label="Pagination">
      <Button
        variant="icon"
        aria-label="Previous page"
        disabled={disabled || shownIndex === 0}
        onClick={() => onPageChange(shownIndex - 1)}
      >
        <ChevronLeft size={14} aria-hidden="true" />
      </Button>
      <span className={styles.label}>{`Page ${shownIndex + 1} / ${pageCount}`}</span>
      <Button
        variant="icon"
        aria-label="Next page"
        disabled={disabled || shownIndex >= lastIndex}
        onClick={() => onPageChange(shownIndex + 1)}
      >
        <ChevronRight size={14} aria-hidden="true" />
      </Button>
    </nav>
  );
}
