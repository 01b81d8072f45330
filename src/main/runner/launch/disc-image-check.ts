import { access } from "node:fs/promises";
import path from "node:path";
import { longestLaunchFailure } from "@retrovane/shared/emulation";
import type { RomSourceDescriptor } from "@retrovane/shared/library";
import { isDiscDescriptorFilePath } from "../../library/disc-images/descriptor-references.ts";
import { collectDiscCompanionFileReferences } from "../../library/disc-images/disc-image.ts";

const mostNamesShown = 4;

/** Throws when a file that the disc image is made of is missing. */
export async function validateDiscImageCompanionsForLaunch(
  source: RomSourceDescriptor,
): Promise<void> {
  if (source.kind !== "file" || !isDiscDescriptorFilePath(source.filePath)) return;
  const references = await collectDiscCompanionFileReferences(source.filePath);
  const isMissing = await Promise.all(
    references.map(({ sourceFilePath, state }) =>
      access(sourceFilePath).then(
        // The emulator looks only where the sheet says.
        () => state === "moved",
        () => true,
      ),
    ),
  );
  const missingNames = references
    .filter((_reference, index) => isMissing[index])
    .map(({ sourceFilePath }) => path.basename(sourceFilePath));
  if (missingNames.length === 0) return;
  throw new Error(describeMissing(missingNames));
}

/** As many names as there is room for; of a single one that is too long, its beginning. */
function describeMissing(missingNames: readonly string[]): string {
  const files = missingNames.length > 1 ? "files" : "file";
  const describe = (names: readonly string[]) => {
    const more = missingNames.length > names.length ? ", ..." : "";
    return `Disc image is incomplete. Reimport this game so Retrovane can restore the missing disc ${files}: ${names.join(", ")}${more}`;
  };
  for (let count = mostNamesShown; count > 0; count--) {
    const message = describe(missingNames.slice(0, count));
    if (message.length <= longestLaunchFailure) return message;
  }
  const [name = ""] = missingNames;
  const excess = describe([`${name}...`]).length - longestLaunchFailure;
  return describe([`${name.slice(0, -excess)}...`]);
}
