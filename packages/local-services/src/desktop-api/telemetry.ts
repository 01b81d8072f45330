/*
 * Takes batches of telemetry events and holds them in memory, oldest first. The sender is checked
 * before the body is read, and one wrong event refuses its whole batch, so nothing of that batch
 * is kept.
 */
import * as v from "valibot";
import type { ReceivedRequest } from "../frame/received-request.ts";
import type { LocalService } from "../frame/service.ts";
import type { Installations } from "../installations/installations.ts";
import type { ServiceCallers } from "../installations/service-callers.ts";

const event = v.strictObject({
  appVersion: v.string(),
  arch: v.string(),
  eventName: v.pipe(v.string(), v.nonEmpty()),
  id: v.pipe(v.string(), v.uuid()),
  occurredAt: v.pipe(v.string(), v.isoTimestamp()),
  payload: v.record(v.string(), v.unknown()),
  platform: v.picklist(["linux", "macos", "windows"]),
  releaseChannel: v.picklist(["dev", "beta", "stable"]),
});
/**
 * An empty batch is refused, and so is one of 51.
 */
const batch = v.strictObject({ events: v.pipe(v.array(event), v.minLength(1), v.maxLength(50)) });

export type TelemetryEvent = v.InferOutput<typeof event>;

export class Telemetry implements LocalService {
  /** The newest 1,000. */
  events: TelemetryEvent[] = [];

  readonly routes = {
    "POST /v1/telemetry/events": (request: ReceivedRequest) => {
      if (this.callers.isServiceRequest(request)) this.callers.require(request);
      else this.installations.identify(request);
      // With 980 events held and 50 arriving, 1,030 are joined and the oldest 30 drop out.
      this.events = [...this.events, ...request.read(batch).events].slice(-1_000);
      return {};
    },
  };

  constructor(
    private readonly installations: Installations,
    private readonly callers: ServiceCallers,
  ) {}
}
