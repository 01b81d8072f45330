/*
 * Runs the identity service against real files in the user data folder, with a keyring that a test
 * can lock or give another key. Each `load()` builds new storage, file and service objects, so it
 * stands for a restart and its result comes from disk, not from memory. The tests check when a
 * stored identity must survive and when a new one may replace it.
 */
import { createHash, createPublicKey } from "node:crypto";
import { mkdir, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import path from "node:path";
import { app, safeStorage } from "electron";
import { beforeEach, expect, it, vi } from "vitest";
import {
  createDesktopIdentityRecord,
  DesktopIdentityFile,
  DesktopInstallationIdentityService,
} from "./installation-identity.ts";
import { SecretStorage } from "./secret-storage.ts";
import { startTestServices, testKeyring } from "./testing/test-service-access.ts";

let filePath: string;
/**
 * Shared by the tests, so they store changed copies and leave this one as it is.
 */
const record = createDesktopIdentityRecord();

beforeEach(async () => {
  await startTestServices();
  filePath = path.join(app.getPath("userData"), "retrovane-desktop-identity.json");
});

function start(): DesktopInstallationIdentityService {
  const secretStorage = new SecretStorage();
  secretStorage.open();
  return new DesktopInstallationIdentityService(new DesktopIdentityFile(secretStorage));
}

const load = () => start().getIdentityRecord();
/**
 * Strings are written as they are, which lets a test store broken JSON.
 */
const store = (content: unknown, target = filePath) =>
  writeFile(target, typeof content === "string" ? content : JSON.stringify(content));

it("makes one identity and keeps it, sealed and for this user alone", async () => {
  const service = start();
  // The second call comes before the first has finished; both must get the same object, not a key
  // pair each.
  const [first, second] = await Promise.all([
    service.getIdentityRecord(),
    service.getIdentityRecord(),
  ]);
  expect(second).toBe(first);
  expect(await load()).toEqual(first);
  // Node's own parser gives the DER bytes here, which checks the service's way of stripping the
  // PEM text by hand.
  const key = createPublicKey(first.publicKeyPem).export({ format: "der", type: "spki" });
  expect(first.publicKeyFingerprint).toBe(createHash("sha256").update(key).digest("hex"));
  expect(Object.keys(await service.getInstallationIdentity())).toEqual([
    "createdAt",
    "installationId",
    "publicKeyFingerprint",
  ]);
  // Goes through the whole folder, so that a backup or leftover file with a clear key would be
  // found too.
  for (const name of await readdir(path.dirname(filePath))) {
    const sealed = path.join(path.dirname(filePath), name);
    expect(await readFile(sealed, "utf8")).not.toContain("PRIVATE KEY");
    if (process.platform !== "win32") expect((await stat(sealed)).mode & 0o777).toBe(0o600);
  }
});

it("seals a clear key as soon as it can, in the backup too", async () => {
  testKeyring.isAvailable = false;
  await store(record);
  await store(record, `${filePath}.bak`);
  expect(await load()).toEqual(record);
  expect(await readFile(filePath, "utf8")).toContain("PRIVATE KEY");
  testKeyring.isAvailable = true;
  expect(await load()).toEqual(record);
  for (const name of [filePath, `${filePath}.bak`]) {
    expect(await readFile(name, "utf8")).not.toContain("PRIVATE KEY");
  }
});

it("changes nothing while the keyring is locked, and goes on once it is open", async () => {
  const identity = await load();
  const stored = await readFile(filePath, "utf8");
  testKeyring.isAvailable = false;
  // The same service is asked before and after unlocking, which shows that it doesn't hold on to
  // the failed load.
  const service = start();
  await expect(service.getIdentityRecord()).rejects.toThrow("locked");
  expect(await readFile(filePath, "utf8")).toBe(stored);
  testKeyring.isAvailable = true;
  expect(await service.getIdentityRecord()).toEqual(identity);
});

it("keeps a record whose key is out of reach just while it is opened", async () => {
  const identity = await load();
  const unseal = vi.mocked(safeStorage.decryptStringAsync);
  const workingUnseal = unseal.getMockImplementation() as typeof safeStorage.decryptStringAsync;
  // Here the keyring stays available and only the unsealing fails. That too must count as locked,
  // not as a lost record.
  unseal.mockRejectedValue(new Error("Try again."));
  await expect(load()).rejects.toThrow("locked");
  unseal.mockImplementation(workingUnseal);
  expect(await load()).toEqual(identity);
});

it("starts anew only when the record is gone or broken", async () => {
  await store("{ broken");
  await store(record, `${filePath}.bak`);
  expect(await load()).toEqual(record);
  // Only the fingerprint is wrong, so the identity is kept and the corrected value written back.
  await store({ ...record, publicKeyFingerprint: "STALE" });
  expect(await load()).toEqual(record);
  expect(JSON.parse(await readFile(filePath, "utf8")).publicKeyFingerprint).toBe(
    record.publicKeyFingerprint,
  );

  const ids = new Set([record.installationId]);
  for (const broken of [
    { ...record, createdAt: "" },
    { ...record, privateKeyPem: 7 },
    { ...record, privateKeyPem: record.privateKeyPem.slice(0, 90) },
    [],
  ]) {
    await store(broken);
    ids.add((await load()).installationId);
  }
  // With another key the sealed record can't be opened any more, so a new identity is due, unlike
  // with a locked keyring.
  testKeyring.key = 2;
  ids.add((await load()).installationId);
  // The first id, four from the broken records and one after the key change make 6; a smaller set
  // would mean that an id was reused.
  expect(ids.size).toBe(6);
});

it("doesn't take a record for lost that can't be read for now", async () => {
  await load();
  await rm(filePath);
  await rm(`${filePath}.bak`);
  // A folder in the file's place makes reading fail with an error other than "not found". The
  // backup is gone as well, so it can't step in.
  await mkdir(filePath);
  await expect(load()).rejects.toThrow("Retrovane's data folder can't be read: illegal operation");
});
