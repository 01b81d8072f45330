import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    projects: [
      {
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
        test: {
          name: "page",
          environment: "happy-dom",
          include: ["src/renderer/**/*.test.{ts,tsx}", "src/bridge/**/*.test.ts"],
        },
      },
      {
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
