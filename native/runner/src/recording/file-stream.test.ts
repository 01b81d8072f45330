/*
 * Checks the file stream against a disk that takes less than it is given, by handing it a real
 * file whose `write` is replaced.
 */
import { open, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { expect, it, vi } from "vitest";
import { createFileStream } from "./file-stream.ts";

vi.mock("node:fs/promises", { spy: true });

it("goes on after a write that was cut short, and fails when the disk is full", async () => {
  const filePath = path.join(tmpdir(), `retrovane-file-stream-${process.pid}`);
  const file = await open(filePath, "w");
  const write = file.write.bind(file);
  // Takes three bytes a call, so "abcdef" needs one write at 0 and one at 3, while "ghi" at 6
  // fails at once.
  const writeThreeBytes = async (data: Uint8Array, from: number, _length: number, at: number) => {
    if (at >= 6) throw new Error("no space left on device");
    return write(data, from, 3, at);
  };
  vi.spyOn(file, "write").mockImplementation(writeThreeBytes as never);
  // The stream opens its file by itself, so the next `open` has to give the one with the replaced
  // `write`.
  vi.mocked(open).mockResolvedValueOnce(file);

  const writer = createFileStream(filePath).getWriter();
  const put = (text: string, position: number) =>
    writer.write({ data: Buffer.from(text), position, type: "write" });
  await put("abcdef", 0);
  expect(await readFile(filePath, "utf8")).toBe("abcdef");
  await expect(put("ghi", 6)).rejects.toThrow("no space left");
  await rm(filePath);
});
