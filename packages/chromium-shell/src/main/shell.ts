/*
 * Hands addresses and files to the system's own opener, and shows files in its file manager. Both
 * ways of opening go through open, which boils the outcome down to a boolean; one caller turns a
 * failure into an error, the other into a message.
 */
import { spawn } from "node:child_process";
import path from "node:path";
import { pathToFileURL } from "node:url";
import type { Shell } from "electron";
import { runProgram } from "./run-program.ts";

export const shell: Pick<Shell, "openExternal" | "openPath" | "showItemInFolder"> = {
  async openExternal(url) {
    // An address that can't be parsed throws here, before a program is started.
    if (!(await open(new URL(url).href))) throw new Error(`Nothing opens ${url}`);
  },
  async openPath(file) {
    return (await open(path.resolve(file))) ? "" : `Nothing opens ${file}`;
  },
  showItemInFolder(file) {
    void reveal(path.resolve(file));
  },
};

/** Some systems' openers turn into the program that they open, and run as long as it does. */
const openerPatienceMs = 2_000;

function open(target: string): Promise<boolean> {
  const openers: Partial<Record<NodeJS.Platform, string[]>> = {
    darwin: ["open"],
    win32: ["rundll32", "url.dll,FileProtocolHandler"],
  };
  const [program = "", ...args] = openers[process.platform] ?? ["xdg-open"];
  return new Promise((resolve) => {
    // Detached, without pipes and unreferenced, the opener can outlive the application and doesn't
    // keep it running.
    const opener = spawn(program, [...args, target], { detached: true, stdio: "ignore" });
    opener.once("error", () => resolve(false));
    opener.once("exit", (exitCode) => resolve(exitCode === 0));
    opener.unref();
    // The first outcome counts. An opener still running after two seconds is taken as a success,
    // even if it later exits with 4.
    setTimeout(() => resolve(true), openerPatienceMs).unref();
  });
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
      // Without a file manager that answers, or without dbus-send itself (exit code null), the
      // folder is opened instead.
      if (exitCode !== 0) await open(path.dirname(file));
    }
  }
}

function createFileManagerCall(file: string): string[] {
  // Also gives the object path, with slashes for dots: "/org/freedesktop/FileManager1".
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
