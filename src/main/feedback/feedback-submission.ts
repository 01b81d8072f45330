/*
 * Sends a user's feedback to the configured service and returns its receipt. A submission first
 * needs a service address, then passes the checks of its fields, is joined with facts about the
 * application and the computer, and goes out through the shared signed request. The answer is
 * checked in two steps, first for success and then for its shape, and each failure along the way
 * reaches the caller as an error with a readable message.
 */
import { release } from "node:os";
import {
  type DesktopFeedbackPayload,
  type DesktopFeedbackSubmissionResult,
  isDesktopFeedbackSubject,
  maximumContactEmailLength,
  maximumFeedbackMessageLength,
  minimumFeedbackMessageLength,
} from "@retrovane/shared/feedback";
import * as v from "valibot";
import type { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import { describeRefusal, sendServiceRequest } from "../backend/service-request.ts";
import { readClientFacts, readShellVersions } from "../security/client-facts.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";

/**
 * Both fields must be strings. Valibot's object schema drops other keys, so nothing else in the
 * answer gets through to the caller.
 */
const receipt = v.object({ acceptedAt: v.string(), feedbackId: v.string() });

export class DesktopFeedbackSubmissionService {
  constructor(
    private readonly configuration: DesktopServiceConfigurationSnapshotService,
    private readonly signer: DesktopRequestSigner,
  ) {}

  async submitFeedback(payload: DesktopFeedbackPayload): Promise<DesktopFeedbackSubmissionResult> {
    const { protectedClientBaseUrl } = await this.configuration.getSnapshot();
    // Comes before the checks of the report: without a service, correcting the message would be of
    // no use.
    if (!protectedClientBaseUrl) throw new Error("Feedback service is not configured.");
    const { contactEmail, message, subject } = normalizeDesktopFeedbackPayload(payload);
    const { appVersion, arch, platform } = readClientFacts();
    // The Android fields are sent as null rather than left out, and the device model is put
    // together from platform, architecture and system release.
    const body = {
      androidVersion: null,
      appVersion,
      appVersionCode: null,
      contactEmail,
      deviceModel: `${platform} ${arch} ${release()}`,
      diagnosticsSummary: createSafeDesktopFeedbackDiagnosticsSummary(),
      message,
      subject,
    };
    const path = process.env.RETROVANE_DESKTOP_FEEDBACK_PATH ?? "/v1/desktop/feedback";
    // A path that begins with a slash replaces the whole path of the base address, so a base
    // ending in "/api" loses that part.
    const url = new URL(path, protectedClientBaseUrl);
    const answer = await sendServiceRequest({ body, method: "POST", url }, this.signer);
    if (!answer.isSuccess) {
      // The service's own explanation is used where the body holds one; the second argument stands
      // in when it doesn't.
      const reason = describeRefusal(answer.body, "Feedback request failed.");
      throw new Error(`Feedback could not be sent: ${reason}`);
    }
    const accepted = v.safeParse(receipt, answer.body);
    // A successful status isn't enough: a body without a proper receipt is reported as a failure
    // too.
    if (!accepted.success) throw new Error("Feedback service returned an unexpected response.");
    return accepted.output;
  }
}

/**
 * Checks type, message and contact in this order and throws at the first fault, so the user sees
 * one complaint at a time. The result holds the trimmed texts, and those are what is sent.
 */
export function normalizeDesktopFeedbackPayload(
  payload: DesktopFeedbackPayload,
): Required<DesktopFeedbackPayload> {
  const { subject } = payload;
  if (!isDesktopFeedbackSubject(subject)) throw new Error("Choose a feedback type.");
  const message = payload.message.trim();
  // Counted after trimming, so with a minimum of 3 the message " ab " has 2 characters and is
  // refused.
  if (message.length < minimumFeedbackMessageLength) {
    throw new Error(
      `Feedback message must be at least ${minimumFeedbackMessageLength} characters.`,
    );
  }
  if (message.length > maximumFeedbackMessageLength) {
    throw new Error(`Feedback message must be ${maximumFeedbackMessageLength} characters or less.`);
  }
  // A missing address and one of blanks only both become null, which skips the length check.
  const contactEmail = payload.contactEmail?.trim() || null;
  if (contactEmail && contactEmail.length > maximumContactEmailLength) {
    throw new Error(`Contact email must be ${maximumContactEmailLength} characters or less.`);
  }
  return { contactEmail, message, subject };
}

/** Nothing in it tells who the user is or what lies on the disk. */
function createSafeDesktopFeedbackDiagnosticsSummary(): string {
  const { appVersion, releaseChannel } = readClientFacts();
  const { engine, runtime, shell } = readShellVersions();
  return [
    `Retrovane Desktop ${appVersion}`,
    `Shell ${shell}`,
    `Browser engine ${engine}`,
    `Script runtime ${runtime}`,
    `Release channel ${releaseChannel}`,
  ].join("\n");
}
