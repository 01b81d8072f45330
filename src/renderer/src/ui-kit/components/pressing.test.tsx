/*
 * Draws the kit's pressable blocks and checks which simulated clicks and keys reach their click
 * handlers. One set of tests runs over a table of three components that all hold the same inner
 * button. The tests after it cover held keys, a card's play button, a row's actions and a menu
 * opened from a card. The document is emptied after each test, which the queries rely on, since
 * they search the whole body.
 */
import { cleanup, fireEvent, render } from "@testing-library/react";
import type { ComponentType, ReactNode } from "react";
import { afterEach, describe, expect, test, vi } from "vitest";
import "../testing/skip-motion.ts";
import { Card, PlayerPip, Popover, UserRow } from "../index.ts";

afterEach(cleanup);

interface Pressable {
  children?: ReactNode;
  onClick?: () => void;
  onKeyDown?: (event: React.KeyboardEvent) => void;
  disabled?: boolean;
}

const inside = <button type="button">inside</button>;

/**
 * Every wrapper puts the inner button into a slot that its component offers, so that the shared
 * tests can find it by its text. The flag only decides whether the disabled half of the last
 * shared test runs.
 */
const components: [name: string, Component: ComponentType<Pressable>, canBeDisabled: boolean][] = [
  ["Card", (props) => <Card {...props} art={inside} />, false],
  ["PlayerPip", (props) => <PlayerPip {...props} name={inside} />, true],
  ["UserRow", (props) => <UserRow {...props} name={inside} />, true],
];

describe.each(components)("%s", (_name, Component, canBeDisabled) => {
  function draw(props: Pressable) {
    // The root is taken from the container, and the control by its text anywhere in the body: two
    // drawn components at once would make that query throw.
    const { container, getByText } = render(<Component {...props} />);
    return { root: container.firstElementChild as HTMLElement, control: getByText("inside") };
  }

  test("is pressed by click, Enter and Space, but not by keys meant for a control in it", () => {
    const onClick = vi.fn();
    const { root, control } = draw({ onClick });
    expect([root.getAttribute("role"), root.tabIndex]).toEqual(["button", 0]);

    fireEvent.click(root);
    fireEvent.keyDown(root, { key: "Enter" });
    fireEvent.keyDown(root, { key: " " });
    // The click, Enter and Space add one call each, which makes 3.
    expect(onClick).toHaveBeenCalledTimes(3);

    // This key starts at the inner button and bubbles up to the root, where it must not count as a
    // press. The letter after it starts at the root but is no pressing key, so the count stays at
    // 3.
    fireEvent.keyDown(control, { key: "Enter" });
    fireEvent.keyDown(root, { key: "a" });
    expect(onClick).toHaveBeenCalledTimes(3);
  });

  test("leaves a key alone that its owner has handled", () => {
    const onClick = vi.fn();
    // The owner's handler has to run before the component's own check, or its preventDefault would
    // come too late to stop the press.
    const { root } = draw({ onClick, onKeyDown: (event) => event.preventDefault() });
    fireEvent.keyDown(root, { key: "Enter" });
    expect(onClick).not.toHaveBeenCalled();
  });

  test("is no button without a click handler, nor when disabled", () => {
    expect(draw({}).root.hasAttribute("role")).toBe(false);
    if (!canBeDisabled) return;
    // The first drawing still stands in the body, and a second inner button beside it would make
    // the query by text ambiguous.
    cleanup();
    const onClick = vi.fn();
    const { root } = draw({ onClick, disabled: true });
    fireEvent.click(root);
    fireEvent.keyDown(root, { key: "Enter" });
    expect(onClick).not.toHaveBeenCalled();
    expect(root.hasAttribute("role")).toBe(false);
  });
});

// Enter and Space press buttons and button-like blocks, so their repeats are cancelled there. In a
// text field a repeated Space types, as a repeated Enter does in a textarea.
test.each([
  { held: "Enter", isHeard: false, target: <button type="button">Delete</button> },
  { held: " ", isHeard: false, target: <button type="button">Delete</button> },
  { held: "Enter", isHeard: false, target: <Card onClick={() => {}} /> },
  { held: "Enter", isHeard: false, target: <input /> }, // would send its form
  { held: " ", isHeard: true, target: <input /> },
  { held: "Enter", isHeard: true, target: <textarea /> },
  { held: "ArrowDown", isHeard: true, target: <button type="button">Delete</button> },
])("a held '$held' counts once unless it types or moves: $isHeard", ({ held, isHeard, target }) => {
  const { firstElementChild } = render(target).container;
  if (!firstElementChild) throw new Error("Nothing was drawn.");
  // The result of fireEvent is false once a listener has cancelled the event, so true means that
  // the browser would go on with the key.
  expect(fireEvent.keyDown(firstElementChild, { key: held, repeat: true })).toBe(isHeard);
});

test("a card's play button is named after its title, and neither in the card's button nor a press of it", () => {
  const [onClick, onPlay] = [vi.fn(), vi.fn()];
  const title = <em>Star Orchard</em>;
  const { getByRole } = render(<Card title={title} onClick={onClick} onPlay={onPlay} />);
  const playButton = getByRole("button", { name: "Play Star Orchard" });
  // The search starts at the parent, so that the play button itself can never be the match.
  expect(playButton.parentElement?.closest("[role='button']")).toBeNull();
  fireEvent.click(playButton);
  expect([onPlay.mock.calls.length, onClick.mock.calls.length]).toEqual([1, 0]);
  fireEvent.click(getByRole("button", { name: "Star Orchard" }));
  expect([onPlay.mock.calls.length, onClick.mock.calls.length]).toEqual([1, 1]);
});

test("a row's actions do not press the row", () => {
  const onClick = vi.fn();
  const { getByText } = render(<UserRow onClick={onClick} actions={inside} />);
  fireEvent.click(getByText("inside"));
  expect(onClick).not.toHaveBeenCalled();
});

// React passes events up the component tree even when a panel is drawn elsewhere in the document,
// so a click in the menu can reach the card's handler although the card does not contain it.
test("a menu opened from a card does not press the card", () => {
  const [onClick, onChoose] = [vi.fn(), vi.fn()];
  const menu = (
    <Popover defaultOpen trigger={<button type="button">Actions</button>}>
      <button type="button" onClick={onChoose}>
        Settings
      </button>
    </Popover>
  );
  const { getByText } = render(<Card onClick={onClick} art={menu} />);
  fireEvent.click(getByText("Settings"));
  expect([onChoose.mock.calls.length, onClick.mock.calls.length]).toEqual([1, 0]);
});
