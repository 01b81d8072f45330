import path from "node:path";
import { configDefaults, defineConfig } from "vitest/config";
import { longestWaitMs } from "./tests/longest-wait.ts";

/** Windows and games keep real time, so these run two at a time on an otherwise quiet machine. */
const programTests = [
  "packages/chromium-shell/src/main/{app,browser-window,ipc,power-save-blocker,protocol}.test.ts",
  "native/runner/src/{runner,netplay/netplay}.test.ts",
];

export default defineConfig({
  // Unit tests of the back end run on the Chromium shell's modules, without a browser.
  resolve: {
    alias: {
      electron: path.join(import.meta.dirname, "packages/chromium-shell/src/main/index.ts"),
    },
  },
  test: {
    // What is waited for gives up first, and says what it was.
    testTimeout: 5 * longestWaitMs,
    hookTimeout: 5 * longestWaitMs,
    expect: { poll: { timeout: longestWaitMs } },
    setupFiles: ["tests/patient-waits.ts"],
    projects: [
      {
        extends: true,
        test: {
          name: "node",
          environment: "node",
          include: [
            "src/main/**/*.test.ts",
            "packages/**/*.test.ts",
            "native/**/*.test.ts",
            "scripts/**/*.test.ts",
          ],
          exclude: [...configDefaults.exclude, ...programTests],
        },
      },
      {
        extends: true,
        test: {
          name: "page",
          environment: "happy-dom",
          setupFiles: [
            "src/renderer/src/ui-kit/testing/patient-queries.ts",
            "src/renderer/src/ui-kit/testing/skip-motion.ts",
          ],
          include: ["src/renderer/**/*.test.{ts,tsx}", "src/bridge/**/*.test.ts"],
        },
      },
      {
        extends: true,
        test: {
          name: "programs",
          environment: "node",
          include: programTests,
          maxWorkers: 2,
          sequence: { groupOrder: 1 },
        },
      },
      {
        extends: true,
        test: {
          name: "end-to-end",
          environment: "node",
          include: ["tests/end-to-end/**/*.test.ts"],
          globalSetup: "tests/end-to-end/global-setup.ts",
          setupFiles: ["tests/end-to-end/setup.ts"],
          maxWorkers: 3,
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
});
