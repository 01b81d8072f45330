/*
 * Kills a saving program again and again and checks that the settings file still parses and holds
 * the newest save. The child process reports seconds by message, and the test compares the last
 * number it heard with the one on disk.
 */
import { once } from "node:events";
import { readFile } from "node:fs/promises";
import path from "node:path";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { expect, it } from "vitest";
import { forkLibraryProcess } from "../../../tests/library-process/fork-library.ts";
import { interruptEvenly } from "../../../tests/library-process/interrupt-evenly.ts";

const programPath = path.join(import.meta.dirname, "testing", "save-settings.ts");

it("survives a hundred kills in a storm of saves, and keeps the last one", async () => {
  await interruptEvenly(100, 10, async () => {
    const folder = await createTestFolder();
    let saved = 100;
    return {
      start: async () => {
        // Each program begins one above the last known number, so a new save can be told from an
        // old one.
        const program = await forkLibraryProcess(programPath, folder, String(saved + 1));
        program.on("message", (seconds) => {
          saved = Number(seconds);
        });
        // Without a first message there might be no file yet for the check to read.
        await once(program, "message");
        return program;
      },
      work: async (program) => {
        for (let save = 0; save < 10; save += 1) await once(program, "message");
      },
      check: async () => {
        const text = await readFile(path.join(folder, "retrovane-desktop-settings.json"), "utf8");
        const { autosaveIntervalSeconds } = JSON.parse(text).appSettings.gameplay;
        // The program may die between a save and its telling.
        expect([saved, saved + 1]).toContain(autosaveIntervalSeconds);
        // The file has the last word: if 140 was reported but 141 is stored, the next program
        // starts at 142.
        saved = autosaveIntervalSeconds;
      },
    };
  });
}, 600_000);
