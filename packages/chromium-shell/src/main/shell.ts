import path from "node:path";
import { pathToFileURL } from "node:url";
import type { Shell } from "electron";
import { runProgram } from "./run-program.ts";

export const shell: Pick<Shell, "openExternal" | "openPath" | "showItemInFolder"> = {
  async openExternal(url) {
    if (!(await open(new URL(url).href))) throw new Error(`Nothing opens ${url}`);
  },
  async openPath(file) {
    return (await open(path.resolve(file))) ? "" : `Nothing opens ${file}`;
  },
  showItemInFolder(file) {
    void reveal(path.resolve(file));
  },
};

async function open(target: string): Promise<boolean> {
  const openers: Partial<Record<NodeJS.Platform, string[]>> = {
    darwin: ["open"],
    win32: ["rundll32", "url.dll,FileProtocolHandler"],
  };
  const { exitCode } = await runProgram([...(openers[process.platform] ?? ["xdg-open"]), target]);
  return exitCode === 0;
}

async function reveal(file: string): Promise<void> {
  switch (process.platform) {
    case "darwin":
      await runProgram(["open", "-R", file]);
      break;
    case "win32":
      await runProgram(["explorer", `/select,${file}`]);
      break;
    default: {
      const { exitCode } = await runProgram(createFileManagerCall(file));
      if (exitCode !== 0) await open(path.dirname(file));
    }
  }
}

function createFileManagerCall(file: string): string[] {
  const service = "org.freedesktop.FileManager1";
  // A comma would part the list.
  const address = pathToFileURL(file).href.replaceAll(",", "%2C");
  return [
    "dbus-send",
    "--session",
    "--print-reply",
    `--dest=${service}`,
    `/${service.replaceAll(".", "/")}`,
    `${service}.ShowItems`,
    `array:string:${address}`,
    "string:",
  ];
}
