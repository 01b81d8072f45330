/*
 * Offers the backups of the connected Dropbox account to the rest of the application: their state,
 * list, upload, download and removal. One access object serves connecting, disconnecting and the
 * client, so requests use the tokens of the same account file. Answers are checked for their
 * status first and then read through schemas that turn odd members into null or a default, so one
 * strange entry doesn't spoil a whole list.
 */
import path from "node:path";
import type { CloudBackupProviderSnapshot, CloudBackupRemoteEntry } from "@retrovane/shared/backup";
import * as v from "valibot";
import { isBackupFileName } from "../library/backups/backup-export-service.ts";
import { DownloadedBackups } from "./downloaded-backups.ts";
import { DropboxAccess } from "./dropbox-access.ts";
import type { DesktopDropboxCloudBackupAccountFile } from "./dropbox-account-file.ts";
import { DropboxClient } from "./dropbox-client.ts";
import type { DesktopDropboxCloudBackupConfiguration } from "./dropbox-configuration.ts";
import { createRemoteEntryFromMetadata, fileMetadata } from "./dropbox-metadata.ts";
import { type ReportUploadProgress, uploadToDropbox } from "./dropbox-upload.ts";
import {
  answeredText,
  createDropboxResponseError,
  dropboxRetryCount,
  readDropboxAnswer,
} from "./fetch-dropbox.ts";

/**
 * The literal tag makes anything but a file fail this schema, and the fallback in the list then
 * turns it into null.
 */
const listedFile = v.object({ ".tag": v.literal("file"), ...fileMetadata.entries });
const listAnswer = v.object({
  cursor: answeredText,
  /** Null for a folder. */
  entries: v.fallback(v.array(v.fallback(v.nullable(listedFile), null)), []),
  has_more: v.fallback(v.boolean(), false),
});

/** Backups in the folder that Dropbox keeps for this application. */
export class DesktopDropboxCloudBackupService {
  private readonly access: DropboxAccess;
  private readonly client: DropboxClient;
  private readonly downloads = new DownloadedBackups();

  constructor(
    private readonly configuration: DesktopDropboxCloudBackupConfiguration,
    private readonly accountFile: DesktopDropboxCloudBackupAccountFile,
  ) {
    this.access = new DropboxAccess(configuration, accountFile);
    this.client = new DropboxClient(configuration, this.access);
  }

  /** Asks Dropbox anew each time. */
  async getSnapshot(): Promise<CloudBackupProviderSnapshot> {
    const { appKey, redirectUri, scopes } = this.configuration;
    const configured = appKey !== undefined;
    const account = await this.accountFile.readAccountSnapshot();
    // A stored account alone doesn't count as connected: without an app key the status is
    // notConfigured, though the account's name and time are still given.
    const connected = configured && account !== undefined;
    // A failed listing becomes undefined, which stays apart from an empty list: the first is
    // reported as "error", the second as "loaded". The snapshot itself doesn't fail for it.
    const remoteBackups = connected ? await this.listBackups().catch(() => undefined) : [];
    return {
      accountDisplayName: account?.accountDisplayName ?? null,
      configured,
      connected,
      label: "Dropbox",
      lastConnectedAt: account?.connectedAt ?? null,
      providerId: "dropbox",
      redirectUri: configured ? redirectUri : null,
      remoteBackups: remoteBackups ?? [],
      remoteBackupsStatus: !connected ? "unavailable" : remoteBackups ? "loaded" : "error",
      scopes: [...scopes],
      status: !configured ? "notConfigured" : connected ? "connected" : "disconnected",
    };
  }

  connect(): Promise<void> {
    return this.access.connect();
  }

  disconnect(): Promise<void> {
    return this.access.disconnect();
  }

  /** The newest first. */
  async listBackups(): Promise<CloudBackupRemoteEntry[]> {
    let answer = await this.askForList("/2/files/list_folder", {
      include_deleted: false,
      include_has_explicit_shared_members: false,
      include_media_info: false,
      include_mounted_folders: false,
      include_non_downloadable_files: false,
      path: "",
      recursive: false,
    });
    const listed = [...answer.entries];
    // Both are needed to go on. An answer that promises more but has no cursor ends the list with
    // what has come so far.
    while (answer.has_more && answer.cursor) {
      const { cursor } = answer;
      answer = await this.askForList("/2/files/list_folder/continue", { cursor });
      listed.push(...answer.entries);
    }
    // What is no file or no backup is null by now and falls out as an empty array. The times are
    // compared as text, so "2024-05-02T…" comes before "2024-05-01T…", and entries without a time
    // end up last.
    return listed
      .flatMap((file) => (file && createRemoteEntryFromMetadata(file)) ?? [])
      .sort((a, b) => (b.serverModifiedAt ?? "").localeCompare(a.serverModifiedAt ?? ""));
  }

  async uploadBackupFile(
    filePath: string,
    onProgress: ReportUploadProgress = () => {},
  ): Promise<CloudBackupRemoteEntry> {
    // Checked before anything is sent, since the listing leaves out other names and such a file
    // would never show up there.
    if (!isBackupFileName(path.basename(filePath))) {
      throw new Error("Only .rvbackup files can be uploaded to Dropbox.");
    }
    return uploadToDropbox(this.client, filePath, onProgress);
  }

  /** Gives the path of a copy, which nobody has verified yet. */
  async downloadBackup(remotePath: string): Promise<string> {
    const operation = "Dropbox backup download";
    const response = await this.client.transfer(
      "/2/files/download",
      { path: remotePath },
      { operation, retries: dropboxRetryCount },
    );
    if (!response.ok) throw await createDropboxResponseError(operation, response);
    // A successful answer may still lack a body, and there would be nothing to store.
    if (!response.body) throw new Error(`${operation} did not return a response body.`);
    // Without the header this is 0, because Number(null) is 0, so 0 can also mean that the length
    // is unknown.
    const byteLength = Number(response.headers.get("content-length"));
    return this.downloads.add(remotePath, response.body, byteLength);
  }

  async deleteBackup(remotePath: string): Promise<void> {
    const operation = "Dropbox backup delete";
    // No retries are given, so the request is sent once and a failure reaches the caller at once.
    const response = await this.client.ask(
      "/2/files/delete_v2",
      { path: remotePath },
      { operation },
    );
    if (!response.ok) throw await createDropboxResponseError(operation, response);
  }

  private async askForList(
    pathname: string,
    question: object,
  ): Promise<v.InferOutput<typeof listAnswer>> {
    const operation = "Dropbox backup list";
    const response = await this.client.ask(pathname, question, {
      operation,
      retries: dropboxRetryCount,
    });
    if (!response.ok) throw await createDropboxResponseError(operation, response);
    return readDropboxAnswer(response, listAnswer);
  }
}
