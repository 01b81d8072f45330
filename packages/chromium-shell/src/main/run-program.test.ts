/*
 * Starts a small application in a process of its own, has it run a lasting program, and checks
 * that the program is told to end when the application exits.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import os from "node:os";
import path from "node:path";
import { afterAll, expect, test } from "vitest";

const folder = mkdtempSync(path.join(os.tmpdir(), "chromium-shell-run-"));
afterAll(() => rm(folder, { recursive: true }));

test.skipIf(process.platform === "win32")(
  "an open dialog closes with the application",
  async () => {
    const notes = path.join(folder, "notes");
    // Stands in for a dialog: it writes "open", then waits until TERM makes it write "closed". The
    // sleeps are short because a shell runs its trap only between commands.
    const dialog = `trap 'echo closed > ${notes}; exit' TERM; echo open > ${notes}; while sleep 0.1; do :; done`;
    const application = `
    import { existsSync } from "node:fs";
    import { runProgram } from ${JSON.stringify(path.join(import.meta.dirname, "run-program.ts"))};
    runProgram(["sh", "-c", ${JSON.stringify(dialog)}]);
    setInterval(() => existsSync(${JSON.stringify(notes)}) && process.exit(), 10);
  `;
    spawn(process.execPath, ["--import", "tsx", "--input-type=module", "-e", application]);
    // The read throws until the file exists, and polling simply tries again.
    await expect.poll(() => readFileSync(notes, "utf8")).toBe("closed\n");
  },
);
