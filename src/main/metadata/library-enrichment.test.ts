/*
 * Checks that a refresh of the whole library is refused when either of two settings is off, and
 * that nothing has reached the queue by then.
 */
import { defaultDesktopAppSettingsSnapshot as defaults } from "@retrovane/shared/settings";
import { expect, it, vi } from "vitest";
import { DesktopLibraryEnrichmentService } from "./library-enrichment.ts";

type Dependencies = ConstructorParameters<typeof DesktopLibraryEnrichmentService>;

it.each([
  { services: { ...defaults.services, metadataEnabled: false } },
  { library: { ...defaults.library, autoFetchMetadata: false } },
])("starts no refresh that would look nothing up: %j", async (changes) => {
  const enqueueSnapshotCandidates = vi.fn();
  // The library is an empty object, so reading its snapshot before the settings are checked would
  // fail with another error than the expected one.
  const [library, queue, client, appSettings] = [
    {},
    { enqueueSnapshotCandidates },
    {},
    { getSettings: async () => ({ ...defaults, ...changes }) },
  ] as unknown as Dependencies;
  const enrichment = new DesktopLibraryEnrichmentService(library, queue, client, appSettings);
  await expect(enrichment.refreshMissingLibraryGameMetadata()).rejects.toThrow(
    "Metadata lookups are disabled in Settings.",
  );
  expect(enqueueSnapshotCandidates).not.toHaveBeenCalled();
});
