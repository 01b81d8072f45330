import path from "node:path";
import {
  createBackupFilePath,
  readJsonFileWithBackup,
  writeFileAtomically,
} from "@retrovane/node-kit/atomic-file";
import { explainFailure } from "@retrovane/node-kit/system-reason";
import { app } from "electron";
import { isRecord } from "../settings/members.ts";
import type { SecretStorage } from "./secret-storage.ts";

const ownerOnly = 0o600;

/** A record of texts for this user alone, some of them protected by the system where it can. */
export class SecretRecordFile<Name extends string> {
  constructor(
    private readonly fileName: string,
    private readonly names: readonly Name[],
    private readonly secretNames: readonly Name[],
    private readonly secretStorage: SecretStorage,
  ) {}

  get filePath(): string {
    return path.join(app.getPath("userData"), this.fileName);
  }

  /** Null when there is no whole record. Fails when it can't be read for now. */
  async read(): Promise<Record<Name, string> | null> {
    const stored = await readJsonFileWithBackup(this.filePath).catch((error) => {
      throw explainFailure(error, "Retrovane's data folder can't be read");
    });
    if (!this.isWhole(stored)) return null;
    const record = {} as Record<Name, string>;
    for (const name of this.names) {
      const text = this.secretNames.includes(name)
        ? await this.secretStorage.reveal(stored[name])
        : stored[name];
      if (!text) return null;
      record[name] = text;
    }
    const isProtected = this.secretNames.every((name) =>
      this.secretStorage.isProtected(stored[name]),
    );
    if (!isProtected && (await this.secretStorage.isAvailable())) {
      await this.write(record).catch((error) =>
        console.warn(`The secrets in ${this.fileName} can't be protected yet.`, error),
      );
    }
    return record;
  }

  async write(record: Record<Name, string>): Promise<void> {
    const stored = { ...record };
    if (await this.secretStorage.isAvailable()) {
      for (const name of this.secretNames) {
        stored[name] = await this.secretStorage.protect(record[name]);
      }
    }
    const content = JSON.stringify(stored, null, 2);
    // The backup first: while it still holds a clear secret, so does the file, and the next read mends both.
    try {
      for (const filePath of [createBackupFilePath(this.filePath), this.filePath]) {
        await writeFileAtomically(filePath, content, { backup: false, mode: ownerOnly });
      }
    } catch (error) {
      throw explainFailure(error as Error, "Retrovane's data folder can't be written to");
    }
  }

  private isWhole(stored: unknown): stored is Record<Name, string> {
    return (
      isRecord(stored) &&
      this.names.every((name) => typeof stored[name] === "string" && stored[name] !== "")
    );
  }
}
