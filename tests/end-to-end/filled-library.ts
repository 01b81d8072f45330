/*
 * Prepares a profile with a large library, without importing games one by one through the page.
 * The application runs once to create the profile and to draw the sample covers, and a separate
 * process then fills the library from them. The caller owns the returned folder and has to remove
 * it.
 */
import { once } from "node:events";
import { mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { sampleGames } from "../../src/renderer/gallery/samples/games.ts";
import { createProfileRoot, RunningApplication, removeFolder } from "../application.ts";
import { forkLibraryProcess } from "../library-process/fork-library.ts";

/** Gives the root of a profile whose library holds so many games, with covers. */
export async function createFilledProfile(gameCount: number): Promise<string> {
  const profileRoot = await createProfileRoot();
  const coverFolder = await mkdtemp(path.join(tmpdir(), "retrovane-covers-"));
  const application = await RunningApplication.start({ profileRoot });
  // Needs the page, so it comes before the stop. The library is filled after it, when the
  // application no longer uses the folder.
  await drawCovers(application, coverFolder);
  await application.stop();
  const program = await forkLibraryProcess(
    path.join(import.meta.dirname, "..", "library-process", "fill-library.ts"),
    path.join(application.profileFolder, "user-data"),
    String(gameCount),
    coverFolder,
  );
  const [exitCode] = await once(program, "exit");
  // Comes before the exit code is looked at, so that the covers are removed after a failure as
  // well.
  await removeFolder(coverFolder);
  if (exitCode !== 0) throw new Error("The library couldn't be filled.");
  return profileRoot;
}

async function drawCovers({ page }: RunningApplication, folder: string): Promise<void> {
  for (const { cover, id } of sampleGames) {
    const picture = await page.evaluate(async (address) => {
      const image = new Image(600, 800);
      image.src = address;
      await image.decode();
      const canvas = new OffscreenCanvas(600, 800);
      canvas.getContext("2d")?.drawImage(image, 0, 0, 600, 800);
      const file = await canvas.convertToBlob({ type: "image/webp" });
      // The result travels from the page as JSON, which has no form for bytes, so they become a
      // plain array of numbers.
      return [...new Uint8Array(await file.arrayBuffer())];
    }, cover);
    await writeFile(path.join(folder, `${id}.webp`), Buffer.from(picture));
  }
}
