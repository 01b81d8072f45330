/** How far one transfer through the file relay has come. */
export interface NetplayTransferProgress {
  bytesComplete: number;
  bytesTotal: number;
  /** The chunk that was moved last; null before the first and after the last. */
  chunkIndex: number | null;
  /** From 0 to 1. */
  percentComplete: number;
  phase: "validating" | "uploading" | "downloading" | "complete" | "failed";
  /** The proposed game that a lobby's transfer belongs to. */
  proposalId?: string;
  purpose: "state-snapshot" | "temporary-rom";
  role: "upload" | "download";
  transferId: string;
}
