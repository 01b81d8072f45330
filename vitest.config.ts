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
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
