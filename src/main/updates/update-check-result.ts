/*
 * Describes the shape an update answer must have and tests a value against it. The small schemas
 * build up to one for the whole answer, so a single wrong member deep inside, such as one
 * artifact's arch, refuses all of it.
 */
import { type DesktopUpdateCheckResult, desktopReleaseChannels } from "@retrovane/shared/account";
import * as v from "valibot";

/**
 * Null is accepted, but the member must be there: leaving it out refuses the answer.
 */
const textOrNull = v.nullable(v.string());
const numberOrNull = v.nullable(v.number());
const releaseChannel = v.picklist(desktopReleaseChannels);

const updateAlert = v.looseObject({
  dismissible: v.boolean(),
  message: v.string(),
  primaryActionLabel: v.string(),
  remindAfterSeconds: numberOrNull,
  secondaryActionLabel: textOrNull,
  severity: v.picklist(["optional", "recommended", "required", "critical"]),
  title: v.string(),
  updateId: v.string(),
});

/**
 * Texts are checked for their kind alone, so whoever uses an address or a hash has to cope with
 * one that doesn't parse.
 */
const updateArtifact = v.looseObject({
  arch: v.picklist(["x64", "arm64"]),
  downloadUrl: v.string(),
  fileName: v.string(),
  kind: v.string(),
  platform: v.picklist(["linux", "macos", "windows"]),
  sha256: v.string(),
  sizeBytes: v.number(),
});

const updateRelease = v.looseObject({
  artifacts: v.array(updateArtifact),
  notesMarkdown: textOrNull,
  releaseChannel,
  releaseNotesUrl: textOrNull,
  releasedAt: v.string(),
  summary: v.string(),
  version: v.string(),
});

/**
 * Loose objects let unknown members pass, so the service can add some without breaking this check.
 * Members aren't compared with each other: updateAvailable may be true while release is null.
 */
const updateCheckResult = v.looseObject({
  alert: v.nullable(updateAlert),
  checkedAt: v.string(),
  policy: v.looseObject({
    latestVersion: v.string(),
    minimumSupportedVersion: textOrNull,
    nextCheckAfterSeconds: v.number(),
    releaseChannel,
  }),
  release: v.nullable(updateRelease),
  status: v.picklist(["current", "optional", "recommended", "required", "blocked"]),
  updateAvailable: v.boolean(),
});

export function isDesktopUpdateCheckResult(value: unknown): value is DesktopUpdateCheckResult {
  // Tests without copying or changing, so the caller goes on with the very value it passed in.
  return v.is(updateCheckResult, value);
}
