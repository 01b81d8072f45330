import { spawnSync } from "node:child_process";
import { cpSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";

/**
 * Checks the back end against the part of Electron's interface that the Chromium shell offers. The
 * compiler always prefers Electron's own types for its name, so a copy asks for the part by another.
 */
const root = path.dirname(import.meta.dirname);
const copy = path.join(root, "node_modules", ".cache", "shell-part");
const part = path.join(root, "packages", "chromium-shell", "src", "main", "electron-part.ts");

rmSync(copy, { force: true, recursive: true });
mkdirSync(copy, { recursive: true });
cpSync(path.join(root, "src", "main"), path.join(copy, "src", "main"), {
  filter: (file) => !/\.test\.ts$|[\\/]testing$/.test(file),
  recursive: true,
});
for (const file of readdirSync(copy, { encoding: "utf8", recursive: true })) {
  if (!file.endsWith(".ts")) continue;
  const filePath = path.join(copy, file);
  const code = readFileSync(filePath, "utf8");
  writeFileSync(filePath, code.replace('from "electron"', 'from "electron-part"'));
}
writeFileSync(
  path.join(copy, "tsconfig.json"),
  JSON.stringify({
    compilerOptions: { paths: { "electron-part": [part] }, types: ["node"] },
    extends: path.join(root, "tsconfig.base.json"),
    include: ["src/main/**/*.ts"],
  }),
);
const { status } = spawnSync("npx", ["tsc", "-p", copy], {
  cwd: root,
  shell: process.platform === "win32",
  stdio: "inherit",
});
process.exit(status ?? 1);
