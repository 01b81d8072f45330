/*
 * Offers Electron's file and message dialogs by way of programs of the operating system. Each call
 * first looks for an answer prepared for tests, and shows a dialog only without one. File dialogs
 * turn Electron's options into one request that the platform's chooser understands, while message
 * boxes turn the label that comes back into the number of its button. Cancelling is no error: it
 * arrives as an empty answer.
 */
import path from "node:path";
import type { MessageBoxOptions, OpenDialogOptions, SaveDialogOptions } from "electron";
import { getPath } from "../app-paths.ts";
import type { BrowserWindow } from "../browser-window.ts";
import type { FileChooser, FileRequest } from "./file-request.ts";
import { chooseOnLinux } from "./linux.ts";
import { chooseOnMac } from "./macos.ts";
import { takePreparedAnswer } from "./prepared-answers.ts";
import { ask } from "./question.ts";
import { chooseOnWindows } from "./windows.ts";

/**
 * A platform that isn't listed gets the Linux chooser.
 */
const choosers: Partial<Record<NodeJS.Platform, FileChooser>> = {
  darwin: chooseOnMac,
  win32: chooseOnWindows,
};

/** The window may be left out, as in Electron. */
type Arguments<Options> = [options: Options] | [window: BrowserWindow, options: Options];

export const dialog = {
  async showOpenDialog(...args: Arguments<OpenDialogOptions>) {
    const options = optionsOf(args);
    const properties = options.properties ?? ["openFile"];
    const filePaths = await choosePaths(options, {
      kind: properties.includes("openDirectory") ? "folder" : "open",
      allowsSeveral: properties.includes("multiSelections"),
    });
    return { canceled: filePaths.length === 0, filePaths };
  },

  async showSaveDialog(...args: Arguments<SaveDialogOptions>) {
    const [filePath = ""] = await choosePaths(optionsOf(args), {
      kind: "save",
      allowsSeveral: false,
    });
    return { canceled: filePath === "", filePath };
  },

  async showMessageBox(...args: Arguments<MessageBoxOptions>) {
    const { title = "", message, detail = "", buttons = ["OK"], cancelId = 0 } = optionsOf(args);
    const [answer = ""] = takePreparedAnswer() ?? [await ask({ title, message, detail, buttons })];
    // Buttons are told apart by label alone, so of two equal labels the first one's number is
    // given. A closed question gives "", which normally matches none and so leads to cancelId.
    const pressed = buttons.indexOf(answer);
    return { checkboxChecked: false, response: pressed < 0 ? cancelId : pressed };
  },
};

function optionsOf<Options>(args: Arguments<Options>): Options {
  // The number of arguments decides, not their values, so an undefined window before the options
  // does no harm.
  return args.length === 2 ? args[1] : args[0];
}

async function choosePaths(
  { title = "", defaultPath = "", filters = [] }: OpenDialogOptions | SaveDialogOptions,
  choice: Pick<FileRequest, "kind" | "allowsSeveral">,
): Promise<string[]> {
  const prepared = takePreparedAnswer();
  if (prepared) return prepared;
  // A relative path starts from the documents folder, an absolute one replaces it, and an empty
  // one gives the folder itself.
  const startPath = path.resolve(getPath("documents"), defaultPath);
  // Only when saving is the last part a file name: "/videos/clip.mp4" opens "/videos" and proposes
  // "clip.mp4". Otherwise the whole path is the folder to start in.
  const start =
    choice.kind === "save"
      ? { folder: path.dirname(startPath), proposedName: path.basename(startPath) }
      : { folder: startPath, proposedName: "" };
  const choose = choosers[process.platform] ?? chooseOnLinux;
  return choose({ ...choice, ...start, title, filters });
}
