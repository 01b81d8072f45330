/*
 * Tests that a folder is held by one program at a time. Since the lock is between processes, most
 * tests start further Node processes that import the module and lock the same folder, and they
 * learn from the output how far those have come. lockFolder gives true to the program that may go
 * on and false to one that finds the folder held; the callback belongs to the holder and is asked
 * when another program comes.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { lockFolder } from "./instance-lock.ts";

const folders = mkdtempSync(path.join(os.tmpdir(), "instance-lock-"));
afterAll(() => rmSync(folders, { recursive: true }));

/** Its path is longer than a socket's address may be. */
function createFolder(): string {
  const folder = path.join(mkdtempSync(path.join(folders, "profile-")), "x".repeat(200));
  mkdirSync(folder);
  return folder;
}

/**
 * The programs import TypeScript and use await at the top level, which takes tsx and the module
 * input type.
 */
const run = (program: string) =>
  spawn(process.execPath, ["--import", "tsx", "--input-type=module", "-e", program]);

test("a folder has one program, and the next when that one ends", async () => {
  const folder = createFolder();
  const module = JSON.stringify(path.join(import.meta.dirname, "instance-lock.ts"));
  // The first time it is asked, the callback returns true and the program stays. The second time
  // it returns false and lets the process exit right after, so the same call that was refused
  // before now gets the folder.
  const program = `
    import { lockFolder } from ${module};
    let isEnding = false;
    await lockFolder(${JSON.stringify(folder)}, () => {
      if (isEnding) setImmediate(() => process.exit());
      isEnding = !isEnding;
      return isEnding;
    });
    console.log("locked");
    setInterval(() => {}, 1000);
  `;
  const first = run(program);
  // The output shows that the lock is held; trying earlier could win the folder from the child.
  await once(first.stdout, "data");
  const goesOn = vi.fn(() => true);
  expect(await lockFolder(folder, goesOn)).toBe(false);
  expect(await lockFolder(folder, goesOn)).toBe(true);
  expect(await lockFolder(folder, () => true)).toBe(false);
  // Only the third call asks this callback, because only then does this process hold the folder.
  expect(goesOn).toHaveBeenCalledOnce();
});

test("a program that hangs isn't waited for without end", async () => {
  const folder = createFolder();
  const module = JSON.stringify(path.join(import.meta.dirname, "instance-lock.ts"));
  // The endless loop keeps the event loop from running, so the program holds the folder but can
  // never answer.
  const program = `
    import { lockFolder } from ${module};
    await lockFolder(${JSON.stringify(folder)}, () => true);
    console.log("locked");
    while (true);
  `;
  const hanging = run(program);
  await once(hanging.stdout, "data");
  await expect(lockFolder(folder, () => true, 300)).rejects.toThrow("doesn't answer");
  hanging.kill("SIGKILL");
});

test("of several starts at once, also after a hard end, one goes on", async () => {
  const folder = createFolder();
  const module = JSON.stringify(path.join(import.meta.dirname, "instance-lock.ts"));
  // Each program reports when it is ready and then waits for input, so that slow starts don't
  // spread out the attempts.
  const program = `
    import { lockFolder } from ${module};
    process.stdin.once("data", async () => {
      console.log(await lockFolder(${JSON.stringify(folder)}, () => true));
    });
    console.log("ready");
    setInterval(() => {}, 1000);
  `;
  // The rounds share a folder, and SIGKILL gives no chance to tidy up, so the second and third
  // begin with whatever the killed holder left.
  for (let round = 0; round < 3; round++) {
    const starts = Array.from({ length: 4 }, () => run(program));
    await Promise.all(starts.map(({ stdout }) => once(stdout, "data")));
    // Listening has to begin before "go" is written, or a quick answer could be missed.
    const answers = starts.map(({ stdout }) => once(stdout, "data"));
    for (const { stdin } of starts) stdin.write("go\n");
    const isAlone = (await Promise.all(answers)).map(([answer]) => String(answer).trim());
    // Which of the four wins is left open, so the answers are sorted before they are compared.
    expect(isAlone.sort()).toEqual(["false", "false", "false", "true"]);
    for (const start of starts) start.kill("SIGKILL");
  }
});

test.runIf(process.platform === "linux")("a folder that takes no socket is held, too", async () => {
  const folder = createFolder();
  mkdirSync(path.join(folder, "instance")); // can't be removed, as on a read-only disk
  expect(await lockFolder(folder, () => true)).toBe(true);
  expect(await lockFolder(folder, () => true)).toBe(false);
});
