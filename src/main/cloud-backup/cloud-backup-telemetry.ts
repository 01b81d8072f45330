/*
 * Runs a cloud backup operation, records its outcome and duration as an event, and hands the
 * result or the error on unchanged.
 */
import type { DesktopTelemetryService } from "../telemetry/telemetry-service.ts";

export type CloudBackupOperation =
  "snapshot" | "connect" | "disconnect" | "delete" | "preview_download" | "export_upload";

/** Counts how often the cloud fails, and how long it takes. */
export async function withCloudBackupTelemetry<Result>(
  telemetry: Pick<DesktopTelemetryService, "recordEvent">,
  {
    operation,
    providerId,
    run,
  }: { operation: CloudBackupOperation; providerId: string; run: () => Promise<Result> },
): Promise<Result> {
  // This clock is monotonic, so a change of the system time doesn't distort the duration.
  const startedAt = performance.now();
  const record = (outcome: object) => {
    const durationMs = Math.round(performance.now() - startedAt);
    telemetry.recordEvent("cloud_backup_operation", {
      durationMs,
      operation,
      providerId,
      ...outcome,
    });
  };
  try {
    const result = await run();
    record({ status: "succeeded" });
    return result;
  } catch (error) {
    // Anything can be thrown: a plain string is recorded with the class "string" and itself as the
    // message.
    record({
      errorClass: error instanceof Error ? error.name : typeof error,
      errorMessage: error instanceof Error ? error.message : String(error),
      status: "failed",
    });
    throw error;
  }
}
