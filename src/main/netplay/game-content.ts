import { stat } from "node:fs/promises";
import { toDiskPath } from "@retrovane/node-kit/disk-names";
import { explainMissingFile } from "@retrovane/node-kit/explain-missing-file";
import { describeMissingGame, type LibraryGame } from "@retrovane/shared/library";
import { listCompanionFilePaths } from "../library/disc-images/disc-image.ts";
import { selectGameContent } from "../library/managed/game-content.ts";
import type { DesktopNetplayFileHasher } from "./file-hasher.ts";

export interface NetplayGameContent {
  /** What is played, in the order in which a disc's sheet names it. */
  filePaths: string[];
  sizeBytes: number;
}

/** The files by which players tell that they have the same game; sheets differ from one to the next. */
export async function findGameContent({
  id,
  source,
  title,
}: Pick<LibraryGame, "id" | "source" | "title">): Promise<NetplayGameContent> {
  if (source.kind !== "file") throw new Error("Netplay requires a managed local ROM file.");
  const filePaths = [source.filePath, ...(await listCompanionFilePaths(source.filePath))];
  const content = selectGameContent(filePaths.map((relativePath) => ({ relativePath })));
  const played = content.map(({ relativePath }) => relativePath);
  const files = await Promise.all(played.map((filePath) => stat(toDiskPath(filePath)))).catch(
    explainMissingFile(describeMissingGame(id, title)),
  );
  return { filePaths: played, sizeBytes: files.reduce((sum, { size }) => sum + size, 0) };
}

/** Of a single file its own digest. */
export async function hashGameContent(
  { filePaths }: NetplayGameContent,
  hasher: DesktopNetplayFileHasher,
): Promise<string> {
  const digests = await Promise.all(filePaths.map((filePath) => hasher.hashFile(filePath)));
  const [first = ""] = digests;
  return digests.length === 1 ? first : hasher.hashUtf8(digests.join("\n"));
}
