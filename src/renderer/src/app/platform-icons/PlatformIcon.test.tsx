/*
 * Checks that the platform id decides both the accessible name and the drawing of an icon, and
 * that no default platform lacks an asset.
 */
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { PlatformIcon } from "./PlatformIcon.tsx";
import { platformIconAssetsById } from "./platform-icon-assets.ts";

afterEach(cleanup);

// Capitals make "PS2" unknown, since ids are matched exactly, and "constructor" would be found on
// a plain object as an inherited member.
test.each([
  { platformId: "gbc", name: "Game Boy Color", glyphSize: undefined },
  { platformId: "nes", label: "Nintendo Entertainment System", glyphSize: undefined },
  { platformId: "PS2", name: "PS2", glyphSize: "11" },
  { platformId: "constructor", name: "CONSTRUCTOR", glyphSize: "11" },
])("$platformId is named, and drawn as a box only if it is unknown", (row) => {
  const { glyphSize, label, name, platformId } = row;
  render(<PlatformIcon platformId={platformId} size="indicator" label={label} />);
  const icon = screen.getByRole("img", { name: label ?? name });
  // A picture holds no svg, hence undefined; the box has the width for "indicator".
  expect(icon.querySelector("svg")?.getAttribute("width") ?? undefined).toBe(glyphSize);
});

test("every console of the catalog has a picture", () => {
  const missing = defaultPlatformDescriptors.filter(({ id }) => !platformIconAssetsById.has(id));
  expect(missing).toEqual([]);
});
