import { readdir, readFile, utimes, writeFile } from "node:fs/promises";
import path from "node:path";
import type { LocalServices } from "@retrovane/local-services";
import { createTestFolder, readFiles, writeFiles } from "@retrovane/node-kit/testing/test-files";
import type { CloudBackupRemoteEntry } from "@retrovane/shared/backup";
import { app, safeStorage, shell } from "electron";
import { beforeEach, expect, it, vi } from "vitest";
import { SecretStorage } from "../security/secret-storage.ts";
import { startTestServices, testKeyring } from "../security/testing/test-service-access.ts";
import type { DesktopCloudBackupService } from "./cloud-backup-service.ts";
import { createDesktopCloudBackupService } from "./create-cloud-backup.ts";

const dropbox = { providerId: "dropbox" } as const;
const largePiece = 8 * 1024 * 1024;

let services: LocalServices;
let cloud: DesktopCloudBackupService;
const accountFolder = () => path.join(app.getPath("userData"), "cloud-backups");

/**
 * A second call gives a service without the first one's memory, so it has to find the account in
 * what was stored, as after a restart.
 */
function startCloud(): DesktopCloudBackupService {
  const secretStorage = new SecretStorage();
  secretStorage.open();
  return createDesktopCloudBackupService(secretStorage);
}

/** In the place of the browser, in which the user allows it all. */
const browse = vi.fn(async (address: string) => {
  await fetch(address);
});

beforeEach(async () => {
  services = await startTestServices();
  // Must come before startCloud, which builds the configuration.
  vi.stubEnv("RETROVANE_DROPBOX_REDIRECT_URI", "http://127.0.0.1/dropbox/callback");
  vi.spyOn(shell, "openExternal").mockImplementation(browse);
  browse.mockClear();
  cloud = startCloud();
});

async function upload(name: string, content: string): Promise<CloudBackupRemoteEntry> {
  const folder = await createTestFolder({ [name]: content });
  return cloud.uploadBackupFile({ ...dropbox, backupFilePath: path.join(folder, name) });
}

async function readProvider() {
  const [provider] = (await cloud.getSnapshot()).providers;
  if (!provider) throw new Error("There is no provider.");
  return provider;
}

it("keeps backups in the account of a user who allows it, until that is taken back", async () => {
  expect(await readProvider()).toMatchObject({ configured: true, status: "disconnected" });
  expect(await cloud.connect(dropbox)).toMatchObject({
    providers: [{ accountDisplayName: "Local Player", remoteBackupsStatus: "loaded" }],
  });
  // The names cover letters outside ASCII, an emoji and an ending in capitals, which must count as
  // a backup too.
  const names = ["Größe 忍者 🥷.rvbackup", "B.RVBACKUP", "c.rvbackup", "d.rvbackup"];
  for (const name of names) {
    // A second between uploads gives the entries distinct times, so that the first one is surely
    // the oldest.
    services.clock.move(1000);
    expect(await upload(name, name)).toMatchObject({ name });
  }
  // The same name with other content is kept beside the first and doesn't replace it. Together
  // with the four before it that makes the five expected below, as notes.txt is turned away.
  expect(await upload("c.rvbackup", "another")).toMatchObject({ name: "c (1).rvbackup" });
  await expect(upload("notes.txt", "")).rejects.toThrow("Only .rvbackup files can be uploaded");

  cloud = startCloud();
  const { remoteBackups } = await readProvider();
  expect(remoteBackups).toHaveLength(5);
  const oldest = remoteBackups.at(-1) as CloudBackupRemoteEntry;
  expect(oldest.name).toBe(names[0]);
  const filePath = await cloud.downloadBackup(oldest);
  expect(await readFile(filePath, "utf8")).toBe(names[0]);
  // Only the end is compared because a time and a UUID stand in front. The name is made from the
  // remote path, and the capital G of the upload is gone from it.
  expect(path.basename(filePath)).toMatch(/größe 忍者 🥷\.rvbackup$/);
  await cloud.deleteBackup(oldest);
  await expect(cloud.deleteBackup(oldest)).rejects.toThrow("Dropbox backup delete failed: 409");

  await cloud.disconnect(dropbox);
  // Disconnecting also revokes the token at the service; it doesn't just forget it here.
  expect(services.dropboxAccounts.tokens).toEqual([]);
  expect(await readProvider()).toMatchObject({ connected: false, remoteBackups: [] });
  expect(await readdir(accountFolder())).toEqual(["dropbox-downloads"]);
});

// Each row holds the circumstance, the expected message and a step that brings the circumstance
// about. Whatever goes wrong, the user data folder must stay empty, since connect stores the
// account only as its last step.
it.each<[string, string, () => void]>([
  [
    "the user says no",
    "Dropbox authorization failed: access_denied",
    () => {
      services.dropboxAccounts.refusal = "access_denied";
    },
  ],
  [
    "somebody else answers in the browser's place",
    "Dropbox authorization state did not match.",
    () =>
      browse.mockImplementationOnce(async (address) => {
        const redirectUri = new URL(address).searchParams.get("redirect_uri") ?? "";
        // A request to another path is answered without ending the wait, so the forged return
        // after it still counts as the first one.
        expect((await fetch(new URL("/favicon.ico", redirectUri))).status).toBe(404);
        // This return has a code but no state, and a missing state reads as null, which doesn't
        // match.
        const page = await fetch(`${redirectUri}?code=forged`);
        expect(await page.text()).toContain("Dropbox connection could not be verified.");
      }),
  ],
  [
    "nothing opens a browser",
    "Nothing opens it.",
    () => browse.mockRejectedValueOnce(new Error("Nothing opens it.")),
  ],
  [
    "Dropbox refuses the code",
    "Dropbox token exchange failed: 503",
    () => services.switches.always("POST /oauth2/token", { status: 503 }),
  ],
  [
    "the browser would return to another computer",
    "Dropbox redirect URI must use localhost HTTP.",
    () => {
      vi.stubEnv("RETROVANE_DROPBOX_REDIRECT_URI", "http://0.0.0.0:53682/");
      cloud = startCloud();
    },
  ],
  [
    "the system keeps no secrets",
    "Secure Dropbox token storage is not available.",
    () => {
      // connect checks the storage before it opens the browser, so the user isn't asked for a
      // consent that can't be kept.
      testKeyring.isAvailable = false;
    },
  ],
  [
    "the system seals with a key that everybody knows",
    "Secure Dropbox token storage is not available.",
    () => vi.spyOn(safeStorage, "getSelectedStorageBackend").mockReturnValue("basic_text"),
  ],
])("stays disconnected when %s", async (_when, message, prepare) => {
  prepare();
  await expect(cloud.connect(dropbox)).rejects.toThrow(message);
  expect(await readProvider()).toMatchObject({ connected: false });
  expect(await readFiles(app.getPath("userData"))).toEqual({});
});

it("gives up when the browser doesn't return, and leaves the port free", async () => {
  // Only these two are faked, so the real requests below still run while the five minutes are
  // skipped.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    // Resolves when the browser would open. The timeout has been set by then, so advancing the
    // clock is sure to reach it.
    const opened = new Promise<string>((resolve) =>
      browse.mockImplementationOnce(async (address) => resolve(address)),
    );
    // The catch is attached at once, so the rejection is already handled when the timer fires.
    const failure = cloud.connect(dropbox).catch((error: Error) => error.message);
    const redirectUri = new URL(await opened).searchParams.get("redirect_uri") ?? "";
    expect((await fetch(new URL("/favicon.ico", redirectUri))).status).toBe(404);
    vi.advanceTimersByTime(300_000);
    expect(await failure).toBe("Dropbox authorization timed out.");
    await expect(fetch(redirectUri)).rejects.toThrow("fetch failed");
  } finally {
    vi.useRealTimers();
  }
});

it("uploads a large backup through dropped connections and an expired token", async () => {
  // With only Date faked, real timers keep running and setSystemTime can still move the app's
  // clock.
  vi.useFakeTimers({ toFake: ["Date"] });
  try {
    await cloud.connect(dropbox);
    const content = Buffer.alloc(17 * largePiece);
    // Each piece of 8 MiB begins with its own number, so a piece that is lost, doubled or out of
    // order would show in the comparison at the end.
    for (let piece = 0; piece < 17; piece += 1) content[piece * largePiece] = piece;
    const folder = await createTestFolder({ "All.rvbackup": content });
    const append = "POST /2/files/upload_session/append_v2";
    services.switches.once("POST /2/files/upload_session/start", { hangsUp: true });
    // The empty entry asks for no misbehaviour; the others stand for a dropped connection and a
    // server that is briefly unavailable.
    for (const misbehaviour of [{}, { hangsUp: true }, { status: 503 }]) {
      services.switches.once(append, misbehaviour);
    }
    const reported: number[] = [];
    const entry = await cloud.uploadBackupFile(
      { ...dropbox, backupFilePath: path.join(folder, "All.rvbackup") },
      ({ completedBytes }) => {
        reported.push(completedBytes / largePiece);
        // After five pieces, or 40 MiB, both clocks jump five hours, so the token expires in the
        // middle of the upload.
        if (completedBytes !== 5 * largePiece) return;
        services.clock.move(5 * 3_600_000);
        vi.setSystemTime(Date.now() + 5 * 3_600_000);
      },
    );
    expect(entry).toMatchObject({ name: "All.rvbackup", sizeBytes: content.length });
    // The set allows for a position that is reported twice. 17 pieces give 18 positions, from 0 to
    // 17.
    expect([...new Set(reported)]).toEqual(Array.from({ length: 18 }, (_, index) => index));
    const filePath = await cloud.downloadBackup(entry);
    expect((await readFile(filePath)).equals(content)).toBe(true);
  } finally {
    vi.useRealTimers();
  }
});

it("waits as long as Dropbox asks it to", async () => {
  await cloud.connect(dropbox);
  const list = "POST /2/files/list_folder";
  services.switches.once(list, { headers: { "retry-after": "1" }, status: 429 });
  const startedAt = performance.now();
  expect(await readProvider()).toMatchObject({ remoteBackupsStatus: "loaded" });
  // The header asks for one second; 995 leaves a little slack for the timer.
  expect(performance.now() - startedAt).toBeGreaterThanOrEqual(995);
  services.switches.always(list, { status: 400 });
  // A list that can't be read doesn't undo the connection.
  expect(await readProvider()).toMatchObject({ connected: true, remoteBackupsStatus: "error" });
});

it("brings no account back when a token is renewed during the disconnect", async () => {
  await cloud.connect(dropbox);
  services.clock.move(4 * 3_600_000);
  vi.spyOn(Date, "now").mockReturnValue(Date.now() + 4 * 3_600_000);
  // The slow answer keeps the renewal under way while the disconnect below runs. The snapshot is
  // left unawaited for the same reason.
  services.switches.once("POST /oauth2/token", { delayMs: 200 });
  const listed = cloud.getSnapshot();
  await cloud.disconnect(dropbox);
  await listed;
  expect(await readFiles(app.getPath("userData"))).toEqual({});
});

it("keeps the five newest downloads of the last day, and nothing of one that breaks off", async () => {
  await cloud.connect(dropbox);
  const entry = await upload("new.rvbackup", "x".repeat(1000));
  const downloads = path.join(accountFolder(), "dropbox-downloads");
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000);
  for (const hours of [1, 2, 3, 4, 5, 25]) {
    const name = `${hours}.rvbackup`;
    await writeFiles(downloads, { [name]: "" });
    await utimes(path.join(downloads, name), hoursAgo(hours), hoursAgo(hours));
  }
  await writeFile(path.join(downloads, "notes.txt"), "");
  const newest = path.basename(await cloud.downloadBackup(entry));
  // With the new download, the files of one to four hours make five. The one of five hours is the
  // sixth and goes, the one of 25 hours is too old, and notes.txt is no backup and is left alone.
  const kept = ["1.rvbackup", newest, "2.rvbackup", "3.rvbackup", "4.rvbackup", "notes.txt"];
  expect((await readdir(downloads)).sort()).toEqual(kept.sort());
  // Delivers some bytes before it fails, so that a partly written file has to be removed.
  const broken = new ReadableStream({
    pull(controller) {
      controller.enqueue(Buffer.from("half"));
      controller.error(new Error("The connection is gone."));
    },
  });
  vi.spyOn(globalThis, "fetch").mockResolvedValueOnce(new Response(broken));
  await expect(cloud.downloadBackup(entry)).rejects.toThrow("The connection is gone.");
  expect((await readdir(downloads)).sort()).toEqual(kept.sort());
});

it("knows no other provider", async () => {
  // The cast gets an unknown provider past the type check.
  const other = { providerId: "other" } as never;
  for (const operation of [cloud.connect(other), cloud.disconnect(other)]) {
    await expect(operation).rejects.toThrow("Unsupported cloud backup provider: other");
  }
});
