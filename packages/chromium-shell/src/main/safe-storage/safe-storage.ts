import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { SafeStorage } from "electron";
import { keyring } from "./keyring.ts";

const algorithm = "aes-256-gcm";
const keyLength = 32;
const nonceLength = 12;
const tagLength = 16;

let knownKey: Buffer | undefined;

/** One random key lies in the system's keyring; what it encrypts may lie anywhere. */
export const safeStorage: Pick<
  SafeStorage,
  "isEncryptionAvailable" | "encryptString" | "decryptString"
> = {
  isEncryptionAvailable: () => findKey() !== null,

  encryptString(text) {
    const nonce = randomBytes(nonceLength);
    const cipher = createCipheriv(algorithm, requireKey(), nonce);
    const encrypted = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
    return Buffer.concat([nonce, cipher.getAuthTag(), encrypted]);
  },

  decryptString(encrypted) {
    const nonce = encrypted.subarray(0, nonceLength);
    const tagEnd = nonceLength + tagLength;
    const decipher = createDecipheriv(algorithm, requireKey(), nonce);
    decipher.setAuthTag(encrypted.subarray(nonceLength, tagEnd));
    return decipher.update(encrypted.subarray(tagEnd), undefined, "utf8") + decipher.final("utf8");
  },
};

function findKey(): Buffer | null {
  if (!knownKey) {
    if (!keyring.has()) keyring.store(randomBytes(keyLength).toString("base64"));
    const key = Buffer.from(keyring.read(), "base64");
    if (key.length !== keyLength) return null;
    knownKey = key;
  }
  return knownKey;
}

function requireKey(): Buffer {
  const key = findKey();
  if (!key) throw new Error("Encryption is not available.");
  return key;
}
