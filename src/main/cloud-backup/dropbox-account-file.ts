/*
 * Keeps a single Dropbox account in a JSON file under the user data folder, with both tokens
 * sealed by the secret storage and the other members in clear. Reading goes through one check that
 * turns a missing, unreadable or malformed record into undefined. Writing seals the tokens first
 * and then joins a queue in which saving, renewing and clearing run one at a time. The connection
 * time is stored beside the tokens and tells one connection from the next when tokens are renewed.
 */
import { rm } from "node:fs/promises";
import path from "node:path";
import {
  createBackupFilePath,
  readJsonFileWithBackup,
  writeJsonFileAtomically,
} from "@retrovane/node-kit/atomic-file";
import { app } from "electron";
import { finishBeforeEnd } from "../persistence/json-record-file.ts";
import type { SecretStorage } from "../security/secret-storage.ts";
import { hasMembers, isOneOf, isText, isTextOrNull } from "../settings/members.ts";

interface DropboxAccountRecord {
  accessTokenEncryptedBase64: string;
  accessTokenExpiresAt: string | null;
  accountDisplayName: string | null;
  accountId: string | null;
  connectedAt: string;
  providerId: "dropbox";
  refreshTokenEncryptedBase64: string | null;
  schemaVersion: 1;
}

export type DropboxAccountSnapshot = Pick<
  DropboxAccountRecord,
  "accountDisplayName" | "accountId" | "connectedAt"
>;

/** Tokens in clear, which never leave the memory. */
export interface DropboxTokenSnapshot extends DropboxAccountSnapshot {
  accessToken: string;
  /** Null when Dropbox gave no lifetime. */
  accessTokenExpiresAt: string | null;
  refreshToken: string | null;
}

/** The connected account. Its tokens are sealed by the user's keyring, or there is none. */
export class DesktopDropboxCloudBackupAccountFile {
  /**
   * The tail of the queue of changes. Reads from outside don't wait for it, so they see whatever
   * the file holds at that moment.
   */
  #changes: Promise<unknown> = Promise.resolve();

  constructor(private readonly secretStorage: SecretStorage) {}

  get filePath(): string {
    return path.join(app.getPath("userData"), "cloud-backups", "dropbox-account.json");
  }

  /** Fails where the system has no place for secrets. */
  async requireSecretStorage(): Promise<void> {
    if (!(await this.secretStorage.isPrivate())) {
      throw new Error("Secure Dropbox token storage is not available.");
    }
  }

  /** Never fails, and needs no keyring. */
  async readAccountSnapshot(): Promise<DropboxAccountSnapshot | undefined> {
    const record = await this.readRecord();
    if (!record) return undefined;
    // Picked one by one, so that the sealed tokens don't leave with the rest of the record.
    const { accountDisplayName, accountId, connectedAt } = record;
    return { accountDisplayName, accountId, connectedAt };
  }

  async readTokenSnapshot(): Promise<DropboxTokenSnapshot | undefined> {
    const record = await this.readRecord();
    if (!record) return undefined;
    // Asked only once a record exists: without an account the answer is undefined, even where no
    // secrets can be kept.
    await this.requireSecretStorage();
    const { accessTokenEncryptedBase64, refreshTokenEncryptedBase64, ...account } = record;
    // A null refresh token passes through the && as null, so nothing is unsealed for it.
    return {
      accessToken: await this.decryptToken(accessTokenEncryptedBase64),
      accessTokenExpiresAt: account.accessTokenExpiresAt,
      accountDisplayName: account.accountDisplayName,
      accountId: account.accountId,
      connectedAt: account.connectedAt,
      refreshToken:
        refreshTokenEncryptedBase64 && (await this.decryptToken(refreshTokenEncryptedBase64)),
    };
  }

  async writeTokenSnapshot(tokens: DropboxTokenSnapshot): Promise<void> {
    // Sealed before the turn begins, so a keyring that fails leaves both the file and the queue
    // untouched.
    const record = await this.createRecord(tokens);
    await this.changeInTurn(() => writeJsonFileAtomically(this.filePath, record));
  }

  /** Only of the account that is still connected. */
  async renewTokens(tokens: DropboxTokenSnapshot): Promise<void> {
    const record = await this.createRecord(tokens);
    await this.changeInTurn(async () => {
      // Read within the turn, so that it sees what earlier changes left. If the tokens belong to a
      // connection made at 10:00 and the file now holds one of 10:05, the times differ and the
      // tokens are dropped. After a clear there is no record, undefined differs too, and nothing
      // is written.
      const current = await this.readRecord();
      if (current?.connectedAt !== tokens.connectedAt) return;
      await writeJsonFileAtomically(this.filePath, record);
    });
  }

  async clear(): Promise<void> {
    await this.changeInTurn(async () => {
      // The copy first: alone, it would count again.
      for (const filePath of [createBackupFilePath(this.filePath), this.filePath]) {
        // With force a file that is already gone is no failure, so clearing twice succeeds.
        await rm(filePath, { force: true });
      }
    });
  }

  private async readRecord(): Promise<DropboxAccountRecord | undefined> {
    const stored = await readJsonFileWithBackup(this.filePath).catch(() => undefined);
    return isDropboxAccountRecord(stored) ? stored : undefined;
  }

  private async createRecord(tokens: DropboxTokenSnapshot): Promise<DropboxAccountRecord> {
    await this.requireSecretStorage();
    const { accessToken, refreshToken } = tokens;
    return {
      accessTokenEncryptedBase64: await this.secretStorage.seal(accessToken),
      accessTokenExpiresAt: tokens.accessTokenExpiresAt,
      accountDisplayName: tokens.accountDisplayName,
      accountId: tokens.accountId,
      connectedAt: tokens.connectedAt,
      providerId: "dropbox",
      refreshTokenEncryptedBase64: refreshToken && (await this.secretStorage.seal(refreshToken)),
      schemaVersion: 1,
    };
  }

  private async decryptToken(sealed: string): Promise<string> {
    const token = await this.secretStorage.unseal(sealed);
    // Null is how the storage answers for a token it can't open. Callers expect a text, so it
    // becomes a failure here.
    if (token === null) throw new Error("Dropbox was connected with another keyring.");
    return token;
  }

  /** One after the other, so that no renewed token comes back after a disconnect. */
  private changeInTurn(change: () => Promise<void>): Promise<void> {
    const changed = this.#changes.then(change);
    this.#changes = finishBeforeEnd(changed);
    // The caller gets the change itself, so a failed write reaches whoever asked for it.
    return changed;
  }
}

function isDropboxAccountRecord(stored: unknown): stored is DropboxAccountRecord {
  // A record with another provider or schema version fails here and is read as no account.
  return hasMembers<DropboxAccountRecord>(stored, {
    accessTokenEncryptedBase64: isText,
    accessTokenExpiresAt: isTextOrNull,
    accountDisplayName: isTextOrNull,
    accountId: isTextOrNull,
    connectedAt: isText,
    providerId: isOneOf("dropbox"),
    refreshTokenEncryptedBase64: isTextOrNull,
    schemaVersion: isOneOf(1),
  });
}
