/*
 * Checks Search from the outside: events are fired at its input, and the outcome is read from ARIA
 * attributes, selected options and callbacks. Focus comes first where the popup has to be open,
 * because the keys act differently on a closed one.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import "../../../testing/skip-motion.ts";
import { Search } from "./Search.tsx";

afterEach(cleanup);

/**
 * A trailing "!" makes a disabled row: "a!" gives the id "a!", the title "a" and disabled true.
 */
const games = (...ids: string[]) =>
  ids.map((id) => ({ id, title: id.replace("!", ""), disabled: id.endsWith("!") }));

const box = () => screen.getByLabelText("Find");
/**
 * Returns one boolean per key, in order, as fireEvent answers it.
 */
const press = (...keys: string[]) => keys.map((key) => fireEvent.keyDown(box(), { key }));

test("Enter right after focusing chooses the first row that can be chosen", () => {
  const onResultSelect = vi.fn();
  render(
    <Search aria-label="Find" results={games("a!", "b", "c")} onResultSelect={onResultSelect} />,
  );
  fireEvent.focus(box());
  press("Enter");
  // Row "a!" is disabled, so the choice falls on "b", reported with its index 1 in the full list.
  expect(onResultSelect).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: "b" }), 1);
  expect(box().getAttribute("aria-expanded")).toBe("false");
});

test("keys that the list has no use for are left to the form around it", () => {
  // No focus event is fired, so the popup is closed for the first two keys. ArrowDown opens it,
  // Enter then finds just a disabled row and passes, and Escape is used up by closing.
  render(<Search aria-label="Find" results={games("a!")} />);
  // `fireEvent` answers false when the key's own effect was cancelled.
  expect(press("Enter", "Escape", "ArrowDown", "Enter", "Escape")).toEqual([
    true,
    true,
    false,
    true,
    false,
  ]);
});

test("keys that choose characters of an unfinished word choose no game", () => {
  const onResultSelect = vi.fn();
  render(<Search aria-label="Find" results={games("a")} onResultSelect={onResultSelect} />);
  fireEvent.focus(box());
  fireEvent.keyDown(box(), { key: "Enter", isComposing: true });
  expect(onResultSelect).not.toHaveBeenCalled();
});

test("while new results are awaited, Enter chooses none of the old ones", () => {
  const onResultSelect = vi.fn();
  render(<Search aria-label="Find" loading results={games("a")} onResultSelect={onResultSelect} />);
  fireEvent.focus(box());
  press("Enter");
  expect(onResultSelect).not.toHaveBeenCalled();
  expect(box().hasAttribute("aria-activedescendant")).toBe(false);
});

test("a shorter list moves the highlight to its first row", () => {
  const { rerender } = render(<Search aria-label="Find" results={games("a", "b", "c")} />);
  fireEvent.focus(box());
  // From the first row ArrowUp goes round to the last, "c" at index 2, which the list of two rows
  // no longer has.
  press("ArrowUp");
  expect(screen.getByRole("option", { selected: true }).textContent).toContain("c");
  rerender(<Search aria-label="Find" results={games("d", "e")} />);
  expect(screen.getByRole("option", { selected: true }).textContent).toContain("d");
});

test("who types on after using the arrows gets the best match", () => {
  render(<Search aria-label="Find" results={games("a!", "b", "c")} />);
  fireEvent.focus(box());
  // Moves from "b" to "c"; the change event then drops that highlight, and "b", the first row that
  // can be chosen, gets it again.
  press("ArrowDown");
  fireEvent.change(box(), { target: { value: "b" } });
  expect(screen.getByRole("option", { selected: true }).textContent).toContain("b");
});

test("without rows, words or waiting it is a plain field", () => {
  render(<Search aria-label="Find" />);
  fireEvent.focus(box());
  press("ArrowDown");
  expect([box().hasAttribute("role"), box().hasAttribute("aria-expanded")]).toEqual([false, false]);
});

test("a box that opens only on typing hides again when the text is gone", () => {
  const onOpenChange = vi.fn();
  render(
    <Search
      aria-label="Find"
      openOnFocus={false}
      emptyText="Nothing"
      onOpenChange={onOpenChange}
    />,
  );
  fireEvent.focus(box());
  expect(onOpenChange).not.toHaveBeenCalled();
  fireEvent.change(box(), { target: { value: "x" } });
  expect(box().getAttribute("aria-expanded")).toBe("true");
  // A blank counts as no text, since the check trims it.
  fireEvent.change(box(), { target: { value: " " } });
  expect(box().getAttribute("aria-expanded")).toBe("false");
});
