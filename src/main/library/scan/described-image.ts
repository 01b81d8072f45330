import path from "node:path";
import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";
import { createNeighbourTest, findNamedFile } from "../disc-images/disc-image.ts";
import { FolderPlace } from "../disc-images/file-place.ts";
import { readSheet } from "../disc-images/sheet.ts";
import { failWhenIncomplete, refuseStrayFile } from "../managed/incomplete-disc-image.ts";

/**
 * The file that is the game when the user chose a sheet which most emulators don't need. Absent for
 * other files; fails when the image isn't there.
 */
export async function findDescribedImage(sheetPath: string): Promise<string | undefined> {
  const place = new FolderPlace();
  const { name } = path.parse(sheetPath);
  const extension = normalizeFileExtension(sheetPath);
  if (!["ccd", "mds", "toc"].includes(extension)) return undefined;
  const cueSheetPath = await place.find(sheetPath, `${name}.cue`);
  if (cueSheetPath) return cueSheetPath;

  const [imageName = `${name}.mdf`] = (await readSheet(sheetPath, place))?.names ?? [];
  const imagePath = await findNamedFile(sheetPath, imageName, place);
  failWhenIncomplete("Missing referenced file", imagePath ? [] : [imageName]);
  const isNeighbour = await createNeighbourTest(sheetPath);
  if (imagePath && !(await isNeighbour(imagePath))) {
    refuseStrayFile(path.basename(sheetPath), imagePath);
  }
  return imagePath;
}
