import { mkdir, rm } from "node:fs/promises";
import path from "node:path";
import { renamePatiently } from "../held-files.ts";
import { createTemporaryPath } from "../temporary-names.ts";

/** Lets `write` fill a temporary file, which takes the destination's place when it says true. */
export async function replaceWhenComplete(
  destinationFilePath: string,
  write: (temporaryFilePath: string) => Promise<boolean>,
): Promise<boolean> {
  await mkdir(path.dirname(destinationFilePath), { recursive: true });
  const temporaryFilePath = createTemporaryPath(destinationFilePath);
  try {
    const isComplete = await write(temporaryFilePath);
    if (isComplete) await renamePatiently(temporaryFilePath, destinationFilePath);
    return isComplete;
  } finally {
    await rm(temporaryFilePath, { force: true });
  }
}
