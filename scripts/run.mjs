import { installPackages, runScript } from "./set-up.mjs";

const [name, ...args] = process.argv.slice(2);
installPackages();
runScript(name, args);
