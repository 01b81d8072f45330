/*
 * Tries the bridge between back end and page in a real window: calls, events, ports, file paths
 * and the loss of the back end. The tests share one window and the handlers registered before the
 * first test, so their order counts, and the one that destroys the web contents must stay last.
 * Many begin something in the page without awaiting it, act in the back end, and only then await
 * the page's result.
 */
import { once } from "node:events";
import { beforeAll, expect, test } from "vitest";
import { type BrowserWindow, ipcMain, MessageChannelMain } from "./index.ts";
import { inPage, useTestWindows } from "./testing/test-window.ts";

const windows = useTestWindows();
let window: BrowserWindow;

beforeAll(async () => {
  ipcMain.handle("reverse", (_event, ...args) => args.reverse());
  ipcMain.handle("measure", (_event, bytes: Uint8Array) => bytes.length);
  // Its promise never settles, so a call stays open until the last test takes the back end away.
  ipcMain.handle("never answer", () => new Promise(() => {}));
  ipcMain.handle("fail", () => {
    throw new TypeError("No such game");
  });
  // The handler itself succeeds; it is the reply that can't be encoded.
  ipcMain.handle("give a function", () => () => {});
  ipcMain.handle("who asks?", ({ sender, senderFrame }) => [sender.id, senderFrame?.url]);
  window = await windows.open();
});

test("the page has the bridge, and nothing else of the shell", async () => {
  expect(
    await inPage(window, "[typeof ipcRenderer, typeof process, typeof chromiumShell]"),
  ).toEqual(["object", "undefined", "undefined"]);
});

test("a handler gets what the page sent, and the page what it gives back", async () => {
  // The arguments come back in reverse, so the page finds the date first and the record last. A
  // record sent as JSON would have lost its undefined property, and "note" in record would be
  // false.
  const answer = inPage(
    window,
    `ipcRenderer.invoke("reverse", { note: undefined }, new Uint8Array([7, 8]), new Date(5))
      .then(([date, bytes, record]) => [date.getTime(), bytes[1], "note" in record])`,
  );
  expect(await answer).toEqual([5, 8, true]);
});

test("a message may be as large as a game on a disc", async () => {
  // This is above the 100 MiB (104,857,600 bytes) that the ws library takes by default, so it
  // fails if the server's limit comes back.
  const size = 150_000_000;
  const answer = inPage(window, `ipcRenderer.invoke("measure", new Uint8Array(${size}))`);
  expect(await answer).toBe(size);
});

test("a handler learns who asks", async () => {
  // The handler sees the address of the file, not the one at which the page is served.
  expect(await inPage(window, `ipcRenderer.invoke("who asks?")`)).toEqual([
    window.webContents.id,
    expect.stringMatching(/^file:.*\/index\.html$/),
  ]);
});

// The three calls fail at different points: in the handler, for want of one, and when its answer
// is encoded. The page bridge catches them all in one place, hence the common beginning, followed
// by the error's own name and text.
test.each([
  ["fail", "Error invoking remote method 'fail': TypeError: No such game"],
  ["nobody", "Error invoking remote method 'nobody': Error: No handler registered for 'nobody'"],
  [
    "give a function",
    "Error invoking remote method 'give a function': Error: An object could not be cloned.",
  ],
])("%s fails in the page with its reason", async (channel, message) => {
  expect(await inPage(window, `failureOf(() => ipcRenderer.invoke("${channel}"))`)).toBe(message);
});

test("what can't be cloned isn't sent", async () => {
  // The message lacks the beginning "Error invoking remote method", which shows that the page
  // refused the call itself before anything was sent. In the other direction the sender gets the
  // error at once, too.
  const failure = await inPage(window, "failureOf(() => ipcRenderer.invoke('reverse', () => 1))");
  expect(failure).toBe("An object could not be cloned.");
  expect(() => window.webContents.send("news", () => 1)).toThrow("could not be cloned");
});

test("a channel takes one handler", () => {
  // The name is taken since beforeAll, and the refused attempt leaves the first handler in place.
  expect(() => ipcMain.handle("fail", () => {})).toThrow("second handler");
});

test("events reach the page's listeners in order, with or without payload", async () => {
  const news = inPage(
    window,
    `nextMessage("news").then(async (first) => [first.args, (await nextMessage("news")).args])`,
  );
  // This round trip gives the page time to run the script before it, so that its listener is there
  // when the events go out. The other evaluations of "0" serve the same end.
  await inPage(window, "0");
  window.webContents.send("news");
  window.webContents.send("news", { score: 3 });
  expect(await news).toEqual([[], [{ score: 3 }]]);
});

/**
 * Gives the page one end of a new channel and returns the other, already started. The page answers
 * each message with its length and the sum of its first and last byte.
 */
async function openPort() {
  const { port1, port2 } = new MessageChannelMain();
  const arrival = inPage(
    window,
    `nextMessage("port").then(({ event }) => {
      globalThis.port = event.ports[0];
      port.onmessage = ({ data }) => port.postMessage({ bytes: data.length, sum: data[0] + data.at(-1) });
    })`,
  );
  await inPage(window, "0");
  window.webContents.postMessage("port", null, [port2]);
  // The page hasn't connected its end yet, so these 1,228,800 bytes wait in port2 until its socket
  // is there. With every byte 3, the page's sum is 3 + 3 = 6.
  port1.postMessage(new Uint8Array(640 * 480 * 4).fill(3));
  port1.start();
  await arrival;
  return port1;
}

test("a port carries bytes to the page and answers back", async () => {
  const port = await openPort();
  const [message] = await once(port, "message");
  expect(message.data).toEqual({ bytes: 640 * 480 * 4, sum: 6 });
});

test("each end of a port sees the other close", async () => {
  const closedByPage = await openPort();
  // Listens before the page closes its end, since an event that comes earlier would be missed and
  // the test would hang.
  const closed = once(closedByPage, "close");
  await inPage(window, "port.close()");
  await closed;

  const closedByBackEnd = await openPort();
  const seenByPage = inPage(window, "nextEvent(port, 'close').then(() => true)");
  await inPage(window, "0");
  closedByBackEnd.close();
  expect(await seenByPage).toBe(true);
});

test("the page gets a port's last messages before it sees it close", async () => {
  const port = await openPort();
  // The large message from openPort may still reach the new onmessage, so only the last five
  // entries are compared.
  const seen = inPage(
    window,
    `new Promise((resolve) => {
      const seen = [];
      port.onmessage = ({ data }) => seen.push(data);
      port.addEventListener("close", () => resolve(seen.slice(-5)));
    })`,
  );
  await inPage(window, "0");
  for (let count = 1; count <= 5; count++) port.postMessage(count);
  port.close();
  expect(await seen).toEqual([1, 2, 3, 4, 5]);
});

test("a reload closes the page's ports, also one that was only offered", async () => {
  const port = await openPort();
  const closed = once(port, "close");
  const loaded = once(window.webContents, "did-finish-load");
  // This port is offered just as the page reloads and may never be taken. Its other end must hear
  // of the close all the same, or whoever holds it would wait for ever.
  const offered = new MessageChannelMain();
  const withdrawn = once(offered.port1, "close");
  await inPage(window, "location.reload()");
  window.webContents.postMessage("port", null, [offered.port2]);
  await Promise.all([closed, withdrawn, loaded]);
  // The new load has connected its own bridge, and the handlers are still registered.
  expect(await inPage(window, `ipcRenderer.invoke("reverse", 1, 2)`)).toEqual([2, 1]);
});

/** The browser puts the files there as its own dialog does. */
async function pickFiles(...files: string[]): Promise<void> {
  const session = await (await window.webContents.page).session;
  // The evaluation gives back a handle to the input element, not a copy, and the next command
  // names the element by that handle.
  const { result } = await session.send("Runtime.evaluate", {
    expression: "document.querySelector('input')",
  });
  await session.send("DOM.setFileInputFiles", { files, objectId: result.objectId });
}

async function dropFiles(...files: string[]): Promise<void> {
  const session = await (await window.webContents.page).session;
  const drag = { x: 200, y: 200, data: { files, items: [], dragOperationsMask: 1 } };
  // The browser drops only what has entered and been dragged over the page first, so the order of
  // the three matters.
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await session.send("Input.dispatchDragEvent", { type, ...drag });
  }
}

test.each([
  ["picked", "change", "event.target.files", pickFiles],
  ["dropped", "drop", "event.dataTransfer.files", dropFiles],
])(
  "the paths of %s files are known when the page hears of them",
  async (_how, type, files, give) => {
    // The comma makes the promise the value of the whole script. Without preventDefault on
    // dragover the page would refuse the drag, and no drop event would come.
    const paths = inPage(
      window,
      `(addEventListener("dragover", (event) => event.preventDefault()),
      new Promise((resolve) => addEventListener("${type}", (event) => {
        resolve([...${files}].map((file) => webUtils.getPathForFile(file)));
      }, { once: true })))`,
    );
    await inPage(window, "0");
    // One is a file and the other a folder, as both can be picked or dropped.
    await give(import.meta.filename, import.meta.dirname);
    expect(await paths).toEqual([import.meta.filename, import.meta.dirname]);
  },
);

test("without the back end nothing in the page waits for ever", async () => {
  // This call is under way when the back end goes, the one further down begins afterwards. Both
  // must fail with the same reason instead of staying open.
  const asked = inPage(window, "failureOf(() => ipcRenderer.invoke('never answer'))");
  await inPage(window, "0");
  window.webContents.destroy();
  expect(await asked).toBe("The back end is gone.");
  expect(await inPage(window, "failureOf(() => ipcRenderer.invoke('reverse'))")).toBe(
    "The back end is gone.",
  );
  // A file made by a script has no path on the disk, and there is no back end left to ask for one;
  // the paste must still reach its listeners. The block keeps its constants out of the page's
  // global scope, and its last expression is what the evaluation gives back.
  const path = inPage(
    window,
    `{
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File(["GB"], "game.gb"));
      const pasted = nextEvent(document, "paste").then(() => "'" + webUtils.getPathForFile(clipboardData.files[0]) + "'");
      document.body.dispatchEvent(new ClipboardEvent("paste", { bubbles: true, clipboardData }));
      pasted;
    }`,
  );
  expect(await path).toBe("''");
});
