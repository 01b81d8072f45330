import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import path from "node:path";
import { expect, test, vi } from "vitest";
import { lockFolder } from "./instance-lock.ts";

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
  const args = ["--import", "tsx", "--input-type=module", "-e", program];
  const first = spawn(process.execPath, args);
  await once(first.stdout, "data");
  const goesOn = vi.fn(() => true);
  expect(await lockFolder(folder, goesOn)).toBe(false);
  expect(await lockFolder(folder, goesOn)).toBe(true);
  expect(await lockFolder(folder, () => true)).toBe(false);
  expect(goesOn).toHaveBeenCalledOnce();
});
