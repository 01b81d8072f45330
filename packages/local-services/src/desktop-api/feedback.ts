/*
 * Accepts feedback reports over HTTP and keeps them in the record "feedback". A request is first
 * matched to an installation and then read by the schema, before anything is stored. The time and
 * ID given to the report are also the answer.
 */
import { randomUUID } from "node:crypto";
import * as v from "valibot";
import type { ServiceContext } from "../frame/context.ts";
import type { ReceivedRequest } from "../frame/received-request.ts";
import type { LocalService } from "../frame/service.ts";
import type { Installations } from "../installations/installations.ts";

/**
 * Unknown keys are refused, and the two Android fields must be present as null.
 */
const feedback = v.strictObject({
  androidVersion: v.null(),
  appVersion: v.string(),
  appVersionCode: v.null(),
  contactEmail: v.nullable(v.pipe(v.string(), v.nonEmpty(), v.maxLength(320))),
  deviceModel: v.string(),
  diagnosticsSummary: v.string(),
  message: v.pipe(v.string(), v.minLength(3), v.maxLength(4000)),
  subject: v.picklist(["bug_report", "metadata_artwork", "cheat_issue", "suggestion", "other"]),
});

type StoredFeedback = v.InferOutput<typeof feedback> & { acceptedAt: string; feedbackId: string };

export class Feedback implements LocalService {
  readonly #record;

  readonly routes = {
    "POST /v1/desktop/feedback": (request: ReceivedRequest) => {
      this.installations.identify(request);
      const report = request.read(feedback);
      const acceptedAt = new Date(this.context.clock.now()).toISOString();
      const receipt = { acceptedAt, feedbackId: randomUUID() };
      // A new list takes the old one's place, so a list that `reports` gave out before doesn't
      // grow. The schema has no keys of the receipt, so the report can't overwrite them.
      this.#record.value = [...this.#record.value, { ...receipt, ...report }];
      return receipt;
    },
  };

  constructor(
    private readonly context: ServiceContext,
    private readonly installations: Installations,
  ) {
    this.#record = context.createRecord<StoredFeedback[]>("feedback", []);
  }

  get reports(): StoredFeedback[] {
    return this.#record.value;
  }
}
