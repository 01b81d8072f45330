import { fork } from "node:child_process";
import { once } from "node:events";
import { readFile } from "node:fs/promises";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { build } from "vite";
import { expect, it } from "vitest";

it("survives a hundred kills in a storm of saves, and keeps the last one", async () => {
  const programPath = await buildProgram();
  const interruptSaves = async () => {
    const folder = await createTestFolder();
    let saved = 100;
    for (let kill = 0; kill < 10; kill += 1) {
      const env = { ...process.env, LIBRARY_USER_DATA: folder };
      const program = fork(programPath, [String(saved + 1)], { env });
      program.on("message", (seconds) => {
        saved = Number(seconds);
      });
      await once(program, "message");
      await delay(Math.random() * 30);
      const ended = Promise.all([once(program, "exit"), once(program, "disconnect")]);
      program.kill("SIGKILL");
      await ended;

      const text = await readFile(path.join(folder, "retrovane-desktop-settings.json"), "utf8");
      const { autosaveIntervalSeconds } = JSON.parse(text).appSettings.gameplay;
      // The program may die between a save and its telling.
      expect([saved, saved + 1]).toContain(autosaveIntervalSeconds);
      saved = autosaveIntervalSeconds;
    }
  };
  await Promise.all(Array.from({ length: 10 }, interruptSaves));
}, 600_000);

/** Compiled once instead of at each of the hundred starts. */
async function buildProgram(): Promise<string> {
  const folder = await createTestFolder();
  const fileName = "save-settings.mjs";
  await build({
    configFile: false,
    logLevel: "error",
    resolve: { alias: { electron: path.resolve("tests/library-process/electron.ts") } },
    build: {
      outDir: folder,
      rolldownOptions: { output: { entryFileNames: fileName } },
      ssr: path.join(import.meta.dirname, "testing", "save-settings.ts"),
    },
    ssr: { noExternal: true },
  });
  return path.join(folder, fileName);
}
