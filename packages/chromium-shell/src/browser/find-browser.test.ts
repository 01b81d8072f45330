/*
 * Checks on Linux alone which browser is chosen and which locale it gets. The first test uses stub
 * programs in a temporary folder that serves as the whole PATH, and fills it step by step: first
 * nothing usable, then a snap, then an ordinary program that must win. Its steps build on each
 * other, so their order matters.
 */
import { chmodSync, mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { expect, test } from "vitest";
import { findBrowser } from "./find-browser.ts";
import { createLocaleEnvironment } from "./locale-environment.ts";
import { findBrowserFolder } from "./snap.ts";

test.runIf(process.platform === "linux")("snaps are taken last", async () => {
  const folder = await createTestFolder();
  const at = (name: string) => path.join(folder, name);
  const install = (name: string, script: string) => {
    writeFileSync(at(name), `#!/bin/sh\n${script}\n`);
    chmodSync(at(name), 0o755);
  };
  mkdirSync(at("other"));
  install("other/snap", "");
  const environment = { PATH: folder };

  // The script leads to a path that doesn't exist, so the candidate fails the check for an
  // executable and drops out.
  install("chromium-browser", 'exec /snap/bin/no-such-browser "$@"');
  expect(findBrowser(environment)).toBeNull();

  // isSnap() looks at the name of the link's target, "snap", while the link's own name picks the
  // folder below the home.
  symlinkSync(at("other/snap"), at("chromium"));
  const snap = findBrowser(environment) ?? "";
  expect(snap).toBe(at("chromium"));
  const inSnap = path.join(os.homedir(), "snap", "chromium", "common");
  const folders = ["/home/ann/.config/one", "/home/ann/.config/two"].map((profile) =>
    findBrowserFolder(snap, profile),
  );
  expect(folders.map(path.dirname)).toEqual([inSnap, inSnap]);
  expect(new Set(folders).size).toBe(2);

  install("google-chrome", "exec /opt/google/chrome/chrome");
  expect(findBrowser(environment)).toBe(at("google-chrome"));
});

const forced = { LC_ALL: undefined, LC_CTYPE: "C.UTF-8" };

test.runIf(process.platform === "linux").each([
  [{ LANG: "C.UTF-8" }, {}],
  [{}, forced],
  [{ LANG: "C.UTF-8", LC_ALL: "C" }, forced],
  [{ LANG: "xx_XX.UTF-8" }, { LANGUAGE: "xx_XX.UTF-8", LC_ALL: "C.UTF-8" }],
])("the browser has a UTF-8 locale where the user has %j", (environment, expected) => {
  const { PATH } = process.env;
  expect(createLocaleEnvironment({ PATH, ...environment })).toEqual(expected);
});
