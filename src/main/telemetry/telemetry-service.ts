/*
 * Stores events in the queue file and sends them in batches when it can. Each stored event asks
 * for a flush, and calls that come during a flush share it. A flush tries the desktop API first
 * and the metadata service second, then either removes the batch from the queue or starts a wait
 * that grows with each failure. During that wait further flushes send nothing, and a single timer
 * begins the next attempt.
 */
import { randomUUID } from "node:crypto";
import type { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import { sendServiceRequest } from "../backend/service-request.ts";
import { readClientFacts } from "../security/client-facts.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";
import type { DesktopServiceAuthRequestSigner } from "../security/service-auth-signer.ts";
import { sanitizeDesktopTelemetryPayload } from "./telemetry-payload.ts";
import type {
  DesktopTelemetryEventRecord,
  DesktopTelemetryQueueFile,
} from "./telemetry-queue-file.ts";

export type DesktopTelemetryEventName =
  | "app_launch"
  | "cloud_backup_operation"
  | "metadata_fetch_failed"
  | "metadata_fetch_succeeded"
  | "play_metrics_failed"
  | "runner_crashed"
  | "video_transport_started";

const batchSize = 50;
const shortestBackOffMs = 30_000;
const longestBackOffMs = 300_000;

/** Counts what is used and what fails. Nobody ever waits for it or hears of its failures. */
export class DesktopTelemetryService {
  private flushing?: Promise<void>;
  private retryTimer?: NodeJS.Timeout;
  private backOffMs = shortestBackOffMs;
  /**
   * Lies before any clock reading, so the first flush doesn't wait.
   */
  private notBeforeMs = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly configuration: DesktopServiceConfigurationSnapshotService,
    private readonly clientSigner: DesktopRequestSigner,
    private readonly serviceSigner: DesktopServiceAuthRequestSigner,
    private readonly queue: DesktopTelemetryQueueFile,
  ) {}

  recordEvent(eventName: DesktopTelemetryEventName, payload: object): void {
    const { appVersion, platform, releaseChannel } = readClientFacts();
    const record = {
      appVersion,
      arch: process.arch,
      eventName,
      id: randomUUID(),
      occurredAt: new Date().toISOString(),
      payload: sanitizeDesktopTelemetryPayload(payload),
      platform,
      releaseChannel,
    };
    this.queue.append(record).then(
      () => this.flush(),
      () => {},
    );
  }

  /** Sends the oldest events, at most one batch. */
  flush(): Promise<void> {
    // Without sharing, two flushes could read the same oldest events and send them twice.
    this.flushing ??= this.flushQueuedEvents()
      .catch(() => {})
      .finally(() => {
        this.flushing = undefined;
      });
    return this.flushing;
  }

  private async flushQueuedEvents(): Promise<void> {
    const waitMs = this.notBeforeMs - performance.now();
    // Also catches a timer that fires slightly early: it is armed again for the rest of the wait.
    if (waitMs > 0) return this.flushLater(waitMs);
    const events = (await this.queue.read()).slice(0, batchSize);
    if (events.length === 0) return;
    // A refusal and a thrown error are the same here; in both cases the events stay in the queue.
    if (!(await this.upload(events).catch(() => false))) return this.backOff();
    this.backOffMs = shortestBackOffMs;
    clearTimeout(this.retryTimer);
    this.retryTimer = undefined;
    // Only after the upload, so that a failure can't lose events. If the removal itself fails,
    // they are sent again with the same ids.
    await this.queue.removeSentEventIds(events.map(({ id }) => id));
  }

  private async upload(events: readonly DesktopTelemetryEventRecord[]): Promise<boolean> {
    const { metadataServiceBaseUrl, protectedClientBaseUrl } =
      await this.configuration.getSnapshot();
    const send = async (baseUrl: string | null, signer: DesktopRequestSigner) => {
      if (!baseUrl) return false;
      // The leading slash replaces any path that the base address has.
      const url = new URL("/v1/telemetry/events", baseUrl);
      return (await sendServiceRequest({ body: { events }, method: "POST", url }, signer))
        .isSuccess;
    };
    // Caught here so that an unreachable desktop API still leads to the second way. The second
    // needs no catch, since the caller counts its error as a failure.
    if (await send(protectedClientBaseUrl, this.clientSigner).catch(() => false)) return true;
    return this.serviceSigner.hasPrivateKey() && send(metadataServiceBaseUrl, this.serviceSigner);
  }

  private backOff(): void {
    // performance.now isn't moved by changes to the system's clock, so the wait keeps its length.
    this.notBeforeMs = performance.now() + this.backOffMs;
    this.flushLater(this.backOffMs);
    // Doubled after use: the waits are 30, 60, 120 and 240 seconds, then 300 each time until an
    // upload succeeds.
    this.backOffMs = Math.min(2 * this.backOffMs, longestBackOffMs);
  }

  /** Does not keep the application from ending. */
  private flushLater(waitMs: number): void {
    // Keeps a timer that is already running, so flushes during the wait neither add timers nor put
    // the attempt off.
    this.retryTimer ??= setTimeout(() => {
      this.retryTimer = undefined;
      void this.flush();
    }, waitMs).unref();
  }
}
