import { type BrowserWindow, dialog } from "electron";

const buttons = ["Wait", "Close"];

/** The browser may forget a wish to close that comes as the page begins to hang: so the user is asked. */
export function askWhatHungPageNeeds(window: BrowserWindow): void {
  let hangs = false;
  let isAsked = false;

  window.webContents.on("responsive", () => {
    hangs = false;
  });
  window.webContents.on("unresponsive", async () => {
    hangs = true;
    if (isAsked) return;
    isAsked = true;
    try {
      const { response } = await dialog.showMessageBox({
        type: "question",
        title: "Retrovane Desktop",
        message: "Retrovane Desktop doesn't respond.",
        detail: "You can wait for it, or close it. What your game has saved by itself is kept.",
        buttons,
        cancelId: buttons.indexOf("Wait"),
      });
      if (buttons[response] !== "Close" || window.isDestroyed()) return;
      if (hangs) window.destroy();
      else window.close();
    } catch (error) {
      console.warn("Nobody could be asked about the page that hangs.", error);
    } finally {
      isAsked = false;
    }
  });
}
