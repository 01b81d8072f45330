/*
 * Asks local services for an update through the real check service and looks at what comes back or
 * which error is thrown. The artifact and release here are complete and valid, so each refused
 * case can spoil one thing and leave the rest in order.
 */
import type { LocalServices } from "@retrovane/local-services";
import { beforeEach, expect, it } from "vitest";
import { startAccess, startTestServices } from "../security/testing/test-service-access.ts";

const endpoint = "POST /v1/desktop/updates/check";
const artifact = {
  arch: "arm64",
  downloadUrl: "https://retrovane.example/r.deb",
  fileName: "r.deb",
  kind: "deb",
  platform: "linux",
  sha256: "00",
  sizeBytes: 1,
};
const release = {
  artifacts: [artifact],
  notesMarkdown: null,
  releaseChannel: "stable",
  releaseNotesUrl: null,
  releasedAt: "2026-01-01",
  summary: "Faster",
  version: "9.0.0",
};
let services: LocalServices;

beforeEach(async () => {
  services = await startTestServices();
});

function check(dismissedUpdateIds: string[] = []) {
  const request = { dismissedUpdateIds, lastSeenUpdateId: null };
  return startAccess().desktopUpdateCheckService.checkForUpdate(request);
}

it("hands on what the service says, with members of its own", async () => {
  // Gives only some members; the local service fills in the others, such as the updateAvailable
  // expected below. The mood is unknown to the schema and must still come through.
  services.updates.answer = { policy: { mood: "good" }, release, status: "recommended" };
  const ids = Array.from({ length: 25 }, (_, index) => `update-${index}`);
  expect(await check(ids)).toMatchObject({
    policy: { mood: "good" },
    release,
    status: "recommended",
    updateAvailable: true,
  });
  const sent = services.answered.find((answered) => answered.endpoint === endpoint);
  // Of 25 ids the first 20 are sent.
  expect(JSON.parse(String(sent?.request.body)).dismissedUpdateIds).toEqual(ids.slice(0, 20));
});

// An unknown arch, a null where text is required, and an alert without its members: each refuses
// the whole answer.
it.each([
  [{ release: { ...release, artifacts: [{ ...artifact, arch: "riscv" }] } }],
  [{ release: { ...release, summary: null } }],
  [{ alert: {} }],
])("refuses an answer with %j", async (answer) => {
  services.updates.answer = answer;
  await expect(check()).rejects.toThrow("unexpected response");
});

// The second answer has status 200 but lacks the policy, among others. The last has an unfit body
// as well, yet the error names the status, because that is checked first.
it.each([
  [{ isGarbled: true }, "unexpected response"],
  [
    { body: { checkedAt: "", release: null, status: "current" }, status: 200 },
    "unexpected response",
  ],
  [{ body: {}, status: 503 }, "HTTP 503."],
])("after %j tells of %j", async (misbehaviour, message) => {
  services.switches.once(endpoint, misbehaviour);
  await expect(check()).rejects.toThrow(message);
});
