/*
 * Encrypts and decrypts texts with a single key that is fetched from the keyring on first use and
 * then shared by all calls. The nonce and the tag travel with each encrypted text, so nothing but
 * the key has to be remembered.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { SafeStorage } from "electron";
import { keyring } from "./keyring.ts";

const algorithm = "aes-256-gcm";
const keyLength = 32;
const nonceLength = 12;
const tagLength = 16;

let key: Promise<Buffer> | undefined;

/** One random key lies in the system's keyring; what it encrypts may lie anywhere. */
export const safeStorage: Pick<
  SafeStorage,
  | "isAsyncEncryptionAvailable"
  | "encryptStringAsync"
  | "decryptStringAsync"
  | "getSelectedStorageBackend"
> = {
  getSelectedStorageBackend: () => "gnome_libsecret",

  isAsyncEncryptionAvailable: () =>
    findKey().then(
      () => true,
      () => false,
    ),

  async encryptStringAsync(text) {
    // New for each text, since GCM must not use a nonce twice under one key.
    const nonce = randomBytes(nonceLength);
    const cipher = createCipheriv(algorithm, await findKey(), nonce);
    const encrypted = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
    // The order that decryption expects: nonce in bytes 0 to 11, tag in 12 to 27, the text from
    // 28.
    return Buffer.concat([nonce, cipher.getAuthTag(), encrypted]);
  },

  async decryptStringAsync(encrypted) {
    const nonce = encrypted.subarray(0, nonceLength);
    const tagEnd = nonceLength + tagLength;
    const decipher = createDecipheriv(algorithm, await findKey(), nonce);
    decipher.setAuthTag(encrypted.subarray(nonceLength, tagEnd));
    const text = decipher.update(encrypted.subarray(tagEnd), undefined, "utf8");
    // The tag is checked in final, which throws if anything was changed, so no altered text is
    // returned.
    return { result: text + decipher.final("utf8"), shouldReEncrypt: false };
  },
};

/** Asks the keyring once; again only after a failure, such as a password that wasn't given. */
function findKey(): Promise<Buffer> {
  if (!key) {
    // The promise itself is kept, so calls that come while it loads share it rather than each
    // storing a key.
    key = loadKey();
    key.catch(() => {
      key = undefined;
    });
  }
  return key;
}

async function loadKey(): Promise<Buffer> {
  // Only null leads to a new key. A locked keyring makes find reject, and the old key stays.
  if ((await keyring.find()) === null) {
    await keyring.store(randomBytes(keyLength).toString("base64"));
  }
  const found = Buffer.from((await keyring.find()) ?? "", "base64");
  if (found.length !== keyLength) throw new Error("The keyring holds no key.");
  return found;
}
