import { type LocalServices, startLocalServices } from "@retrovane/local-services";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { app, safeStorage } from "electron";
import { onTestFinished, vi } from "vitest";
import { DesktopServiceConfigurationSnapshotService } from "../../backend/service-configuration.ts";
import { createServiceAccess } from "../create-service-access.ts";

/** A keyring that can be locked, and another one put in its place. */
export const testKeyring = { isAvailable: true, key: 1 };

/** An empty profile and online services of its own, for one test. */
export async function startTestServices(): Promise<LocalServices> {
  app.setPath("userData", await createTestFolder());
  Object.assign(testKeyring, { isAvailable: true, key: 1 });
  const turn = (bytes: Buffer) => Buffer.from(bytes.map((byte) => byte ^ testKeyring.key));
  vi.spyOn(safeStorage, "isAsyncEncryptionAvailable").mockImplementation(
    async () => testKeyring.isAvailable,
  );
  vi.spyOn(safeStorage, "encryptStringAsync").mockImplementation(async (text) =>
    turn(Buffer.from(`sealed:${text}`)),
  );
  vi.spyOn(safeStorage, "decryptStringAsync").mockImplementation(async (sealed) => {
    const [, result] = turn(sealed).toString().split("sealed:");
    if (!result) throw new Error("Another key.");
    return { result, shouldReEncrypt: false };
  });
  const services = await startLocalServices();
  for (const [name, value] of Object.entries(services.environment)) vi.stubEnv(name, value);
  onTestFinished(async () => {
    await services.stop();
    vi.unstubAllEnvs();
    vi.restoreAllMocks();
  });
  return services;
}

/** The back end's part of it, as another start of the application builds it. */
export function startAccess() {
  const access = createServiceAccess(new DesktopServiceConfigurationSnapshotService());
  access.secretStorage.open();
  return access;
}

/** What was asked since the last call, with the status of each answer. */
export function takeAnswered({ answered }: LocalServices): string[] {
  return answered
    .splice(0)
    .map(({ endpoint, status }) => `${endpoint.split("/").at(-1)} ${status}`);
}
