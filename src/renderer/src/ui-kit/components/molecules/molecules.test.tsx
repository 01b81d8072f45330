/*
 * Checks the edge cases of several small components through the DOM they draw: values out of
 * range, blank text, roles and a badge of 0. Each test renders afresh, acts through fireEvent
 * where needed, and looks things up by role or label as a screen reader would.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import "../../testing/skip-motion.ts";
import { ChatBar, Pagination, PlayerPip, ProgressBar, Tab, Toast, VolumeRow } from "../../index.ts";

afterEach(cleanup);

// The exact value stays in aria-valuenow while the text is rounded, so 2.5 reads "3%". NaN counts
// as 0, a max of 0 as 100, and 9 of 4 is held at 4.
test.each([
  { value: 2.5, max: 100, now: "2.5", shown: "3%" },
  { value: Number.NaN, max: 100, now: "0", shown: "0%" },
  { value: 50, max: 0, now: "50", shown: "50%" },
  { value: 9, max: 4, now: "4", shown: "100%" },
])("ProgressBar shows $value of $max as $shown", ({ value, max, now, shown }) => {
  render(<ProgressBar showValue meta="not shown" label="Saving" value={value} max={max} />);
  expect(screen.getByRole("progressbar", { name: "Saving" }).getAttribute("aria-valuenow")).toBe(
    now,
  );
  expect(screen.getByText(shown)).toBeTruthy();
  // With showValue the percentage takes the place of meta.
  expect(screen.queryByText("not shown")).toBeNull();
});

test("VolumeRow reports the slider's value as a number", () => {
  const onValueChange = vi.fn();
  render(<VolumeRow label="Games" value={150} onValueChange={onValueChange} />);
  const slider = screen.getByRole<HTMLInputElement>("slider", { name: "Games" });
  // 150 is above the default max of 100, so slider and text both stop there.
  expect(slider.value).toBe("100");
  expect(screen.getByText("100%")).toBeTruthy();
  fireEvent.change(slider, { target: { value: "40" } });
  // The input holds the string "40", and the match is strict about types, so this fails if the
  // string is passed on.
  expect(onValueChange).toHaveBeenCalledExactlyOnceWith(40);
});

test("ChatBar sends trimmed text, then empties itself unless its owner holds the text", () => {
  const [onSend, onChange] = [vi.fn(), vi.fn()];
  const { rerender } = render(<ChatBar onSend={onSend} onChange={onChange} />);
  const field = screen.getByRole<HTMLInputElement>("textbox");
  const form = field.closest("form") as HTMLFormElement;

  fireEvent.change(field, { target: { value: "   " } });
  expect(screen.getByLabelText<HTMLButtonElement>("Send message").disabled).toBe(true);
  // Fired on the form itself, past the disabled button, to show that the submit handler refuses
  // blank text too.
  fireEvent.submit(form);
  expect(onSend).not.toHaveBeenCalled();

  fireEvent.change(field, { target: { value: " hello " } });
  fireEvent.submit(form);
  expect(onSend).toHaveBeenCalledExactlyOnceWith("hello");
  // Emptying itself counts as a change, so onChange hears an empty string last.
  expect([field.value, onChange.mock.lastCall]).toEqual(["", [""]]);
  expect(document.activeElement).toBe(field);

  rerender(<ChatBar value="kept" onSend={onSend} />);
  fireEvent.submit(form);
  // With a value from its owner the field keeps its text after sending.
  expect([field.value, onSend.mock.lastCall]).toEqual(["kept", ["kept"]]);
});

test("Pagination holds its page within the pages there are", () => {
  const onPageChange = vi.fn();
  const { rerender, container } = render(
    <Pagination pageCount={5} pageIndex={9} onPageChange={onPageChange} />,
  );
  expect(screen.getByText("Page 5 / 5")).toBeTruthy();
  expect(screen.getByLabelText<HTMLButtonElement>("Next page").disabled).toBe(true);
  fireEvent.click(screen.getByLabelText("Previous page"));
  // Indexes begin at 0: 9 is held at 4, shown as page 5, so the previous one is 3.
  expect(onPageChange).toHaveBeenCalledExactlyOnceWith(3);
  rerender(<Pagination pageCount={1} pageIndex={0} onPageChange={onPageChange} />);
  // A single page needs no controls, and nothing is drawn.
  expect(container.childElementCount).toBe(0);
});

test("a muted PlayerPip shows no speaking indicator", () => {
  const { container, rerender } = render(<PlayerPip speaking />);
  expect(container.querySelector("[aria-hidden]")).toBeTruthy();
  // The new key makes React mount another PlayerPip instead of updating the first, so nothing of
  // the speaking one is carried over.
  rerender(<PlayerPip key="other" speaking muted />);
  expect(container.querySelector("[aria-hidden]")).toBeNull();
  expect(container.querySelector("[data-status='offline']")).toBeTruthy();
});

test("a danger Toast interrupts, others wait their turn", () => {
  render(<Toast tone="danger" title="Lost" />);
  render(<Toast tone="warning" title="Low" onClose={() => {}} />);
  // The two toasts stand side by side in the document, and the role alone tells them apart.
  expect(screen.getByRole("alert").textContent).toBe("Lost");
  expect(screen.getByRole("status").querySelector("button")).toBeTruthy();
});

// 0 is falsy, so a plain && check on the badge would be wrong here.
test("a badge of 0 is drawn", () => {
  render(<Tab badge={0}>Clips</Tab>);
  expect(screen.getByRole("tab").textContent).toBe("Clips0");
});
