import path from "node:path";
import { defineConfig } from "vitest/config";

export default defineConfig({
  // Unit tests of the back end run on the Chromium shell's modules, without a browser.
  resolve: {
    alias: {
      electron: path.join(import.meta.dirname, "packages/chromium-shell/src/main/index.ts"),
    },
  },
  test: {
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
        },
      },
      {
        extends: true,
        test: {
          name: "page",
          environment: "happy-dom",
          setupFiles: ["src/renderer/src/ui-kit/testing/skip-motion.ts"],
          include: ["src/renderer/**/*.test.{ts,tsx}", "src/bridge/**/*.test.ts"],
        },
      },
      {
        extends: true,
        test: {
          name: "end-to-end",
          environment: "node",
          include: ["tests/end-to-end/**/*.test.ts"],
          globalSetup: "tests/end-to-end/global-setup.ts",
          fileParallelism: false,
          // After the unit tests, on a machine that is quiet again.
          sequence: { groupOrder: 1 },
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
