/*
 * Checks where the focus goes when a Modal closes, and which clicks and keys close it. The focus
 * tests redraw one tree with other props, because the hook notes the focus when the dialog appears
 * and returns it when the dialog goes.
 */
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import "../../../testing/skip-motion.ts";
import { Popover } from "../../molecules/Popover/Popover.tsx";
import { Modal } from "./Modal.tsx";

afterEach(cleanup);

const field = <input aria-label="Name" />;

// The first case has nothing that takes the focus by itself, so the dialog does; in the second the
// field has it before the dialog's layout effect runs.
test.each([
  ["the dialog itself", field],
  // biome-ignore lint/a11y/noAutofocus: what dialogs do that begin with a field
  ["a field in it", <input key="field" aria-label="Name" autoFocus />],
])("gives the focus back that %s took", (_name, content) => {
  const draw = (open: boolean) => (
    <>
      <button type="button">Rename</button>
      <Modal open={open}>{content}</Modal>
    </>
  );
  // Drawn closed at first, so that the button has the focus before the dialog opens.
  const { rerender } = render(draw(false));
  const opener = screen.getByText("Rename");
  opener.focus();
  rerender(draw(true));
  expect(screen.getByRole("dialog").contains(document.activeElement)).toBe(true);
  rerender(draw(false));
  expect(document.activeElement).toBe(opener);
});

// The choice that had the focus vanishes with its menu, so the focus must go to the menu's button
// instead.
test("gives the focus back to the button of the menu from which it was opened", async () => {
  const draw = (shown: "menu" | "dialog" | "nothing") => (
    <>
      <Modal open={shown === "dialog"} />
      <Popover open={shown === "menu"} trigger={<button type="button">Actions</button>}>
        <button type="button">Rename</button>
      </Popover>
    </>
  );
  const { rerender } = render(draw("menu"));
  const choice = screen.getByText("Rename");
  choice.focus();
  rerender(draw("dialog"));
  // Until the choice has left the document it would still be a valid target, and the fallback
  // would not be tested.
  await waitFor(() => expect(choice.isConnected).toBe(false));
  rerender(draw("nothing"));
  expect(document.activeElement).toBe(screen.getByText("Actions"));
});

test("gives the focus back also when it closes together with a menu in it", () => {
  const draw = (open: boolean) => (
    <>
      <button type="button">Rename</button>
      <Modal open={open}>
        <Popover defaultOpen trigger={<button type="button">Actions</button>}>
          {field}
        </Popover>
      </Modal>
    </>
  );
  const { rerender } = render(draw(false));
  screen.getByText("Rename").focus();
  rerender(draw(true));
  // Moves the focus into the menu, so that at the close both layers that could claim it go at
  // once.
  screen.getByLabelText("Name").focus();
  rerender(draw(false));
  expect(document.activeElement).toBe(screen.getByText("Rename"));
});

test("closes on a click on its backdrop, but not when the press began in the dialog", () => {
  const onClose = vi.fn();
  render(
    <Modal open onClose={onClose}>
      {field}
    </Modal>,
  );
  const backdrop = screen.getByRole("dialog").parentElement as HTMLElement;

  // Press in the field and click on the backdrop, as when a text selection is dragged out of the
  // dialog.
  fireEvent.mouseDown(screen.getByLabelText("Name"));
  fireEvent.click(backdrop);
  // This click bubbles up to the backdrop's handler, but its target is the field.
  fireEvent.click(screen.getByLabelText("Name"));
  expect(onClose).not.toHaveBeenCalled();

  fireEvent.mouseDown(backdrop);
  fireEvent.click(backdrop);
  // Called without arguments, so the mouse event is not handed to the owner.
  expect(onClose).toHaveBeenCalledExactlyOnceWith();
});

test("hears Escape only while it is open and may be closed that way", () => {
  const onClose = vi.fn();
  // Closed, a Modal draws nothing and so must not react to the key either.
  const { rerender } = render(<Modal onClose={onClose} />);
  fireEvent.keyDown(window, { key: "Escape" });
  rerender(<Modal open disableEscClose onClose={onClose} />);
  fireEvent.keyDown(window, { key: "Escape" });
  expect(onClose).not.toHaveBeenCalled();
  rerender(<Modal open onClose={onClose} />);
  fireEvent.keyDown(window, { key: "Escape" });
  expect(onClose).toHaveBeenCalledOnce();
});
