/*
 * Runs the storage against a fake secret-tool, a shell script that keeps the secret in a file of a
 * temporary folder. Marker files named "locked" and "broken" switch its faults on, and its log
 * shows which commands were asked. Each simulated start loads the modules afresh, while the folder
 * lasts for the whole test as a real keyring would.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { chmod, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";

let folder: string;

/** A keyring in a file. What is asked of it stands in "log". */
const secretTool = `#!/bin/sh
cd "$(dirname "$0")"
echo "$1" >> log
[ -f broken ] && exit 1
case $1 in
  search) [ -f secret ] && echo "[/1]" && [ ! -f locked ] && echo "secret = $(cat secret)"; exit 0 ;;
  lookup) [ ! -f locked ] && cat secret ;;
  store) [ ! -f locked ] && cat > secret ;;
esac`;

beforeEach(async () => {
  folder = mkdtempSync(path.join(tmpdir(), "retrovane-keyring-test-"));
  await writeFile(path.join(folder, "secret-tool"), secretTool);
  await chmod(path.join(folder, "secret-tool"), 0o755);
  // The folder goes first, so that the fake is found before an installed secret-tool.
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
});

afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { force: true, recursive: true });
});

async function startProgram() {
  // Forgets the loaded key and the note that the keyring was refused, as a restart would.
  vi.resetModules();
  return (await import("./safe-storage.ts")).safeStorage;
}

const put = (name: string) => writeFile(path.join(folder, name), "");
const remove = (name: string) => rmSync(path.join(folder, name));

it.runIf(process.platform === "linux")("opens what an earlier start has closed", async () => {
  const sealed = await (await startProgram()).encryptStringAsync("secret ä");
  expect(sealed.includes("secret")).toBe(false);
  const storage = await startProgram();
  expect(await storage.decryptStringAsync(sealed)).toMatchObject({ result: "secret ä" });
  // Bytes 12 to 27 hold the authentication tag, so flipping a bit of byte 20 must make decryption
  // fail.
  sealed[20] = (sealed[20] ?? 0) ^ 1;
  await expect(storage.decryptStringAsync(sealed)).rejects.toThrow();
});

it.runIf(process.platform === "linux").each(["locked", "broken"])(
  "never replaces the key of a %s keyring, and goes on once it is open",
  async (fault) => {
    const sealed = await (await startProgram()).encryptStringAsync("text");
    await put(fault);
    const storage = await startProgram();
    for (let attempt = 0; attempt < 3; attempt++) {
      expect(await storage.isAsyncEncryptionAvailable()).toBe(false);
    }
    remove(fault);
    // The same start recovers: a failed key isn't kept, and "search" shows the secret again
    // without a password.
    expect(await storage.decryptStringAsync(sealed)).toMatchObject({ result: "text" });
    const log = (await readFile(path.join(folder, "log"), "utf8")).split("\n");
    // The one "store" comes from the first start, which found an empty keyring.
    expect(log.filter((line) => line === "store")).toHaveLength(1);
    // When locked, the first attempt does one lookup and later ones are refused beforehand; when
    // broken, "search" already fails and there is none.
    expect(log.filter((line) => line === "lookup").length).toBeLessThan(2);
  },
);
