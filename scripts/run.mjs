/*
 * Readies this folder, then runs the named script with its arguments.
 */
import { installPackages, requireNodeVersion, runScript } from "./set-up.mjs";

const [name, ...args] = process.argv.slice(2);
requireNodeVersion();
await installPackages();
runScript(name, args);
