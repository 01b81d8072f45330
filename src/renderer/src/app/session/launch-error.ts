/*
 * Turns a launch failure into the sentence shown to the user, by matching the failure's text. The
 * patterns rely on wording produced elsewhere, such as the errors that EmulatorSession throws for
 * a missing game or system, so both must change together.
 */
import { longestLaunchFailure } from "@retrovane/shared/emulation";
import type { PlatformDescriptor } from "@retrovane/shared/platform";
import { describeFailure } from "../../plain-failures.ts";

const macPlayStation2UnavailableMessage =
  "PlayStation 2 support is not installed in this Mac build.";
/**
 * Captures what stands between the slash and the colon: "Core binary not found for cores/ps2:"
 * gives "ps2".
 */
const coreBinaryMissingPattern = /\bCore binary not found for [^/\s]+\/([^:\s]+):/;
const unavailableSystemPattern =
  /^This system is not available in the current desktop build:\s*([\w-]+)/i;

/** What a failed launch tells the user. */
export function createLaunchErrorMessage(
  error: unknown,
  platforms: readonly PlatformDescriptor[],
  runtimePlatform: string,
): string {
  const message = describeFailure(error);
  const missingPlatformId = coreBinaryMissingPattern.exec(message)?.[1];
  const unavailableSystemId = unavailableSystemPattern.exec(message)?.[1];
  // Has to come before the general answers: a missing core would otherwise get the generic
  // sentence below.
  if (runtimePlatform === "darwin" && [missingPlatformId, unavailableSystemId].includes("ps2")) {
    return macPlayStation2UnavailableMessage;
  }
  if (missingPlatformId) {
    const platform = platforms.find(({ id }) => id === missingPlatformId);
    return `${platform?.displayName ?? "This system"} support is not installed in this build.`;
  }
  if (message.startsWith("Library game not found:")) {
    return "That game is no longer in your library.";
  }
  // Text up to the limit reaches the user unchanged.
  return message.length > longestLaunchFailure
    ? "Game could not be launched. Please try again."
    : message;
}

export function isBiosLaunchErrorMessage(message: string): boolean {
  return message.includes("Settings > BIOS");
}
