/*
 * Tests how stacked layers (dialogs, popovers, lists) share Escape, presses outside and other
 * keys. `open` reads what is showing from ARIA attributes, in the fixed order dialog, menu, list,
 * and the tests compare that with what should be left after a press. What a test renders is
 * unmounted after it, so no layer lives on into the next.
 */
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import "../testing/skip-motion.ts";
import { isKeyTakenByLayer, Modal, Popover, Search, Select } from "../index.ts";

afterEach(cleanup);

const options = [{ value: "snes", label: "SNES" }];
/** Lists and menus by their buttons, since they fade out for a moment. */
const open = () => [
  ...[...document.querySelectorAll("[aria-modal]")].map(() => "dialog"),
  ...screen.queryAllByRole("button", { expanded: true }).map(() => "menu"),
  ...screen.queryAllByRole("combobox", { expanded: true }).map(() => "list"),
];
/**
 * Gives false when a listener called preventDefault, as dispatchEvent does. The key goes to the
 * focused element and bubbles from there, so it matters where the focus lies.
 */
const pressEscape = (repeat = false) =>
  fireEvent.keyDown(document.activeElement ?? document.body, {
    code: "Escape",
    key: "Escape",
    repeat,
  });

function renderDialog(content: React.ReactNode) {
  // Must not run before `render` has returned, as `rerender` is a const set by it. Drawing a Modal
  // without `open` makes the close real instead of only counting the call.
  const onClose = vi.fn(() => rerender(<Modal />));
  const { rerender } = render(
    <Modal open onClose={onClose}>
      {content}
    </Modal>,
  );
  return onClose;
}

test("one Escape closes only what lies on top, however long it is held", () => {
  renderDialog(
    <Popover defaultOpen trigger={<button type="button">Actions</button>}>
      <Select options={options} />
    </Popover>,
  );
  fireEvent.click(screen.getByRole("combobox"));
  expect(open()).toEqual(["dialog", "menu", "list"]);
  pressEscape();
  // A held key repeats: the first press took the list, and this one must not go on to the menu.
  pressEscape(true);
  expect(open()).toEqual(["dialog", "menu"]);
  pressEscape();
  expect(open()).toEqual(["dialog"]);
  pressEscape();
  expect(open()).toEqual([]);
});

test("a list of results closes before its dialog, and what was typed stays", () => {
  const onClose = renderDialog(
    <Search results={[{ id: "a", title: "Night Ferry" }]} defaultValue="night" />,
  );
  // Focus is enough to open the list here; act applies the state updates it causes before the
  // check.
  act(() => screen.getByRole("combobox").focus());
  expect(open()).toEqual(["dialog", "list"]);
  // Else the browser would empty the field.
  expect(pressEscape()).toBe(false);
  expect(open()).toEqual(["dialog"]);
  expect(onClose).not.toHaveBeenCalled();
});

test("a dialog that can't be closed shields those behind it, whichever opened last", () => {
  const onClose = vi.fn();
  const draw = (behind: boolean) => (
    <>
      <Modal open={behind} onClose={onClose} />
      <Modal open disableEscClose />
    </>
  );
  // The dialog behind opens second, so a rule that gave Escape to the latest one opened would call
  // onClose.
  const { rerender } = render(draw(false));
  rerender(draw(true));
  pressEscape();
  expect(onClose).not.toHaveBeenCalled();
});

test("Escape that something in the dialog has used doesn't close it", () => {
  // preventDefault is the sign that the key has been used.
  const onClose = renderDialog(<input onKeyDown={(event) => event.preventDefault()} />);
  screen.getByRole("textbox").focus();
  pressEscape();
  expect(onClose).not.toHaveBeenCalled();
});

test("a press beside the dialog that closes a list leaves the dialog open", () => {
  const onClose = renderDialog(<Select options={options} />);
  const backdrop = screen.getByRole("dialog").parentElement as HTMLElement;
  // Sends both events, as a real mouse does: a list that closes on the first must not leave the
  // second to close the dialog.
  const pressBackdrop = () => {
    fireEvent.mouseDown(backdrop);
    fireEvent.click(backdrop);
  };
  fireEvent.click(screen.getByRole("combobox"));
  pressBackdrop();
  expect(open()).toEqual(["dialog"]);
  pressBackdrop();
  expect(onClose).toHaveBeenCalledOnce();
});

test("a game hears no key that was pressed in a list, until it is pressed anew", () => {
  const heard: string[] = [];
  const listen = (event: KeyboardEvent) => {
    if (!isKeyTakenByLayer(event)) heard.push(event.repeat ? "repeated" : "pressed");
  };
  // Plays the part of the game, which asks isKeyTakenByLayer before it uses a key.
  window.addEventListener("keydown", listen);
  render(<Select options={options} />);
  const press = (repeat = false) =>
    fireEvent.keyDown(screen.getByRole("combobox"), { code: "Enter", key: "Enter", repeat });
  fireEvent.click(screen.getByRole("combobox"));
  press();
  expect(open()).toEqual([]);
  // The list is closed by now, yet this is still the press that chose the option, so the key stays
  // taken until one comes without `repeat`.
  press(true);
  expect(heard).toEqual([]);
  press();
  expect(heard).toEqual(["pressed"]);
  window.removeEventListener("keydown", listen);
});
