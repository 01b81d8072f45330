/*
 * Tests the dialogs without anyone clicking, in two ways. Either an environment variable names a
 * file of prepared answers, or a shell script named like the real dialog program is put on the
 * PATH, where it notes its arguments and prints a fixed answer. Both live in one temporary folder,
 * and the environment is restored after each test. The tests that need the script run on Linux
 * only.
 */
import { mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import os from "node:os";
import path from "node:path";
import { afterAll, afterEach, expect, test, vi } from "vitest";
import { dialog } from "./dialog.ts";

const folder = mkdtempSync(path.join(os.tmpdir(), "chromium-shell-dialog-"));
afterEach(() => vi.unstubAllEnvs());
afterAll(() => rm(folder, { recursive: true }));

// Each dialog shortens the list in the file by one. The empty second answer counts as cancelled,
// and the fourth call finds nothing left and rejects.
test("answers prepared for tests are taken in order", async () => {
  const file = path.join(folder, "answers.json");
  writeFileSync(file, JSON.stringify([["/a.gb", "/b.gb"], [], ["/clip.mp4"]]));
  vi.stubEnv("RETROVANE_DIALOG_ANSWERS", file);
  expect(await dialog.showOpenDialog({})).toEqual({
    canceled: false,
    filePaths: ["/a.gb", "/b.gb"],
  });
  expect(await dialog.showOpenDialog({})).toEqual({ canceled: true, filePaths: [] });
  expect(await dialog.showSaveDialog({})).toEqual({ canceled: false, filePath: "/clip.mp4" });
  await expect(dialog.showSaveDialog({})).rejects.toThrow("No answer is left");
});

/** Stands in for the system's dialog program: notes its arguments and gives an answer. */
function installProgram(name: string, answer: string): () => string[] {
  // Arguments are noted with a NUL after each, as they may hold spaces and line breaks but no NUL.
  // The piece after the last NUL is empty and is cut off when reading.
  const notes = path.join(folder, "arguments");
  const script = `#!/bin/sh\nprintf '%s\\0' "$@" > '${notes}'\nprintf '${answer}'\n`;
  writeFileSync(path.join(folder, name), script, { mode: 0o755 });
  // With this folder alone on the PATH, no dialog program that is really installed can be found.
  // The script gets by with the shell's own printf.
  vi.stubEnv("PATH", folder);
  return () => readFileSync(notes, "utf8").split("\0").slice(0, -1);
}

test.runIf(process.platform === "linux")("zenity gets everything as it stands", async () => {
  // The script's printf turns the octal \037 into the separator character 0x1f, so the space and
  // the bar stay part of the first name.
  const readArguments = installProgram("zenity", String.raw`/a b|c.gb\037/d.gb\n`);
  const { filePaths } = await dialog.showOpenDialog({
    title: "Import $(rm) 'ROM' files",
    defaultPath: "/games",
    properties: ["openFile", "multiSelections"],
    filters: [
      { name: "Games", extensions: ["gb"] },
      { name: "All files", extensions: ["*"] },
    ],
  });
  expect(filePaths).toEqual(["/a b|c.gb", "/d.gb"]);
  expect(readArguments()).toEqual(
    expect.arrayContaining([
      "--title=Import $(rm) 'ROM' files",
      "--filename=/games/",
      "--file-filter=Games | *.gb *.GB",
      "--file-filter=All files | *",
      "--multiple",
    ]),
  );
});

// The answer is over a megabyte long, so it has to arrive whole and not just its first piece.
test.runIf(process.platform === "linux")("thousands of files can be chosen at once", async () => {
  const files = Array.from(
    { length: 30_000 },
    (_, index) => `/games/with a rather long name/${index}.gb`,
  );
  installProgram("zenity", files.join(String.raw`\037`));
  expect((await dialog.showOpenDialog({})).filePaths).toEqual(files);
});

test.runIf(process.platform === "linux")("a question gives the number of its button", async () => {
  const question = {
    title: "Import",
    message: "Choose the region for <b>.bin.",
    buttons: ["US", "Europe", "Other"],
    cancelId: 2,
  };
  // "Europe" is at index 1. The empty answer further down matches no button and gives the
  // cancelId, 2.
  const readArguments = installProgram("zenity", String.raw`Europe\n`);
  expect((await dialog.showMessageBox(question)).response).toBe(1);
  expect(readArguments()).toEqual(expect.arrayContaining(["--no-markup", "--extra-button=US"]));
  installProgram("zenity", "");
  expect((await dialog.showMessageBox(question)).response).toBe(2);
});
