/*
 * Runs the event filter over a table of cases. An event is dropped when it combines the
 * development environment, React's queue error in its message or exception type, and a component
 * stack at a localhost address; the other rows each break one of these conditions.
 */
import { expect, test } from "vitest";
import { shouldDropDesktopRendererSentryEvent } from "./development-noise.ts";

const error = "Should have a queue. You are likely calling Hooks conditionally.";
const reloaded = "at App (http://localhost:5173/src/App.tsx:3)";

test.each([
  ["development", { message: error }, reloaded, true],
  ["development", { exception: { values: [{ type: error }] } }, reloaded, true],
  ["development", { message: error }, "at App (file:///app/index.js)", false],
  ["development", { message: "Another error" }, reloaded, false],
  ["production", { message: error }, reloaded, false],
])(
  "in %s, drops %j with the components %j: %s",
  (environment, event, componentStack, isDropped) => {
    const reported = { ...event, contexts: { react: { componentStack } } };
    expect(shouldDropDesktopRendererSentryEvent(reported, { environment })).toBe(isDropped);
  },
);
