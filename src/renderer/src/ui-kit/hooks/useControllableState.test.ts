/*
 * Runs the hook by itself, first with a value of its own and then with one from an owner, and
 * checks the current value and what is reported.
 */
import { act, renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { useControllableState } from "./useControllableState.ts";

test("keeps its own value while none is given, and reports every change", () => {
  const onChange = vi.fn();
  const { result } = renderHook(() => useControllableState({ defaultValue: 1, onChange }));
  act(() => {
    const [, setValue] = result.current;
    setValue((value) => value + 1);
    // Both updaters get the 1 of the same render, so the result is 2 twice and not 3.
    setValue((value) => value + 1);
  });
  expect(result.current[0]).toBe(2);
  expect(onChange.mock.calls).toEqual([[2], [2]]);
});

test("leaves a given value, null included, to its owner", () => {
  const onChange = vi.fn();
  const { result, rerender } = renderHook(
    (props: { value?: string | null }) =>
      useControllableState<string | null>({ ...props, defaultValue: "own", onChange }),
    { initialProps: { value: null } as { value?: string | null } },
  );
  act(() => result.current[1]("new"));
  expect([result.current[0], result.current[2]]).toEqual([null, true]);
  expect(onChange).toHaveBeenCalledExactlyOnceWith("new");
  rerender({});
  // While null was given, "new" was only reported and never stored, so the default shows once the
  // owner gives nothing.
  expect(result.current[0]).toBe("own");
});
