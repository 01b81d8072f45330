import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import path from "node:path";
import { expect, test, vi } from "vitest";
import { lockFolder } from "./instance-lock.ts";

const run = (program: string) =>
  spawn(process.execPath, ["--import", "tsx", "--input-type=module", "-e", program]);

test("a folder has one program, and the next when that one ends", async () => {
  const folder = randomUUID();
  const module = JSON.stringify(path.join(import.meta.dirname, "instance-lock.ts"));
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
  await once(first.stdout, "data");
  const goesOn = vi.fn(() => true);
  expect(await lockFolder(folder, goesOn)).toBe(false);
  expect(await lockFolder(folder, goesOn)).toBe(true);
  expect(await lockFolder(folder, () => true)).toBe(false);
  expect(goesOn).toHaveBeenCalledOnce();
});

test("a program that hangs isn't waited for without end", async () => {
  const folder = randomUUID();
  const module = JSON.stringify(path.join(import.meta.dirname, "instance-lock.ts"));
  const program = `
    import { lockFolder } from ${module};
    await lockFolder(${JSON.stringify(folder)}, () => true);
    console.log("locked");
    setTimeout(() => { while (true); }, 100);
  `;
  const hanging = run(program);
  await once(hanging.stdout, "data");
  await new Promise((resolve) => setTimeout(resolve, 500));
  await expect(lockFolder(folder, () => true, 300)).rejects.toThrow("doesn't answer");
  hanging.kill("SIGKILL");
});
