/*
 * Tests the Node version check and the package installation in child processes, since both may end
 * the process they run in. For the installation, the scripts are copied into a test folder that
 * also holds a shell script named npm. That script appends its first argument to the file "calls",
 * from which the tests read what was run and how often.
 */
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { cpSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { text } from "node:stream/consumers";
import { pathToFileURL } from "node:url";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { beforeEach, describe, expect, test, vi } from "vitest";

// Within 20 it takes 20.19, within 22 it takes 22.12, and 21 is refused whatever its minor
// version.
test.each([
  ["18.20.4", 1],
  ["20.18.3", 1],
  ["20.19.0", 0],
  ["21.7.3", 1],
  ["22.11.0", 1],
  ["22.12.0", 0],
  ["24.0.0", 0],
])("under Node %s a start ends with %i", (version, exitCode) => {
  const module = pathToFileURL(path.join(import.meta.dirname, "set-up.mjs"));
  const program = `import { requireNodeVersion } from "${module}"; requireNodeVersion("${version}")`;
  const { status, stderr } = spawnSync(process.execPath, ["--input-type=module", "-e", program], {
    encoding: "utf8",
  });
  expect(status).toBe(exitCode);
  expect(stderr).toContain(exitCode ? "Needs Node 20.19, or 22.12 or newer." : "");
});

describe.runIf(process.platform === "linux")("the packages", () => {
  let folder: string;
  const at = (...names: string[]) => path.join(folder, ...names);
  const readCalls = () => readFileSync(at("calls"), "utf8");

  beforeEach(async () => {
    folder = await createTestFolder();
    for (const name of ["set-up.mjs", "installation-lock.mjs"]) {
      // set-up.mjs takes the parent of its own folder as the project, so a copy in "scripts"
      // installs into the test folder.
      cpSync(path.join(import.meta.dirname, name), at("scripts", name));
    }
    writeFileSync(at("package-lock.json"), "{}");
    writeNpm("");
  });

  /** Stands in for npm: installs one package, after what else it shall do. */
  function writeNpm(first: string) {
    // The list and the folder have to agree: a listed package without its package.json counts as
    // missing and brings on another "ci".
    const installed = JSON.stringify({ packages: { "node_modules/one": {} } });
    const lines = [
      "#!/bin/sh -e",
      `cd '${folder}'`,
      "echo $1 >> calls",
      first,
      "mkdir -p node_modules/one",
      "echo {} > node_modules/one/package.json",
      `echo '${installed}' > node_modules/.package-lock.json`,
    ];
    writeFileSync(at("npm"), lines.join("\n"), { mode: 0o755 });
  }

  function startInstallation() {
    const module = pathToFileURL(at("scripts", "set-up.mjs"));
    const program = `import { installPackages } from "${module}"; await installPackages();`;
    // The test folder comes first on PATH, so the shell finds the script written here before the
    // real npm.
    const installation = spawn(process.execPath, ["--input-type=module", "-e", program], {
      env: { PATH: `${folder}:${process.env.PATH}` },
      stdio: ["ignore", "pipe", "inherit"],
    });
    return { end: once(installation, "exit"), installation, output: text(installation.stdout) };
  }

  const install = () => startInstallation().end;

  // Four runs make three calls. The first finds no mark and runs "ci"; the second finds all in
  // order; the third finds a mark from another Node version and runs "install --no-save", of which
  // only the first word is noted; the fourth misses a package and runs "ci" again.
  test("are installed anew, brought up to date, or left alone", async () => {
    await install();
    await install();
    const mark = at("node_modules", ".installed-lock");
    writeFileSync(mark, readFileSync(mark, "utf8").replace(process.version, "v18.20.4"));
    await install();
    rmSync(at("node_modules", "one"), { recursive: true });
    await install();
    expect(readCalls()).toBe("ci\ninstall\nci\n");
  });

  test("are installed once by two starts", async () => {
    // npm hangs until "go" exists, so the first installation can't be over before the second start
    // meets its lock.
    writeNpm("until [ -e go ]; do sleep 0.1; done");
    const starts = [startInstallation(), startInstallation()];
    // Each start prints one line, either that it installs or that it waits. Once both have, they
    // surely overlap.
    const waiting = starts.map(({ installation }) => once(installation.stdout, "data"));
    await Promise.all(waiting);
    writeFileSync(at("go"), "");
    const outputs = await Promise.all(starts.map(({ output }) => output));
    // Either start may win the lock, hence the sorting.
    expect(outputs.sort()).toEqual([
      "Installing packages (once)...\n",
      "Waiting for another installation in this folder...\n",
    ]);
    expect(readCalls()).toBe("ci\n");
  });

  test.each(["SIGINT", "SIGKILL"] as const)(
    "are installed after a start that %s ended",
    async (signal) => {
      writeNpm("sleep 1000");
      const { end, installation } = startInstallation();
      // Reading throws until npm has noted its call, so this waits until npm is really at work.
      await vi.waitFor(readCalls);
      installation.kill(signal);
      await end;
      writeNpm("");
      // npm holds the lock as well, so this gets through only when the sleeping npm has ended
      // along with its start.
      await install();
      expect(readCalls()).toBe("ci\nci\n");
    },
  );
});
