/*
 * Loads images, sound and fetched data in a real page through a scheme whose handler runs in the
 * main process. One handler and one window serve all the tests. The handler notes the range of
 * each sound request, and the seek test reads the latest note to see where the browser went on.
 */
import { beforeAll, expect, test } from "vitest";
import { type BrowserWindow, protocol } from "./index.ts";
import { inPage, useTestWindows } from "./testing/test-window.ts";

const windows = useTestWindows();
let window: BrowserWindow;

const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"><rect width="40" height="30"/></svg>`;
/**
 * 200 seconds make 38,400,044 bytes, of which 44 are the header.
 */
const sound = createSilence(200);
const soundRanges: string[] = [];

beforeAll(async () => {
  const privileges = { secure: true, standard: true, supportFetchAPI: true, stream: true };
  protocol.registerSchemesAsPrivileged([{ scheme: "retrovane-clip", privileges }]);
  protocol.handle("retrovane-clip", (request) => {
    const { host, pathname } = new URL(request.url);
    if (host !== "managed") return new Response(null, { status: 404 });
    if (pathname.endsWith(".wav")) return answerSound(request.headers.get("range"));
    if (pathname.endsWith(".svg")) {
      return new Response(picture, { headers: { "content-type": "image/svg+xml" } });
    }
    // Any other path makes the handler fail rather than answer, which the last test relies on.
    throw new Error("No such file");
  });
  // The window opens after the scheme is registered, because its session reads the list of schemes
  // while opening to decide which requests to intercept.
  window = await windows.open();
});

function answerSound(range: string | null): Response {
  // Only an open-ended range is read: "bytes=100-" starts at 100. Without a range the sound starts
  // at 0 and the status is 200.
  const start = Number(/^bytes=(\d+)-$/.exec(range ?? "")?.[1] ?? 0);
  soundRanges.push(range ?? "");
  return new Response(new Uint8Array(sound.subarray(start)), {
    status: range ? 206 : 200,
    headers: {
      "accept-ranges": "bytes",
      "content-length": String(sound.length - start),
      "content-range": `bytes ${start}-${sound.length - 1}/${sound.length}`,
      "content-type": "audio/wav",
    },
  });
}

/** A WAV file, long enough that the browser doesn't fetch it whole before it is asked to seek. */
function createSilence(seconds: number): Buffer {
  // 48,000 samples a second, each of two channels with two bytes: 192,000 bytes.
  const bytesPerSecond = 48_000 * 4;
  const header = Buffer.alloc(44);
  header.write("RIFF");
  // This size leaves out the first eight bytes of the file, so the 44-byte header adds 36.
  header.writeUInt32LE(36 + seconds * bytesPerSecond, 4);
  header.write("WAVEfmt ", 8);
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20);
  header.writeUInt16LE(2, 22);
  header.writeUInt32LE(48_000, 24);
  header.writeUInt32LE(bytesPerSecond, 28);
  header.writeUInt16LE(4, 32);
  header.writeUInt16LE(16, 34);
  header.write("data", 36);
  header.writeUInt32LE(seconds * bytesPerSecond, 40);
  // Zeros are silence in 16-bit samples.
  return Buffer.concat([header, Buffer.alloc(seconds * bytesPerSecond)]);
}

test("an image loads", async () => {
  const width = inPage(
    window,
    `(async () => {
      const image = new Image();
      image.src = "retrovane-clip://managed/a%20b/cover.svg?v=5";
      await image.decode();
      return image.width;
    })()`,
  );
  // The width comes from the SVG. The handler looks at the path alone, so neither the escaped
  // space nor the query keeps ".svg" from matching.
  expect(await width).toBe(40);
});

// With src first, a load can begin before crossorigin is there. An image loaded without it taints
// the canvas, and getImageData then throws, so both orders have to end in a readable image.
test.each(["src first", "crossorigin first"])(
  "a cross-origin image can be read: %s",
  async (order) => {
    const pixels = inPage(
      window,
      `(async () => {
      const image = document.createElement("img");
      const attributes = [["src", "retrovane-clip://managed/cover.svg"], ["crossorigin", "anonymous"]];
      if (${order === "crossorigin first"}) attributes.reverse();
      for (const [name, value] of attributes) image.setAttribute(name, value);
      await image.decode();
      const context = document.createElement("canvas").getContext("2d");
      context.drawImage(image, 0, 0);
      return [...context.getImageData(1, 1, 1, 1).data];
    })()`,
    );
    // Opaque black, the fill of an SVG rectangle that names none.
    expect(await pixels).toEqual([0, 0, 0, 255]);
  },
);

test("media seek by byte range", async () => {
  const position = inPage(
    window,
    `(async () => {
      const audio = new Audio();
      audio.src = "retrovane-clip://managed/game/clip.wav";
      await nextEvent(audio, "loadedmetadata");
      audio.currentTime = 180;
      await nextEvent(audio, "seeked");
      return [audio.duration, audio.currentTime];
    })()`,
  );
  expect(await position).toEqual([200, 180]);
  // Cuts "bytes=" and the closing dash away, leaving the start. Second 180 lies about 34.5 million
  // bytes in, well past the middle, so a browser that read on from the beginning would fail here.
  expect(Number(soundRanges.at(-1)?.slice("bytes=".length, -1))).toBeGreaterThan(sound.length / 2);
});

test("fetch gets status, headers and bytes", async () => {
  const answer = inPage(
    window,
    `fetch("retrovane-clip://managed/clip.wav", { headers: { range: "bytes=${sound.length - 3}-" } })
      .then(async (response) => [
        response.status, response.headers.get("content-type"), (await response.blob()).size,
      ])`,
  );
  // The range starts three bytes before the end, so three bytes come back.
  expect(await answer).toEqual([206, "audio/wav", 3]);
  // Fetch also takes a Request object, here without a range, so the whole sound is answered with
  // 200.
  const asRequest = 'fetch(new Request("retrovane-clip://managed/clip.wav")).then((r) => r.status)';
  expect(await inPage(window, asRequest)).toBe(200);
});

test("a foreign host is a 404, and a handler that fails a failed load", async () => {
  expect(await inPage(window, `fetch("retrovane-clip://other/a.svg").then((r) => r.status)`)).toBe(
    404,
  );
  const failure = await inPage(window, `failureOf(() => fetch("retrovane-clip://managed/none"))`);
  // The page learns only that the load failed; the handler's message doesn't reach it.
  expect(failure).toBe("Failed to fetch");
});
