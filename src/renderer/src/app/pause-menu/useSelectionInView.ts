import { useEffect, useRef } from "react";

/** Gives the ref of a list that scrolls with its selection. What stands above the first row is seen with it. */
export function useSelectionInView(selectedIndex: number) {
  const listRef = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const list = listRef.current;
    const selected = list?.querySelector("[data-selected-panel-row=true], [data-selected=true]");
    if (selectedIndex === 0) list?.scrollTo({ top: 0 });
    selected?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [selectedIndex]);
  return listRef;
}
