/*
 * Works out, from the requirements and the stored records, what the page shows for each console.
 * It reads no files and changes nothing: whether a copy is missing must already be in the record's
 * validation status. Status and message are both derived from the same active record, so they
 * can't speak of different files.
 */
import type {
  BiosRequirementSnapshot,
  BiosRequirementStatus,
  DesktopBiosManagerSnapshot,
  DesktopBiosRequirement,
  ManagedBiosFileRecord,
} from "@retrovane/shared/bios";
import { selectActiveDesktopBiosRecord, sortNewestFirst } from "./active-record.ts";

export function buildDesktopBiosSnapshot(
  requirements: readonly DesktopBiosRequirement[],
  records: readonly ManagedBiosFileRecord[],
  activeRecordIdByRequirementId: Readonly<Record<string, string>>,
): DesktopBiosManagerSnapshot {
  const systems = requirements.map((requirement): BiosRequirementSnapshot => {
    const { id } = requirement;
    const own = sortNewestFirst(records.filter(({ requirementId }) => requirementId === id));
    // The saved choice may be undefined or name a record that is gone; the shared selection deals
    // with that, and the launch check calls the same function.
    const activeRecord = selectActiveDesktopBiosRecord(own, activeRecordIdByRequirementId[id]);
    return {
      activeRecord,
      records: own,
      requirement,
      status: resolveStatus(requirement, activeRecord),
      statusMessage: resolveStatusMessage(requirement, activeRecord),
    };
  });
  return { systems };
}

function resolveStatus(
  { required }: DesktopBiosRequirement,
  activeRecord: ManagedBiosFileRecord | null,
): BiosRequirementStatus {
  if (!activeRecord) return required ? "missing" : "optional";
  const { validationStatus } = activeRecord;
  // Both "known" and "plausible" count as ready. A warning stays visible here, though the launch
  // check still accepts such a file.
  return validationStatus === "invalid" || validationStatus === "warning"
    ? validationStatus
    : "ready";
}

function resolveStatusMessage(
  { platformName, required }: DesktopBiosRequirement,
  activeRecord: ManagedBiosFileRecord | null,
): string {
  if (activeRecord) {
    const { knownLabel, validationMessage } = activeRecord;
    // An empty message counts as none, which is why this uses || and not ??.
    return validationMessage || knownLabel || `${platformName} BIOS is ready.`;
  }
  return required
    ? `${platformName} needs a user-provided BIOS before games can launch.`
    : `${platformName} BIOS is optional for the current core.`;
}
