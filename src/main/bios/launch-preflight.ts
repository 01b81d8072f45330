/*
 * Makes sure before a game starts that the core finds the chosen BIOS file, or stops the launch if
 * a required one is lacking. The requirements that fit the platform and core are looked up, the
 * active record of each is taken from the library, and its copy is placed in the system folder.
 * Files of earlier choices are cleared away first, so that the core doesn't pick up one of them. A
 * file that is already in place is recognised by size and checksum and not copied again.
 */
import { copyFile, readdir, rm, stat } from "node:fs/promises";
import path from "node:path";
import { replaceFileAtomically } from "@retrovane/node-kit/atomic-file";
import type { DesktopBiosRequirement, ManagedBiosFileRecord } from "@retrovane/shared/bios";
import type { BiosLaunchPreflight } from "../runner/launch/launch-game.ts";
import { selectActiveDesktopBiosRecord } from "./active-record.ts";
import type { DesktopBiosLibraryRepository } from "./bios-library.ts";
import { hasAcceptedBiosExtension } from "./file-validation.ts";
import { hashDesktopBiosFile } from "./hash-file.ts";

export class DesktopBiosLaunchPreflightError extends Error {
  override readonly name = "DesktopBiosLaunchPreflightError";
  readonly requirementId: string;

  constructor({ id, platformName }: DesktopBiosRequirement) {
    // The page finds "Settings > BIOS" in the text and offers to open it.
    super(
      `${platformName} needs a BIOS before games can launch. Open Settings > BIOS to import one.`,
    );
    this.requirementId = id;
  }
}

/** Puts the chosen BIOS file where the core looks for it. */
export class DesktopBiosLaunchPreflightService implements BiosLaunchPreflight {
  constructor(
    private readonly requirements: readonly DesktopBiosRequirement[],
    private readonly library: DesktopBiosLibraryRepository,
  ) {}

  /**
   * An arrow function in a field, so it keeps its service even when it is passed on by itself.
   */
  prepareBiosForLaunch: BiosLaunchPreflight["prepareBiosForLaunch"] = async ({
    coreId,
    platformId,
    systemDirectoryPath,
  }) => {
    // A requirement with null as its core holds for the platform whatever core is used.
    const requirements = this.requirements.filter(
      (requirement) =>
        requirement.platformId === platformId &&
        (requirement.coreId === null || requirement.coreId === coreId),
    );
    // Most of the work is skipped for a console without requirements: the library isn't read at
    // all.
    if (requirements.length === 0) return;
    const records = await this.library.listRecords();
    const activeRecordIds = await this.library.getActiveRecordIdByRequirementId();
    await Promise.all(
      requirements.map(async (requirement) => {
        const own = records.filter(({ requirementId }) => requirementId === requirement.id);
        const active = selectActiveDesktopBiosRecord(own, activeRecordIds[requirement.id]);
        // A copy missing from the disk also counts as invalid here, as listRecords marks it so. A
        // file with a warning is still placed. An optional requirement without a usable file is
        // passed over in silence.
        if (active && active.validationStatus !== "invalid") {
          await placeBiosFile(requirement, active, own, systemDirectoryPath);
        } else if (requirement.required) {
          throw new DesktopBiosLaunchPreflightError(requirement);
        }
      }),
    );
  };
}

async function placeBiosFile(
  requirement: DesktopBiosRequirement,
  active: ManagedBiosFileRecord,
  records: readonly ManagedBiosFileRecord[],
  systemDirectoryPath: string,
): Promise<void> {
  // Without a folder of its own, the requirement uses the system folder itself.
  const folder = path.join(systemDirectoryPath, requirement.targetSystemDirectory ?? "");
  const targetName = resolveTargetSystemFileName(requirement, active);
  // Includes the active record's own name, so the comparison with targetName below is what keeps
  // the wanted file from being deleted.
  const otherNames = records.map((record) => resolveTargetSystemFileName(requirement, record));
  // In the shared system folder only names from this requirement's records go: when the choice
  // moves from sega_101.bin to mpr-17933.bin, the first is deleted and other.bin stays. In a
  // folder of its own, any other file with an accepted extension goes too.
  await removeStaleFiles(
    folder,
    (name) =>
      name !== targetName &&
      (otherNames.includes(name) ||
        // A folder of its own holds nothing else.
        (Boolean(requirement.targetSystemDirectory) &&
          hasAcceptedBiosExtension(requirement, name))),
  );
  const targetPath = path.join(folder, targetName);
  if (await holdsFile(targetPath, active)) return;
  // The copy is written under a temporary name first, so a copy that breaks off doesn't leave half
  // a BIOS under the real name.
  await replaceFileAtomically(targetPath, (temporaryPath) =>
    copyFile(active.storagePath, temporaryPath),
  );
}

function resolveTargetSystemFileName(
  { targetSystemFileName, targetSystemFileNameByRegion = {} }: DesktopBiosRequirement,
  { fileName, region }: ManagedBiosFileRecord,
): string {
  // The region is text from a record, so hasOwn keeps a word such as "constructor" from finding an
  // inherited member. A name for the region comes first, then the fixed name, then the file's own.
  const byRegion =
    region !== null && Object.hasOwn(targetSystemFileNameByRegion, region)
      ? targetSystemFileNameByRegion[region]
      : undefined;
  return byRegion ?? targetSystemFileName ?? fileName;
}

async function removeStaleFiles(folder: string, isStale: (name: string) => boolean): Promise<void> {
  // A folder that doesn't exist yet, or can't be read, counts as empty.
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const stale = entries.filter((entry) => entry.isFile() && isStale(entry.name));
  await Promise.all(
    stale.map(({ name }) => rm(path.join(folder, name), { force: true }).catch(() => {})),
  );
}

async function holdsFile(
  filePath: string,
  { sha256, sizeBytes }: ManagedBiosFileRecord,
): Promise<boolean> {
  try {
    // The size is compared first because it is cheap; the whole file is hashed only when the sizes
    // agree. Any error, such as a missing file, means that it has to be copied.
    return (
      (await stat(filePath)).size === sizeBytes && (await hashDesktopBiosFile(filePath)) === sha256
    );
  } catch {
    return false;
  }
}
