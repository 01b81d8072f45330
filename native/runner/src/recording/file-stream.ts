import { type FileHandle, open } from "node:fs/promises";
import type { StreamTargetChunk } from "mediabunny";

/** Unlike the library's own, takes no write for whole that a full disk cut short. */
export function createFileStream(filePath: string): WritableStream<StreamTargetChunk> {
  let file: FileHandle;
  return new WritableStream({
    start: async () => {
      file = await open(filePath, "w");
    },
    write: async ({ data, position }) => {
      try {
        for (let written = 0; written < data.length; ) {
          const rest = data.subarray(written);
          written += (await file.write(rest, 0, rest.length, position + written)).bytesWritten;
        }
      } catch (error) {
        await file.close();
        throw error;
      }
    },
    close: () => file.close(),
  });
}
