import path from "node:path";
import { app, BrowserWindow } from "../index.ts";

/** Says each step of its life. The first attempt to close its window is refused. */
const [, , profileFolder = "", pageFile = ""] = process.argv;
app.setPath("userData", path.resolve(profileFolder));
app.requestSingleInstanceLock();

for (const event of [
  "ready",
  "second-instance",
  "before-quit",
  "window-all-closed",
  "will-quit",
  "quit",
]) {
  app.on(event, () => console.log(event));
}

await app.whenReady();
const window = new BrowserWindow({ show: false });
window.once("close", (event) => event.preventDefault());
for (const event of ["ready-to-show", "close", "closed"]) {
  window.on(event, () => console.log(event));
}
await window.loadFile(pageFile);
console.log("loaded");
