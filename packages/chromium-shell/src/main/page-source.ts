/*
 * Answers the page's HTTP requests, either out of a folder or from another server, behind one
 * interface. A folder source turns the request's path into a file name and leaves the response to
 * sendFile. The relay streams the other server's answer through. A file that can't be read still
 * ends as a 404, while a relay that gets no connection rejects and leaves the response to its
 * caller.
 */
import { readFile } from "node:fs/promises";
import http, { type IncomingMessage, type ServerResponse } from "node:http";
import path from "node:path";
import { pipeline } from "node:stream/promises";
import { pathToFileURL } from "node:url";
import { pageOrigin } from "../protocol/addresses.ts";

/** Where the page's files come from. The page itself always sees the same origin. */
export interface PageSource {
  /** Stands in place of the page's origin in the addresses that the back end sees. */
  readonly base: string;
  answer(request: IncomingMessage, response: ServerResponse): Promise<void>;
}

const contentTypes: Record<string, string> = {
  ".avif": "image/avif",
  ".css": "text/css; charset=utf-8",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".jpg": "image/jpeg",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json",
  ".mp3": "audio/mpeg",
  ".ogg": "audio/ogg",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
  ".wav": "audio/wav",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
};

export class PageFolder implements PageSource {
  readonly base: string;
  readonly #folder: string;

  constructor(folder: string) {
    this.#folder = folder;
    this.base = pathToFileURL(folder).href;
  }

  async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname } = new URL(request.url ?? "", pageOrigin);
    // Decoding has to come first, so that encoded dots and slashes are folded too:
    // "/..%2F..%2Fa.js" becomes "/a.js", since a path that starts with a slash can't climb above
    // its root. A malformed escape throws, and answer rejects.
    const relativePath = path.normalize(decodeURIComponent(pathname));
    await sendFile(path.join(this.#folder, relativePath), response);
  }
}

export async function sendFile(file: string, response: ServerResponse): Promise<void> {
  // Whatever stops the read, a folder in place of a file included, gives null. An empty file is
  // still a buffer, so it is answered with 200 and length 0.
  const content = await readFile(file).catch(() => null);
  if (!content) {
    response.writeHead(404).end();
    return;
  }
  response.writeHead(200, {
    "content-length": content.length,
    "content-type": contentTypes[path.extname(file).toLowerCase()] ?? "application/octet-stream",
  });
  response.end(content);
}

/** Passes requests on to another server of this machine: that of a page under development. */
export class PageRelay implements PageSource {
  readonly base: string;

  constructor(origin: string) {
    this.base = origin;
  }

  answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = new URL(request.url ?? "", this.base);
    // The page's own host is replaced by that of the server which is asked.
    const headers = { ...request.headers, host: address.host };
    return new Promise((resolve, reject) => {
      http
        .get(address, { headers }, (answer) => {
          response.writeHead(answer.statusCode ?? 502, answer.headers);
          // Settles only once the whole body has gone through, and rejects if either side breaks
          // off.
          pipeline(answer, response).then(resolve, reject);
        })
        .on("error", reject);
    });
  }
}
