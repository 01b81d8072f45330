import { ShellChannel } from "../protocol/bridge-messages.ts";
import { ipcRenderer } from "./ipc-renderer.ts";

let isWanted = false;
let lock: WakeLockSentinel | null = null;

/** The browser drops the lock whenever the page is hidden. */
async function followWish(): Promise<void> {
  if (isWanted && document.visibilityState === "visible") {
    lock = await navigator.wakeLock.request("screen");
  }
  if (!isWanted) await lock?.release();
}

ipcRenderer.on(ShellChannel.keepDisplayAwake, (_event, isOn: boolean) => {
  isWanted = isOn;
  void followWish();
});
document.addEventListener("visibilitychange", followWish);
