/*
 * Checks when NumberInput tells its parent of a number: not while typing, but on Enter, by an
 * arrow step and on unmounting.
 */
import { createEvent, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { NumberInput } from "./NumberInput.tsx";

const onCommit = vi.fn();

/**
 * Feeds each told number back as the value, as a parent would, so the field shows it afterwards.
 */
function Seconds() {
  const [value, setValue] = useState(60);
  const commit = (next: number) => {
    onCommit(next);
    setValue(next);
  };
  return <NumberInput aria-label="Seconds" value={value} onCommit={commit} />;
}

test("tells a number once it is finished, and shows the old one again for none", () => {
  const { unmount } = render(<Seconds />);
  const field = screen.getByLabelText<HTMLInputElement>("Seconds");
  const type = (text: string) => {
    const event = createEvent.input(field, { target: { value: text } });
    // The component knows typing by inputType; the plain input event further down lacks it and so
    // counts as an arrow step.
    fireEvent(field, Object.assign(event, { inputType: "insertText" }));
  };
  type("9");
  type("90");
  expect(onCommit).not.toHaveBeenCalled();
  fireEvent.keyDown(field, { key: "Enter" });
  expect(onCommit.mock.calls).toEqual([[90]]);
  type("");
  fireEvent.blur(field);
  expect(field.value).toBe("90");
  fireEvent.input(field, { target: { value: "105" } }); // by an arrow
  expect(onCommit).toHaveBeenLastCalledWith(105);
  type("45");
  unmount();
  expect(onCommit.mock.calls).toEqual([[90], [105], [45]]);
});
