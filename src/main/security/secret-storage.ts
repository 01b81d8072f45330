import { safeStorage } from "electron";

const protectedMark = "protected:";

/** The system's own protection for secrets, by way of the user's keyring. */
export class SecretStorage {
  #open = () => {};
  readonly #opened = new Promise<void>((resolve) => {
    this.#open = resolve;
  });

  /**
   * Until this is called, everybody waits who has a secret to store or to read: the keyring may ask
   * for a password, which must not stand between the user and the window.
   */
  open(): void {
    this.#open();
  }

  async isAvailable(): Promise<boolean> {
    await this.#opened;
    return safeStorage.isAsyncEncryptionAvailable();
  }

  /** Some Linux systems seal with a key that everybody knows. */
  async isPrivate(): Promise<boolean> {
    if (!(await this.isAvailable())) return false;
    return process.platform !== "linux" || safeStorage.getSelectedStorageBackend() !== "basic_text";
  }

  async protect(secret: string): Promise<string> {
    return protectedMark + (await this.seal(secret));
  }

  /** Gives Base64. */
  async seal(secret: string): Promise<string> {
    return (await safeStorage.encryptStringAsync(secret)).toString("base64");
  }

  isProtected(stored: string): boolean {
    return stored.startsWith(protectedMark);
  }

  /** Null when the system's key doesn't open it. Fails while that key can't be had. */
  async reveal(stored: string): Promise<string | null> {
    return this.isProtected(stored) ? this.unseal(stored.slice(protectedMark.length)) : stored;
  }

  /** Like `reveal`, of what `seal` gave. */
  async unseal(sealed: string): Promise<string | null> {
    if (await this.isAvailable()) {
      const secret = await this.decrypt(sealed);
      // The key may be out of reach for a moment. Only one that opens its own seal is another key.
      if (secret !== null || (await this.canSeal())) return secret;
    }
    throw new Error("Your system's password store is locked. Unlock it, then try again.");
  }

  private decrypt(sealed: string): Promise<string | null> {
    return safeStorage.decryptStringAsync(Buffer.from(sealed, "base64")).then(
      ({ result }) => result,
      () => null,
    );
  }

  private async canSeal(): Promise<boolean> {
    const text = "sealed";
    const sealed = await this.seal(text).catch(() => null);
    return sealed !== null && (await this.decrypt(sealed)) === text;
  }
}
