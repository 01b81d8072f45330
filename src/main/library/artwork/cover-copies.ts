import { readFile } from "node:fs/promises";
import { writeFileAtomically } from "@retrovane/node-kit/atomic-file";
import { findFile } from "../find-file.ts";

/** Making them takes threads that files are read and written with, too. */
const madeAtOnce = 2;

/**
 * Gives the path of a cover's small copy, which is made when it is first asked for: drawing hundreds
 * of large pictures as small cards makes scrolling stutter. What can't be made small is shown whole.
 */
export async function findCoverCopy(coverPath: string, width: number): Promise<string> {
  // Begins like the cover, and so goes with it when the game is deleted.
  const copyPath = `${coverPath}.${width}.webp`;
  if (await findFile(copyPath)) return copyPath;
  try {
    await takeTurn(() => makeCopy(coverPath, copyPath, width));
    return copyPath;
  } catch {
    return coverPath;
  }
}

async function makeCopy(coverPath: string, copyPath: string, width: number): Promise<void> {
  const cover = await readFile(coverPath);
  const { default: sharp } = await import("sharp"); // large, and seldom needed
  const copy = sharp(cover).autoOrient().resize({ width, withoutEnlargement: true });
  await writeFileAtomically(copyPath, await copy.webp().toBuffer(), { backup: false });
}

let turnsTaken = 0;
const waiting: (() => void)[] = [];

/** The newest first: whoever scrolls on no longer needs the others. */
async function takeTurn(work: () => Promise<void>): Promise<void> {
  if (turnsTaken < madeAtOnce) turnsTaken += 1;
  else await new Promise<void>((resolve) => waiting.push(resolve));
  try {
    await work();
  } finally {
    const next = waiting.pop();
    if (next) next();
    else turnsTaken -= 1;
  }
}
