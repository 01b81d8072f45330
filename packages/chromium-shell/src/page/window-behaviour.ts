import { ShellChannel, type WindowChange } from "../protocol/bridge-messages.ts";
import { ipcRenderer } from "./ipc-renderer.ts";

/** With a question before unloading, the shell is asked before the window closes or navigates. */
addEventListener("beforeunload", (event) => event.preventDefault());

function reportWindow(): void {
  const change: WindowChange = {
    hasFocus: document.hasFocus(),
    availableWidth: screen.availWidth,
    availableHeight: screen.availHeight,
  };
  ipcRenderer.send(ShellChannel.windowChanged, change);
}
for (const type of ["focus", "blur", "resize"]) addEventListener(type, reportWindow);
document.addEventListener("visibilitychange", reportWindow);
reportWindow();

ipcRenderer.on(ShellChannel.areYouAlive, () => ipcRenderer.send(ShellChannel.alive));

/** New windows are the back end's to open. */
window.open = (url) => {
  ipcRenderer.send(ShellChannel.openWindow, new URL(url ?? "", document.baseURI).href);
  return null;
};

function openLinkOutside(event: MouseEvent): void {
  const link = event.composedPath().find((element) => element instanceof HTMLAnchorElement);
  if (!link?.href || event.defaultPrevented || event.button === 2) return;
  const wantsWindow =
    event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey || isForeignTarget(link);
  if (!wantsWindow) return;
  event.preventDefault();
  ipcRenderer.send(ShellChannel.openWindow, link.href);
}

function isForeignTarget({ target }: HTMLAnchorElement): boolean {
  return !["", "_self", "_top", "_parent"].includes(target);
}
addEventListener("click", openLinkOutside);
addEventListener("auxclick", openLinkOutside);

/** What a browser's keys and menu do has no place in an application, where games are played. */
addEventListener("contextmenu", (event) => event.preventDefault());
addEventListener("keydown", (event) => {
  if (isBrowserCommand(event)) event.preventDefault();
});

const editingAndWindowKeys = new Set(["a", "c", "v", "x", "y", "z", "w", "+", "-", "=", "0"]);
/** F11 isn't among them: the browser's own key for full screen is the application's, too. */
const browserKeys = new Set(["F1", "F3", "F5", "F6", "F7", "BrowserBack", "BrowserForward"]);

function isBrowserCommand({ key, altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean {
  if (browserKeys.has(key)) return true;
  if (altKey && ["ArrowLeft", "ArrowRight", "Home"].includes(key)) return true;
  const hasCommandKey = ctrlKey || metaKey;
  const opensTaskManager = shiftKey && key === "Escape";
  const clearsStorage = shiftKey && hasCommandKey && key === "Delete";
  if (opensTaskManager || clearsStorage) return true;
  const opensInspector = shiftKey && key.toLowerCase() === "i";
  return (
    hasCommandKey &&
    key.length === 1 &&
    !editingAndWindowKeys.has(key.toLowerCase()) &&
    !opensInspector
  );
}
