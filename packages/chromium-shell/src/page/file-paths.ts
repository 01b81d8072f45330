import type { WebUtils } from "electron";
import { ShellChannel } from "../protocol/bridge-messages.ts";
import { ipcRenderer } from "./ipc-renderer.ts";

const paths = new WeakMap<File, string>();

export const webUtils: WebUtils = {
  getPathForFile: (file) => paths.get(file) ?? "",
};

/**
 * The browser tells paths only to the shell, and only later. So an event that brings files is held
 * back before the page sees it, and comes again once their paths are known.
 */
for (const type of ["drop", "paste", "input", "change"]) {
  addEventListener(type, holdUntilPathsAreKnown, { capture: true });
}

function holdUntilPathsAreKnown(event: Event): void {
  const files = filesOf(event);
  if (files.every((file) => paths.has(file))) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  const { target } = event;
  const repeatedEvent = repeatEvent(event, files);
  void findPaths(files).then(() => target?.dispatchEvent(repeatedEvent));
}

function filesOf(event: Event): File[] {
  if (event instanceof DragEvent) return [...(event.dataTransfer?.files ?? [])];
  if (event instanceof ClipboardEvent) return [...(event.clipboardData?.files ?? [])];
  return event.target instanceof HTMLInputElement ? [...(event.target.files ?? [])] : [];
}

/** What an event carries can be read only while it is being dispatched, so the copy has its own. */
function repeatEvent(event: Event, files: File[]): Event {
  const { type, bubbles, cancelable, composed } = event;
  const common = { bubbles, cancelable, composed };
  if (event instanceof ClipboardEvent) {
    return new ClipboardEvent(type, { ...common, clipboardData: carry(files) });
  }
  if (event instanceof DragEvent) {
    const { clientX, clientY, screenX, screenY, altKey, ctrlKey, metaKey, shiftKey } = event;
    const pointer = { clientX, clientY, screenX, screenY, altKey, ctrlKey, metaKey, shiftKey };
    return new DragEvent(type, { ...common, ...pointer, dataTransfer: carry(files) });
  }
  return new Event(type, common);
}

function carry(files: File[]): DataTransfer {
  const transfer = new DataTransfer();
  for (const file of files) transfer.items.add(file);
  return transfer;
}

async function findPaths(files: File[]): Promise<void> {
  const found = await askForPaths(files).catch((error) => {
    console.warn("The paths of the files are not known.", error);
    return [];
  });
  files.forEach((file, index) => {
    paths.set(file, found[index] ?? "");
  });
}

/** The shell takes the files themselves from where they are laid for it. */
async function askForPaths(files: File[]): Promise<string[]> {
  const key = Symbol.for(crypto.randomUUID());
  const held = globalThis as unknown as Record<symbol, File[]>;
  held[key] = files;
  try {
    return await ipcRenderer.invoke(ShellChannel.findFilePaths, key.description);
  } finally {
    delete held[key];
  }
}
