/*
 * Describes an update check from request to result. The request tells which updates the user has
 * dismissed or last seen; the result has a policy in every case, but its alert and release may be
 * null.
 */
import { isMemberOf } from "../is-member-of.ts";

export interface DesktopUpdateCheckRequest {
  dismissedUpdateIds: string[];
  lastSeenUpdateId: string | null;
}

/**
 * The type and the membership check below both come from this list. Without `as const` the type
 * would widen to string.
 */
export const desktopReleaseChannels = ["dev", "beta", "stable"] as const;
export type DesktopReleaseChannel = (typeof desktopReleaseChannels)[number];
export const isDesktopReleaseChannel = isMemberOf(desktopReleaseChannels);

export interface UpdatePolicy {
  latestVersion: string;
  minimumSupportedVersion: string | null;
  nextCheckAfterSeconds: number;
  releaseChannel: DesktopReleaseChannel;
}

/** What the user is told about an update. */
export interface UpdateAlert {
  dismissible: boolean;
  message: string;
  primaryActionLabel: string;
  remindAfterSeconds: number | null;
  secondaryActionLabel: string | null;
  severity: "optional" | "recommended" | "required" | "critical";
  title: string;
  updateId: string;
}

export interface UpdateArtifact {
  arch: "x64" | "arm64";
  downloadUrl: string;
  fileName: string;
  kind: string;
  platform: "linux" | "macos" | "windows";
  sha256: string;
  sizeBytes: number;
}

export interface UpdateRelease {
  artifacts: UpdateArtifact[];
  notesMarkdown: string | null;
  releaseChannel: DesktopReleaseChannel;
  releaseNotesUrl: string | null;
  releasedAt: string;
  summary: string;
  version: string;
}

export interface DesktopUpdateCheckResult {
  alert: UpdateAlert | null;
  checkedAt: string;
  policy: UpdatePolicy;
  release: UpdateRelease | null;
  /**
   * Not the same set as an alert's severities: "blocked" exists only here, "critical" only there.
   */
  status: "current" | "optional" | "recommended" | "required" | "blocked";
  updateAvailable: boolean;
}
