import type { Readable } from "node:stream";

/** Lines end at "\n", "\r\n" or "\r" only: a game's title may hold other separators. */
export function readLines(stream: Readable, onLine: (line: string) => void): void {
  let line = "";
  stream.setEncoding("utf8").on("data", (text: string) => {
    const [rest = "", ...nextLines] = text.split(/\r\n|\r|\n/);
    line += rest;
    for (const nextLine of nextLines) {
      onLine(line);
      line = nextLine;
    }
  });
}
