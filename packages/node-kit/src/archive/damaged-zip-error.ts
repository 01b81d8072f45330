/** In place of what the reader says about signatures and records. */
export class DamagedZipError extends Error {
  /** Completes a sentence that says what failed. */
  readonly reason = "it is damaged or not a ZIP archive";

  constructor(cause: unknown) {
    super("The file is damaged or not a ZIP archive.", { cause });
  }
}
