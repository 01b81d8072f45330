import path from "node:path";
import { defaultPlatformDescriptors, type PlatformId } from "@retrovane/shared/platform";

// What a copy alone can't tell lies beside it: its console as the name of an empty file, and what it
// was called as the text of another one.
const systemPrefix = ".console-";
export const fileNameNote = ".file-name";

export function createSystemNoteName(systemId: PlatformId): string {
  return `${systemPrefix}${systemId}`;
}

export function findKeptSystemId(filePaths: readonly string[]): PlatformId | undefined {
  const notePath = filePaths.find((filePath) => path.basename(filePath).startsWith(systemPrefix));
  const systemId = notePath && path.basename(notePath).slice(systemPrefix.length);
  return defaultPlatformDescriptors.find(({ id }) => id === systemId)?.id;
}

export function isGameNote(filePath: string): boolean {
  const name = path.basename(filePath);
  return name === fileNameNote || name.startsWith(systemPrefix);
}
