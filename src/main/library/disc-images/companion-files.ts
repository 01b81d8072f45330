import path from "node:path";
import { readTextFile } from "../file-content.ts";
import {
  isDiscDescriptorFilePath,
  parseDescriptorReferencePaths,
} from "./descriptor-references.ts";

export interface DiscCompanionFileReference {
  /** Where the file belongs, seen from the folder of the top-level descriptor. */
  relativePath: string;
  sourceFilePath: string;
}

/** The files that a descriptor on disk needs; a playlist brings those of its discs along. */
export async function collectDiscCompanionFileReferences(
  descriptorFilePath: string,
  ownerDestinationDirectoryPath = ".",
): Promise<DiscCompanionFileReference[]> {
  const references = await collectReferences(
    descriptorFilePath,
    ownerDestinationDirectoryPath,
    new Set(),
  );
  return [
    ...new Map(references.map((reference) => [reference.sourceFilePath, reference])).values(),
  ];
}

async function collectReferences(
  descriptorFilePath: string,
  ownerDirectoryPath: string,
  visitedFilePaths: Set<string>,
): Promise<DiscCompanionFileReference[]> {
  const filePath = path.resolve(descriptorFilePath);
  if (!isDiscDescriptorFilePath(filePath) || visitedFilePaths.has(filePath)) return [];
  visitedFilePaths.add(filePath);

  const text = (await readTextFile(filePath)) ?? "";
  const own = parseDescriptorReferencePaths(filePath, text).flatMap(
    (written) => resolveReference(filePath, ownerDirectoryPath, written) ?? [],
  );
  const nested: DiscCompanionFileReference[] = [];
  for (const reference of own) {
    const directoryPath = path.dirname(reference.relativePath);
    nested.push(
      ...(await collectReferences(reference.sourceFilePath, directoryPath, visitedFilePaths)),
    );
  }
  return [...own, ...nested];
}

function resolveReference(
  descriptorFilePath: string,
  ownerDirectoryPath: string,
  written: string,
): DiscCompanionFileReference | undefined {
  const reference = written.trim();
  if (reference === "") return undefined;
  const relativePath = path.isAbsolute(reference)
    ? path.basename(reference)
    : path.join(ownerDirectoryPath, reference);
  const leavesTheFolder =
    path.isAbsolute(relativePath) || relativePath.split(/[/\\]+/).includes("..");
  if (leavesTheFolder || relativePath === "" || relativePath === ".") return undefined;
  return {
    relativePath,
    sourceFilePath: path.resolve(path.dirname(descriptorFilePath), reference),
  };
}
