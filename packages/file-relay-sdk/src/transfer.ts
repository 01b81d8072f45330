import type { FileRelayChunkPlan } from "./chunk-plan.ts";

/** Lets one player send or fetch one file. The token is a credential. */
export interface FileRelayTransferGrant extends FileRelayChunkPlan {
  relayUrl: string;
  role: "upload" | "download";
  sha256: string;
  token: string;
  transferId: string;
}

export interface FileRelayTransferStatus extends FileRelayChunkPlan {
  failureReason?: string;
  sha256: string;
  /**
   * "ready", "downloading" and "complete": all of it is there. "cancelled", "expired" and "failed":
   * it will never be. Anything else: not yet.
   */
  status: string;
  transferId: string;
}
