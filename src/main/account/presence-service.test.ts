import { expect, it, onTestFinished, vi } from "vitest";
import { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import {
  createTestSigner,
  startSocketServer,
  type TestSocketServer,
} from "../backend/testing/test-socket-server.ts";
import { normalizeAppSettings } from "../settings/app-settings.ts";
import { DesktopPresenceService } from "./presence-service.ts";

async function startPresence(gamerTag: string | null = "Ann") {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "setTimeout", "clearTimeout"] });
  const info = vi.spyOn(console, "info").mockReturnValue();
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  const server = await startSocketServer();
  vi.stubEnv("RETROVANE_PROTECTED_CLIENT_BASE_URL", server.address);
  const signer = createTestSigner();
  const presence = new DesktopPresenceService({
    desktopAppSettingsService: {
      getSettings: async () => normalizeAppSettings({ netplay: { gamerTag } }),
    },
    desktopProtectedClientRequestSigner: signer,
    desktopServiceConfigurationSnapshotService: new DesktopServiceConfigurationSnapshotService(),
  });
  onTestFinished(() => {
    presence.stop();
    vi.useRealTimers();
    vi.unstubAllEnvs();
    vi.restoreAllMocks();
  });
  presence.start();
  return { info, presence, server, signer, warn };
}

/** Real sockets need real time, which the moved clock doesn't give. */
async function waitForConnection({ connections }: TestSocketServer, count: number) {
  await waitUntil(() => connections.length === count);
  const connection = connections[count - 1];
  if (!connection) throw new Error("There is no such connection.");
  return connection;
}

async function waitUntil(isDone: () => boolean): Promise<void> {
  while (!isDone()) await new Promise((resolve) => setImmediate(resolve));
}

it("keeps one connection for the tag, with the heartbeat that the service asks for", async () => {
  const { presence, server } = await startPresence();
  const first = await waitForConnection(server, 1);
  expect(first.request.headers["x-signed"]).toBe("GET /v1/desktop/presence/ws");
  first.send({ heartbeatIntervalMs: 2_000, snapshot: { online: 3 }, type: "presence.ready" });
  await waitUntil(() => presence.getLatestSnapshot() !== null);
  await vi.advanceTimersByTimeAsync(4_999);
  presence.syncWithGamerTag(" Ann ");
  expect(first.received).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  await waitUntil(() => first.received.length > 0);
  expect(first.received).toEqual(['{"type":"presence.heartbeat"}']);

  presence.syncWithGamerTag("Bob");
  const second = await waitForConnection(server, 2);
  await waitUntil(() => first.farewell === "1000 desktop-presence-reconnecting");
  presence.syncWithGamerTag(null);
  await waitUntil(() => second.farewell === "1000 desktop-presence-gamer-tag-cleared");
  await vi.advanceTimersByTimeAsync(60_000);
  expect(server.connections).toHaveLength(2);
});

it("comes back after a loss, but not before the tag is saved when the service wants that", async () => {
  const { info, presence, server, signer, warn } = await startPresence();
  const first = await waitForConnection(server, 1);
  server.refusals.push(401, 409);
  first.socket.close(1001, "restart");
  await waitUntil(() => info.mock.lastCall?.[0] === "Desktop presence disconnected: restart.");
  await vi.advanceTimersByTimeAsync(3_000);
  await waitUntil(() => warn.mock.calls.length === 1);
  expect(signer.clearCachedSession).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(3_000);
  await waitUntil(() => warn.mock.calls.length === 2);
  expect(warn).toHaveBeenLastCalledWith(
    "Desktop presence paused until the gamer tag is saved again.",
  );
  await vi.advanceTimersByTimeAsync(60_000);
  expect(server.connections).toHaveLength(1);
  presence.syncWithGamerTag("Ann");
  await waitForConnection(server, 2);
});

it("says and tries nothing where the service is switched off", async () => {
  const { presence, signer, warn } = await startPresence(null);
  vi.stubEnv("RETROVANE_PROTECTED_CLIENT_BASE_URL", "");
  presence.syncWithGamerTag("Ann");
  await vi.advanceTimersByTimeAsync(60_000);
  expect(vi.getTimerCount()).toBe(0);
  expect(warn).not.toHaveBeenCalled();
  expect(signer.createHeaders).not.toHaveBeenCalled();
});

it("connects anew when the service no longer answers, as after sleep", async () => {
  const { info, presence, server } = await startPresence();
  const first = await waitForConnection(server, 1);
  await waitUntil(() => info.mock.calls.length > 0); // it has heard that it is connected
  for (const snapshot of ["first pong", "second pong"]) {
    first.socket.once("ping", () => first.send({ snapshot, type: "presence.snapshot" }));
    await vi.advanceTimersByTimeAsync(20_000);
    await waitUntil(() => presence.getLatestSnapshot() === snapshot);
  }
  first.socket.pause();
  await vi.advanceTimersByTimeAsync(39_999);
  expect(server.connections).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  await waitUntil(() => vi.getTimerCount() === 1); // until it tries again
  await vi.advanceTimersByTimeAsync(3_000);
  await waitForConnection(server, 2);
});

it("drops a socket that opens too late", async () => {
  const { presence, server, signer } = await startPresence(null);
  let sign = () => {};
  signer.createHeaders.mockReturnValueOnce(
    new Promise((resolve) => {
      sign = () => resolve({ "x-signed": "late" });
    }) as never,
  );
  presence.syncWithGamerTag("Ann");
  await waitUntil(() => signer.createHeaders.mock.calls.length === 1);
  presence.stop();
  sign();
  const connection = await waitForConnection(server, 1);
  await waitUntil(() => connection.farewell === "1000 desktop-presence-stale-connect");
});
