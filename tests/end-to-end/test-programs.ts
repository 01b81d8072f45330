import { mkdir, writeFile } from "node:fs/promises";
import path from "node:path";

/** A keyring in a file, which answers only once somebody has opened it with its password. */
const secretTool = `#!/bin/sh
cd "$(dirname "$0")"
while [ ! -f opened ]; do sleep 0.1; done
case $1 in
  search) [ -f secret ] && echo "secret = $(cat secret)"; exit 0 ;;
  lookup) cat secret ;;
  store) cat > secret ;;
esac`;

/** A browser in which the user allows everything. */
const browser = `#!${process.execPath}
fetch(process.argv[2]).then(({ status }) => process.exit(status === 200 ? 0 : 1));`;

/** Programs of the system for one test. Gives the environment in which they are found. */
export async function writeTestPrograms(folder: string): Promise<{ PATH: string }> {
  const programs = { "secret-tool": secretTool, "xdg-open": browser };
  await mkdir(folder, { recursive: true });
  for (const [name, program] of Object.entries(programs)) {
    await writeFile(path.join(folder, name), program, { mode: 0o755 });
  }
  return { PATH: `${folder}:${process.env.PATH}` };
}

export function openKeyring(folder: string): Promise<void> {
  return writeFile(path.join(folder, "opened"), "");
}
