import { once } from "node:events";
import { readFile } from "node:fs/promises";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { expect, it } from "vitest";
import { forkLibraryProcess } from "../../../tests/library-process/fork-library.ts";
import { createTestFolder } from "../library/testing/test-files.ts";

const programPath = path.join(import.meta.dirname, "testing", "save-settings.ts");

it("survives a hundred kills in a storm of saves, and keeps the last one", async () => {
  const interruptSaves = async () => {
    const folder = await createTestFolder();
    let saved = 100;
    for (let kill = 0; kill < 10; kill += 1) {
      const program = forkLibraryProcess(programPath, folder, String(saved + 1));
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
}, 60_000);
