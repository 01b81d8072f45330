import { createHash } from "node:crypto";

/** Stands for an id in reports: the same for the same id, which can't be read from it. */
export function hashIdentifier(id: string | null | undefined): string | null {
  return id ? createHash("sha256").update(id).digest("hex").slice(0, 16) : null;
}
