/*
 * Checks that capture ids lose unsuitable characters and cut long titles, but keep the whole date.
 */
import { expect, it } from "vitest";
import { createScreenshotCaptureId } from "./screenshot-paths.ts";

/**
 * Months count from zero: this is 2 January, in local time.
 */
const capturedAt = new Date(2026, 0, 2, 3, 4, 5);

it.each([
  ["Harbor: A/B", "Harbor A B - Screenshot - 2026-01-02 03-04-05"],
  ["..Demo", "Demo - Screenshot - 2026-01-02 03-04-05"],
  ["", "- Screenshot - 2026-01-02 03-04-05"],
  ["x".repeat(110), `${"x".repeat(85)} - Screenshot - 2026-01-02 03-04-05`],
  ["竜".repeat(110), `${"竜".repeat(68)} - Screenshot - 2026-01-02 03-04-05`],
])("names a screenshot of %j", (title, captureId) => {
  expect(createScreenshotCaptureId(capturedAt, title)).toBe(captureId);
});
