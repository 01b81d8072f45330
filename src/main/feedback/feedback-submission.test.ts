/*
 * Submits feedback to a test service that is started anew for each test, then compares what the
 * service received and answered with what the caller was told. Switches make the feedback endpoint
 * misbehave, which brings out the second attempt and the failure messages. The last tests pin down
 * the order and limits of the checks that come before sending.
 */
import type { LocalServices } from "@retrovane/local-services";
import type { DesktopFeedbackPayload } from "@retrovane/shared/feedback";
import { beforeEach, expect, it, vi } from "vitest";
import { startAccess, startTestServices } from "../security/testing/test-service-access.ts";

const endpoint = "POST /v1/desktop/feedback";
const report: DesktopFeedbackPayload = { message: "  Good games!  ", subject: "suggestion" };
let services: LocalServices;

beforeEach(async () => {
  services = await startTestServices();
});

const submit = (payload: DesktopFeedbackPayload = report) =>
  startAccess().desktopFeedbackSubmissionService.submitFeedback(payload);

it("sends the same report again after a refusal, signed anew", async () => {
  services.switches.once(endpoint, { status: 409 });
  const { feedbackId } = await submit({ ...report, contactEmail: "  " });
  expect(services.feedback.reports).toMatchObject([
    { contactEmail: null, feedbackId, message: "Good games!" },
  ]);
  // The refused attempt is listed as well as the accepted one, so both requests can be compared:
  // equal bodies, but a nonce of its own for each.
  const sent = services.answered.filter((answered) => answered.endpoint === endpoint);
  const [first, second] = sent.map(({ request }) => request);
  expect(sent.map(({ status }) => status)).toEqual([409, 200]);
  expect(second?.body).toEqual(first?.body);
  expect(second?.headers["x-req-nonce"]).not.toBe(first?.headers["x-req-nonce"]);
});

it.each([
  [{ body: { error: "The box is full." }, status: 500 }, "could not be sent: The box is full."],
  [{ status: 500 }, "could not be sent: Feedback request failed."],
  [{ isGarbled: true }, "unexpected response"],
])("tells why it failed after %j", async (misbehaviour, message) => {
  services.switches.once(endpoint, misbehaviour);
  await expect(submit()).rejects.toThrow(message);
});

// The first row breaks two rules and expects the complaint about the type, which is therefore
// checked first. The third has 4002 characters with its outer blanks and passes, since the length
// is taken after trimming.
it.each<[Partial<DesktopFeedbackPayload>, string | null]>([
  [{ message: "", subject: "spam" as "other" }, "Choose a feedback type."],
  [{ message: " ab " }, "at least 3 characters"],
  [{ message: ` ${"x".repeat(4000)} ` }, null],
  [{ message: "x".repeat(4001) }, "4000 characters or less"],
  [{ contactEmail: "x".repeat(321) }, "320 characters or less"],
])("checks a report before it is sent", async (part, message) => {
  const sent = submit({ ...report, ...part });
  if (message) await expect(sent).rejects.toThrow(message);
  else await sent;
  // A report that fails a check must not have reached the service at all.
  expect(services.answered.length > 0).toBe(message === null);
});

// The empty message would fail its own check, so this error shows that the configuration is looked
// at before the report.
it("says first of all that there is no service", async () => {
  vi.stubEnv("RETROVANE_PROTECTED_CLIENT_BASE_URL", "");
  await expect(submit({ ...report, message: "" })).rejects.toThrow("not configured");
});
