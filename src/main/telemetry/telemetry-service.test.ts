/*
 * Runs the telemetry service against local services and a real queue file. The record helper
 * brings events as far as the first upload; the tests then move the clock, switch the answers of
 * the services, and look at the uploads answered and the events left in the file. Each event
 * carries its index, so order and loss can be read from the numbers.
 */
import { readFile, writeFile } from "node:fs/promises";
import { homedir } from "node:os";
import type { LocalServices } from "@retrovane/local-services";
import * as atomicFile from "@retrovane/node-kit/atomic-file";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { finishRecordUpdates } from "../persistence/json-record-file.ts";
import {
  startAccess,
  startTestServices,
  takeAnswered,
} from "../security/testing/test-service-access.ts";
import { sanitizeDesktopTelemetryPayload } from "./telemetry-payload.ts";
import { DesktopTelemetryQueueFile } from "./telemetry-queue-file.ts";

const endpoint = "POST /v1/telemetry/events";
const queue = new DesktopTelemetryQueueFile();
let services: LocalServices;

beforeEach(async () => {
  services = await startTestServices();
  // The back-off is measured with performance.now and armed with setTimeout, so both must move
  // together. Other timers stay real, so that files and requests can still finish.
  vi.useFakeTimers({ toFake: ["clearTimeout", "performance", "setTimeout"] });
});
afterEach(() => vi.useRealTimers());

async function record(count: number, { desktopTelemetryService } = startAccess()) {
  for (let index = 0; index < count; index++) {
    desktopTelemetryService.recordEvent("metadata_fetch_succeeded", { index });
  }
  // recordEvent returns before anything is stored, so the writes have to end before the flush can
  // be relied on to find the events.
  await finishRecordUpdates();
  // Joins a flush that an appended event has already started. If that one has failed, this call
  // finds the wait begun and sends nothing.
  await desktopTelemetryService.flush();
  return desktopTelemetryService;
}

const readIndices = async () => (await queue.read()).map(({ payload }) => payload.index);

it("waits longer after each failure, then sends the oldest batch and keeps the rest", async () => {
  services.switches.always(endpoint, { status: 503 });
  const telemetry = await record(120);
  // Leaves out the answers to registration, which aren't uploads.
  const takeUploads = () => takeAnswered(services).filter((answer) => answer.startsWith("events"));
  expect(takeUploads()).toEqual(["events 503"]);
  // Doubles from 30 seconds; 480 would follow 240, but the limit of 300 holds.
  for (const seconds of [30, 60, 120, 240, 300, 300]) {
    // One millisecond early, even a flush asked for by hand must not send.
    await vi.advanceTimersByTimeAsync(seconds * 1000 - 1);
    await telemetry.flush();
    expect(takeUploads()).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    // The timer has fired by now. This call joins its flush or finds the next wait begun, so there
    // is one upload either way.
    await telemetry.flush();
    expect(takeUploads()).toEqual(["events 503"]);
  }
  services.switches.reset();
  await vi.advanceTimersByTimeAsync(300_000);
  await telemetry.flush();
  expect(services.telemetry.events.map(({ payload }) => payload.index)).toEqual(
    Array.from({ length: 50 }, (_, index) => index),
  );
  // One flush sends one batch: of 120 events 50 are gone, and numbers 50 to 119 stay until the
  // next flush.
  expect(await readIndices()).toEqual(Array.from({ length: 70 }, (_, index) => index + 50));
});

it("falls back to the service key when the desktop API refuses twice", async () => {
  const { privateKeyPkcs8Base64 } = services.serviceCallers;
  vi.stubEnv("CHEAT_SERVER_PRIVATE_KEY_PKCS8_BASE64", privateKeyPkcs8Base64);
  vi.stubEnv("RETROVANE_METADATA_SERVICE_BASE_URL", services.address);
  // Two refusals are needed, since after the first the client refreshes its access and tries
  // again.
  services.switches.once(endpoint, { status: 401 });
  services.switches.once(endpoint, { status: 401 });
  await record(1);
  expect(takeAnswered(services)).toEqual([
    "register 200",
    "events 401",
    "refresh 200",
    "events 401",
    "events 200",
  ]);
});

// Here the requests fail without any HTTP answer, which has to count like a refusal.
it("waits, too, when neither service can be reached", async () => {
  const { privateKeyPkcs8Base64 } = services.serviceCallers;
  vi.stubEnv("CHEAT_SERVER_PRIVATE_KEY_PKCS8_BASE64", privateKeyPkcs8Base64);
  const pointTo = (address: string) => {
    vi.stubEnv("RETROVANE_METADATA_SERVICE_BASE_URL", address);
    vi.stubEnv("RETROVANE_PROTECTED_CLIENT_BASE_URL", address);
  };
  pointTo("http://127.0.0.1:1");
  const telemetry = await record(1);
  // The services can be reached again, yet nothing is sent before the 30 seconds are over. The
  // same telemetry object then uses the new address, because the configuration is asked for at
  // each upload.
  pointTo(services.address);
  await telemetry.flush();
  expect(takeAnswered(services)).toEqual([]);
  await vi.advanceTimersByTimeAsync(30_000);
  await telemetry.flush();
  expect(takeAnswered(services)).toEqual(["register 200", "events 200"]);
});

it("writes events that come together at once, and keeps the newest 500", async () => {
  vi.stubEnv("RETROVANE_PROTECTED_CLIENT_BASE_URL", "");
  const write = vi.spyOn(atomicFile, "writeJsonFileAtomically");
  await record(2000);
  // The first event starts a write alone and the others gather behind it, so the number of writes
  // doesn't grow with the number of events.
  expect([1, 2, 3]).toContain(write.mock.calls.length);
  expect(await readIndices()).toEqual(Array.from({ length: 500 }, (_, index) => index + 1500));
  const [first] = await queue.read();
  // A number as id and a null are both refused; the whole record beside them stays.
  await writeFile(queue.filePath, JSON.stringify([{ ...first, id: 1 }, null, first]));
  expect(await queue.read()).toEqual([first]);
  await writeFile(queue.filePath, "[{");
  await record(1);
  // Had the broken file counted as empty, one event would be here. More than one shows that the
  // backup was read.
  expect(JSON.parse(await readFile(queue.filePath, "utf8")).length).toBeGreaterThan(1);
});

// The object at level 4 becomes null while the text beside it stays, and both spellings of a path
// member vanish.
it("sends little of a payload, and nothing of the user's disk", () => {
  const payload = {
    detail: `No room in ${homedir()}/My Games/zelda.sfc`,
    fileName: "zelda.sfc",
    file_path: "zelda.sfc",
    level1: { level2: { level3: { level4: {}, text: "stays" } } },
    list: Array.from({ length: 30 }, (_, index) => index),
    missing: undefined,
    romPath: "zelda.sfc",
    text: "x".repeat(300),
  };
  expect(sanitizeDesktopTelemetryPayload(payload)).toEqual({
    detail: "No room in [path]",
    fileName: "zelda.sfc",
    level1: { level2: { level3: { level4: null, text: "stays" } } },
    list: payload.list.slice(0, 25),
    missing: null,
    text: `${"x".repeat(240)}...`,
  });
});
