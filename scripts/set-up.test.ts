import { spawnSync } from "node:child_process";
import { cpSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { pathToFileURL } from "node:url";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { expect, test } from "vitest";

const source = path.join(import.meta.dirname, "set-up.mjs");

function run(module: string, call: string, searchPath = process.env.PATH) {
  const program = `import { ${call.split("(")[0]} } from "${pathToFileURL(module)}"; ${call}`;
  return spawnSync(process.execPath, ["--input-type=module", "-e", program], {
    encoding: "utf8",
    env: { PATH: searchPath },
  });
}

test.each([
  ["18.20.4", 1],
  ["20.18.3", 1],
  ["20.19.0", 0],
  ["21.7.3", 1],
  ["22.11.0", 1],
  ["22.12.0", 0],
  ["24.0.0", 0],
])("under Node %s a start ends with %i", (version, exitCode) => {
  const { status, stderr } = run(source, `requireNodeVersion("${version}")`);
  expect(status).toBe(exitCode);
  expect(stderr).toContain(exitCode ? "Needs Node 20.19, or 22.12 or newer." : "");
});

test.runIf(process.platform === "linux")(
  "packages are installed anew, brought up to date, or left alone",
  async () => {
    const folder = await createTestFolder();
    const at = (...names: string[]) => path.join(folder, ...names);
    for (const name of ["scripts", "node_modules"]) mkdirSync(at(name));
    cpSync(source, at("scripts", "set-up.mjs"));
    writeFileSync(at("package-lock.json"), "{}");
    writeFileSync(at("npm"), `#!/bin/sh\necho $1 >> '${at("calls")}'\n`, { mode: 0o755 });
    const mark = at("node_modules", ".installed-lock");
    const install = () => run(at("scripts", "set-up.mjs"), "installPackages()", `${folder}:/bin`);
    install();
    install();
    writeFileSync(mark, readFileSync(mark, "utf8").replace(process.version, "v18.20.4"));
    install();
    expect(readFileSync(at("calls"), "utf8")).toBe("ci\ninstall\n");
  },
);
