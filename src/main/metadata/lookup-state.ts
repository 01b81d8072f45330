/*
 * Decides from a lookup's result how long to wait before the game is asked about again, and
 * whether a lookup without metadata deserves another try. Both decisions share one test for
 * permanent failures: authorisation is required, or the HTTP status is on a short list. The time
 * and the previous state come in as arguments and the new state goes out as a value; nothing is
 * stored here.
 */
import {
  type LibraryGameMetadataLookupState,
  type LibraryGameMetadataLookupStateUpdate,
  type MetadataResolutionResult,
  noMatchStatuses,
} from "@retrovane/shared/library";

/** What became of a game's lookup; "cancelled" was never looked up. */
export type LibraryMetadataJobResult = "cancelled" | "completed" | "failed" | "retry";

const minute = 60_000;
const day = 24 * 60 * minute;
const metadataCooldownMs = 7 * day;
const artworkCooldownMs = 2 * day;
const transientFailureCooldownMs = 15 * minute;
const permanentFailureCooldownMs = day;

/**
 * Compared with a lower-cased status, so entries have to be in lower case.
 */
const noArtworkStatuses = ["lookup_matched_no_art", "matched-no-art", "matched_no_art"];
const permanentFailureStatuses = [400, 401, 403, 404, 422];

/** Keeps a game that can't be found from being looked up again at every start. */
export function createDesktopLibraryGameMetadataLookupStateUpdate(
  result: MetadataResolutionResult,
  previous: LibraryGameMetadataLookupState | undefined,
  now: number,
): LibraryGameMetadataLookupStateUpdate {
  const { libraryGameId, metadata } = result;
  const cooldownMs = resolveCooldownMs(result);
  // Nothing is left to wait for, so there is no state and the count of attempts ends too.
  if (cooldownMs === undefined) return { libraryGameId, lookupState: null };
  return {
    libraryGameId,
    lookupState: {
      attemptCount: (previous?.attemptCount ?? 0) + 1,
      lastAttemptedAt: now,
      lastFailureReason: resolveFailureReason(result),
      lastStatus: metadata?.remoteLookupStatus ?? "error",
      nextAttemptAfter: now + cooldownMs,
    },
  };
}

/** Of a lookup that gave nothing to store. */
export function resolveDesktopLibraryMetadataResolutionJobResult(
  result: MetadataResolutionResult,
): LibraryMetadataJobResult {
  if (result.metadata) return "completed";
  // A 404 gives "failed"; a 503, or a failure without a status, gives "retry".
  return isPermanentFailure(result) ? "failed" : "retry";
}

/**
 * The order of the checks decides. The silent host has to come before the lacking cover, or a
 * cover whose server was down for a moment would wait two days instead of 15 minutes.
 */
function resolveCooldownMs(result: MetadataResolutionResult): number | undefined {
  const { metadata, metadataUpdate } = result;
  if (!metadata) {
    return isPermanentFailure(result) ? permanentFailureCooldownMs : transientFailureCooldownMs;
  }
  const status = metadata.remoteLookupStatus?.toLowerCase() ?? "";
  if (noMatchStatuses.includes(status)) return metadataCooldownMs;
  if (isCoverHostSilent(result)) return transientFailureCooldownMs;
  // Compared with null on purpose: without an update the value is undefined, and such a result
  // isn't one that lacks a cover.
  const lacksCover = metadataUpdate?.coverAssetUrl === null;
  return lacksCover || noArtworkStatuses.includes(status) ? artworkCooldownMs : undefined;
}

function resolveFailureReason(result: MetadataResolutionResult): string | null {
  const { metadata, metadataUpdate } = result;
  if (!metadata) {
    const status = readMetadataHttpStatus(result);
    if (status !== undefined) return `metadata lookup failed with HTTP ${status}`;
    return isMetadataAuthRequired(result)
      ? "metadata authentication unavailable"
      : "metadata lookup failed";
  }
  // Also covers a result without an update, such as a game without a match: that is an answer and
  // has no failure reason.
  if (metadataUpdate?.coverAssetUrl !== null) return null;
  return metadata.remoteCoverUrl ? "artwork download failed" : "artwork unavailable";
}

function isPermanentFailure(result: MetadataResolutionResult): boolean {
  const status = readMetadataHttpStatus(result);
  return (
    isMetadataAuthRequired(result) ||
    (status !== undefined && permanentFailureStatuses.includes(status))
  );
}

/** Nobody answered, which says nothing about the cover. */
function isCoverHostSilent({ rawResponse }: MetadataResolutionResult): boolean {
  if (!("desktop" in rawResponse)) return false;
  const { errorMessage, responseStatus } = rawResponse.desktop.artworkImport;
  // A cover refused with 404 has a status and so isn't silence. Where no import was tried, both
  // members are null, which isn't silence either.
  return errorMessage !== null && responseStatus === null;
}

function isMetadataAuthRequired({ rawResponse }: MetadataResolutionResult): boolean {
  return "authRequired" in rawResponse;
}

function readMetadataHttpStatus({ rawResponse }: MetadataResolutionResult): number | undefined {
  return "httpStatus" in rawResponse ? rawResponse.httpStatus : undefined;
}
