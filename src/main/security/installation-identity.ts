/*
 * Keeps the key pair and random id by which this installation is known. The service reads the
 * stored record, replaces it if it is missing or its private key can't be parsed, and writes only
 * when the fingerprint differs from the stored one. Calls share one load, and callers that don't
 * need the keys can ask for a shorter view.
 */
import { createHash, createPrivateKey, generateKeyPairSync, randomUUID } from "node:crypto";
import { SecretRecordFile } from "./secret-record-file.ts";
import type { SecretStorage } from "./secret-storage.ts";

/**
 * The record type is derived from this list, which is also handed to the file, so both name the
 * same members.
 */
const memberNames = [
  "createdAt",
  "installationId",
  "privateKeyPem",
  "publicKeyFingerprint",
  "publicKeyPem",
] as const;

export type DesktopIdentityRecord = Record<(typeof memberNames)[number], string>;

export type DesktopInstallationIdentity = Pick<
  DesktopIdentityRecord,
  "createdAt" | "installationId" | "publicKeyFingerprint"
>;

export class DesktopIdentityFile extends SecretRecordFile<keyof DesktopIdentityRecord> {
  constructor(secretStorage: SecretStorage) {
    super("retrovane-desktop-identity.json", memberNames, ["privateKeyPem"], secretStorage);
  }
}

/** Who this installation is to the maker's services, from its first start on. */
export class DesktopInstallationIdentityService {
  /**
   * Holds the promise, not the record, so calls that overlap on a first start wait for one load
   * instead of each making a key pair.
   */
  private identity?: Promise<DesktopIdentityRecord>;

  constructor(private readonly file: DesktopIdentityFile) {}

  /** Loaded once; after a failure the next call tries again. */
  getIdentityRecord(): Promise<DesktopIdentityRecord> {
    if (!this.identity) {
      this.identity = this.loadIdentityRecord();
      // Runs only after this method has returned, so the current caller still gets the rejected
      // promise.
      this.identity.catch(() => {
        this.identity = undefined;
      });
    }
    return this.identity;
  }

  /**
   * Copies three members by name, so the private key doesn't leave with them.
   */
  async getInstallationIdentity(): Promise<DesktopInstallationIdentity> {
    const { createdAt, installationId, publicKeyFingerprint } = await this.getIdentityRecord();
    return { createdAt, installationId, publicKeyFingerprint };
  }

  private async loadIdentityRecord(): Promise<DesktopIdentityRecord> {
    // A failed read rejects here, before a new identity could overwrite one that is just out of
    // reach for now.
    const stored = await this.file.read();
    const record =
      stored && isPrivateKey(stored.privateKeyPem)
        ? normalizeDesktopIdentityRecord(stored)
        : createDesktopIdentityRecord();
    // One test covers three cases: a new record and a corrected fingerprint differ and are
    // written, an unchanged record is not. The write is awaited, so a new identity isn't handed
    // out before it is stored.
    if (record.publicKeyFingerprint !== stored?.publicKeyFingerprint) await this.file.write(record);
    return record;
  }
}

export function createDesktopIdentityRecord(): DesktopIdentityRecord {
  const { privateKey, publicKey } = generateKeyPairSync("ec", { namedCurve: "prime256v1" });
  const publicKeyPem = publicKey.export({ format: "pem", type: "spki" }).toString();
  return {
    createdAt: new Date().toISOString(),
    installationId: randomUUID(),
    privateKeyPem: privateKey.export({ format: "pem", type: "pkcs8" }).toString(),
    publicKeyFingerprint: createDesktopPublicKeyFingerprint(publicKeyPem),
    publicKeyPem,
  };
}

export function normalizeDesktopIdentityRecord(
  record: DesktopIdentityRecord,
): DesktopIdentityRecord {
  const publicKeyFingerprint = createDesktopPublicKeyFingerprint(record.publicKeyPem);
  return { ...record, publicKeyFingerprint };
}

/** With a damaged one, no request could ever be signed again. */
function isPrivateKey(pem: string): boolean {
  try {
    createPrivateKey(pem);
    return true;
  } catch {
    return false;
  }
}

export function createDesktopPublicKeyFingerprint(publicKeyPem: string): string {
  // Leaves only the base64 text of the DER key, so other line breaks in the PEM give the same
  // fingerprint.
  const base64 = publicKeyPem.replace(/-----(BEGIN|END) PUBLIC KEY-----|\s/g, "");
  return createHash("sha256").update(Buffer.from(base64, "base64")).digest("hex");
}
