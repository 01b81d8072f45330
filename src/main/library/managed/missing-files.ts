/*
 * Compares a game's files with a library copy of the same content and lists what must be added to
 * the copy. Content is matched by hash, so a file keeps the name that the copy gave it. The names
 * that differ go into a map, from which the sheet's references are rewritten to fit the copy. Only
 * a rewritten sheet is staged here; the other files are listed where they lie now.
 */
import { readFile } from "node:fs/promises";
import path from "node:path";
import { toDiskPath } from "@retrovane/node-kit/disk-names";
import {
  isDiscDescriptorFilePath,
  parseDescriptorReferencePaths,
  renameDescriptorReferences,
} from "../disc-images/descriptor-references.ts";
import { findManagedFile } from "../find-file.ts";
import { selectGameContent } from "./game-content.ts";
import type { ManagedGame } from "./managed-game.ts";
import type { GameFile, IdentifiedFile, StagingFolder } from "./staging-folder.ts";

const isSheet = (file: { relativePath: string }) => isDiscDescriptorFilePath(file.relativePath);

/**
 * What a copy lacks of a game with the same content. The copy's names stay, since emulators name
 * saves by them.
 */
export async function listMissingFiles(
  copy: ManagedGame,
  files: readonly IdentifiedFile[],
  sourceChangedMs: number,
  staging: StagingFolder,
): Promise<GameFile[]> {
  const missing: GameFile[] = [];
  const newPaths = new Map<string, string>();
  for (const file of selectGameContent(files)) {
    // The copy may hold equal content more than once, so a whole file is preferred to a damaged
    // one. A damaged match still gives its name, and the new file takes its place under it.
    const equal = copy.content.filter(({ hash }) => hash === file.hash);
    const kept = equal.find(({ isWhole }) => isWhole) ?? equal[0];
    const relativePath = kept?.relativePath ?? file.relativePath;
    if (!kept?.isWhole) missing.push({ ...file, relativePath });
    if (relativePath !== file.relativePath) newPaths.set(file.relativePath, relativePath);
  }
  const sheets = files.filter(isSheet);
  const [sheet] = sheets;
  const ownSheet = copy.files.find((file) => isSheet(file) && file.isWhole);
  if (!sheet || (sheets.length > 1 && ownSheet && copy.isWhole)) return missing;
  // The names in several sheets aren't worth changing: the game gets all its files anew.
  if (sheets.length > 1) return newPaths.size > 0 ? [...files] : withoutKept(files, copy);

  const extension = path.extname(sheet.relativePath);
  if (ownSheet && path.extname(ownSheet.relativePath) !== extension) return missing;
  const [main] = copy.content;
  const { dir, name } = path.parse(main?.relativePath ?? sheet.relativePath);
  // Say the source has "Game.cue" with "Game.bin", and the copy holds the same track as "Old.bin".
  // The new sheet is then named "Old.cue" and refers to "Old.bin".
  const relativePath =
    ownSheet?.relativePath ??
    (newPaths.size > 0 ? path.join(dir, name + extension) : sheet.relativePath);
  const text = await readSheetFor(relativePath, sheet, newPaths);
  if (ownSheet) {
    const keptMs = findManagedFile(ownSheet.filePath)?.mtimeMs ?? 0;
    const keptText = await readFile(ownSheet.filePath, "utf8");
    // A sheet that was changed in the library after the source stays as it is.
    if (sourceChangedMs < keptMs || trimLines(keptText) === trimLines(text)) return missing;
  }
  // The sheet goes first, as the main file that StagingFolder.moveTo puts in place last.
  return [await staging.writeIn(relativePath, text), ...missing];
}

function withoutKept(files: readonly IdentifiedFile[], { files: kept }: ManagedGame): GameFile[] {
  // Damaged files don't count as kept, so they are supplied again.
  const keptPaths = new Set(kept.filter((file) => file.isWhole).map((file) => file.relativePath));
  return files.filter((file) => !keptPaths.has(file.relativePath));
}

/** The sheet's text with the names under which the copy has its files. */
async function readSheetFor(
  relativePath: string,
  sheet: IdentifiedFile,
  newPaths: ReadonlyMap<string, string>,
): Promise<string> {
  const text = await readFile(toDiskPath(sheet.filePath), "utf8");
  const newNames = new Map<string, string>();
  for (const name of parseDescriptorReferencePaths(sheet.relativePath, text)) {
    // References are relative to the sheet's folder, while the map's keys are relative to the
    // game's.
    const newPath = newPaths.get(path.join(path.dirname(sheet.relativePath), name.trim()));
    if (!newPath) continue;
    const newName = path.relative(path.dirname(relativePath), newPath);
    newNames.set(name, newName.replaceAll(path.sep, "/"));
  }
  return newNames.size > 0 ? renameDescriptorReferences(sheet.relativePath, text, newNames) : text;
}

function trimLines(text: string): string {
  // Line ends, indentation and blank lines make no difference: "a\r\n  b" equals "a\nb".
  return text.replace(/\s*\n\s*/g, "\n").trim();
}
