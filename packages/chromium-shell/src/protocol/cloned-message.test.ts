/*
 * Sends values through encodeMessage and decodeMessage and holds the outcome against what
 * structuredClone makes of the same value. Errors and Node buffers have tests of their own, which
 * name what has to arrive. The last test covers values that have no clone.
 */
import { expect, test } from "vitest";
import { decodeMessage, encodeMessage } from "./cloned-message.ts";

/**
 * JSON.stringify would call toJSON and send "a pad". A structured clone takes the own field and
 * drops the class, so { buttons: 12 } has to arrive.
 */
class Pad {
  buttons = 12;
  toJSON() {
    return "a pad";
  }
}

const values: Record<string, unknown> = {
  nothing: undefined,
  "undefined members and items": { a: undefined, b: [undefined, null, 1] },
  "numbers that JSON lacks": [Number.NaN, Number.POSITIVE_INFINITY, -0, 12345678901234567890n],
  dates: [new Date(5), new Date(Number.NaN)],
  "maps and sets": new Map<unknown, unknown>([[{ key: 1 }, new Set([1, "a", undefined])]]),
  "text with half a surrogate pair": "\ud800 é",
  "a record that looks like a mark": { $: ["Undefined"], other: { $: 1 } },
  "a record with the key __proto__": JSON.parse('{"__proto__": {"a": 1}}'),
  "a class instance": new Pad(),
  bytes: { frame: new Uint8Array([1, 2, 3]), pixels: new Uint8ClampedArray([255]) },
  "part of a buffer": new Uint16Array(new Uint16Array([1, 2, 3, 4]).buffer, 2, 2),
  "an array buffer and a view": [
    new Uint8Array([1, 2]).buffer,
    new DataView(new ArrayBuffer(3), 1),
  ],
  "a zero in a text, and bytes": ["\0", new Uint8Array([0, 1])],
  "unaligned neighbours": [new Uint8Array(3), new Float64Array([1.5]), new Uint8Array(1)],
};

// toStrictEqual also tells an undefined member from a missing one, and -0 from 0.
test.each(Object.entries(values))("%s cross as by structured clone", (_name, value) => {
  expect(decodeMessage(encodeMessage(value))).toStrictEqual(structuredClone(value));
});

test("an error keeps its name, message and stack", () => {
  const error = new TypeError("no");
  const { name, message, stack } = error;
  expect(decodeMessage(encodeMessage(error))).toMatchObject({ name, message, stack });
});

test("a Node buffer arrives as its own bytes alone", () => {
  // Node may cut a small buffer from a shared pool, so the ArrayBuffer behind it can be longer
  // than these five bytes.
  const pooled = Buffer.from("frame");
  expect(decodeMessage(encodeMessage(pooled))).toStrictEqual(new Uint8Array(pooled));
});

test.each([() => 1, Symbol("no"), Promise.resolve(1), { deep: [new WeakMap()] }])(
  "%s can't cross",
  (value) => {
    expect(() => encodeMessage(value)).toThrow("An object could not be cloned.");
  },
);
