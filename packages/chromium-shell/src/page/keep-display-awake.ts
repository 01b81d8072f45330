/*
 * Holds a screen wake lock while the back end wants one, asking for its wish at the start and
 * hearing of changes after that.
 */
import { ShellChannel } from "../protocol/bridge-messages.ts";
import { ipcRenderer } from "./ipc-renderer.ts";

let isWanted = false;
let lock: Promise<WakeLockSentinel | null> | null = null;

function keepDisplayAwake(isOn: boolean): void {
  isWanted = isOn;
  if (isOn) {
    // A request that is pending or granted isn't repeated. A refused one counts as null until the
    // visibility changes or the wish is withdrawn.
    lock ??= navigator.wakeLock.request("screen").catch(() => null);
  } else {
    lock?.then((held) => held?.release());
    lock = null;
  }
}

/** The browser lets go of the display when the window is hidden. */
document.addEventListener("visibilitychange", () => {
  lock = null;
  if (document.visibilityState === "visible") keepDisplayAwake(isWanted);
});

ipcRenderer.on(ShellChannel.keepDisplayAwake, (_event, isOn: boolean) => keepDisplayAwake(isOn));
ipcRenderer.invoke(ShellChannel.keepDisplayAwake).then(keepDisplayAwake);
