/*
 * Checks Select through its trigger: clicks and keys go in, and the trigger's text, its ARIA
 * attributes and the hidden form field show the outcome.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import "../../../testing/skip-motion.ts";
import { Select } from "./Select.tsx";

// Unmounts what a test drew and undoes the spy that one of them puts on performance.now.
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

/**
 * NES is disabled and stands in the middle, so moving down from Game Boy has to skip it.
 */
const options = [
  { value: "gb", label: "Game Boy" },
  { value: "nes", label: "NES", disabled: true },
  { value: "snes", label: "SNES" },
];

const trigger = () => screen.getByRole("combobox");

test("reports the chosen value, also when its owner keeps the old one", () => {
  const onChange = vi.fn();
  // The value is fixed, so after the choice the trigger still reads "Game Boy", while the list
  // closes all the same.
  render(<Select options={options} value="gb" onChange={onChange} />);
  fireEvent.click(trigger());
  fireEvent.click(screen.getByRole("option", { name: "NES" }));
  expect(onChange).not.toHaveBeenCalled();
  fireEvent.click(screen.getByRole("option", { name: "SNES" }));
  expect(onChange).toHaveBeenCalledExactlyOnceWith("snes");
  expect([trigger().textContent, trigger().getAttribute("aria-expanded")]).toEqual([
    "Game Boy",
    "false",
  ]);
});

test("keeps the highlight when its owner draws it anew with an equal list", () => {
  const { rerender } = render(<Select options={options} defaultValue="gb" />);
  fireEvent.keyDown(trigger(), { key: "Enter" });
  fireEvent.keyDown(trigger(), { key: "ArrowDown" });
  // The copies are new objects with the same values; a highlight reset here would make the space
  // choose "Game Boy".
  rerender(<Select options={options.map((option) => ({ ...option }))} defaultValue="gb" />);
  fireEvent.keyDown(trigger(), { key: " " });
  expect(trigger().textContent).toBe("SNES");
});

test("a space goes on with the name being typed, and else chooses", () => {
  vi.spyOn(performance, "now").mockReturnValue(1000);
  const games = ["Game Boy", "Game Gear", "Saturn"].map((label) => ({ value: label, label }));
  render(<Select options={games} defaultValue="Saturn" />);
  const type = (keys: string) => {
    for (const key of keys) fireEvent.keyDown(trigger(), { key });
  };
  // The first space opens the list. "g" then goes round from Saturn to Game Boy, "game " still
  // fits it, and "game g" leads to Game Gear without choosing it.
  type(" game g");
  expect(trigger().textContent).toBe("Saturn");
  // No label begins with "game g ", so this space chooses the highlighted option.
  type(" ");
  expect(trigger().textContent).toBe("Game Gear");
});

test("holds an unknown value in its form field and shows the placeholder", () => {
  const { container } = render(<Select name="system" options={options} value="ps9" />);
  expect(trigger().textContent).toBe("-");
  expect(container.querySelector<HTMLInputElement>("input[type=hidden]")?.value).toBe("ps9");
});

test("without an option that can be chosen, keys change nothing", () => {
  const onChange = vi.fn();
  const { rerender } = render(<Select options={[]} onChange={onChange} />);
  const pressAll = () => {
    // On a closed list the first Enter opens it and the last one tries to choose.
    for (const key of ["Enter", "ArrowDown", "Home", "End", "Enter"]) {
      fireEvent.keyDown(trigger(), { key });
    }
  };
  pressAll();
  expect(trigger().hasAttribute("aria-activedescendant")).toBe(false);
  rerender(
    <Select options={[{ value: "nes", label: "NES", disabled: true }]} onChange={onChange} />,
  );
  pressAll();
  expect(onChange).not.toHaveBeenCalled();
});
