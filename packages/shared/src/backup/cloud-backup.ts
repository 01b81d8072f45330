/**
 * Types for backups kept with a cloud provider. Requests, listed backups and provider snapshots
 * all build on one base that holds the provider's id, so a remote path doesn't travel without it.
 * A listed backup is itself a valid remote file request.
 */
export type CloudBackupProviderId = "dropbox";

export interface CloudBackupProviderRequest {
  providerId: CloudBackupProviderId;
}

export interface CloudBackupRemoteFileRequest extends CloudBackupProviderRequest {
  remotePath: string;
}

export interface CloudBackupUploadRequest extends CloudBackupProviderRequest {
  backupFilePath: string;
}

export interface CloudBackupUploadProgress {
  completedBytes: number;
  totalBytes: number;
}

/** One backup in the cloud account. */
export interface CloudBackupRemoteEntry extends CloudBackupRemoteFileRequest {
  clientModifiedAt: string | null;
  name: string;
  serverModifiedAt: string | null;
  sizeBytes: number;
}

export interface CloudBackupProviderSnapshot extends CloudBackupProviderRequest {
  accountDisplayName: string | null;
  configured: boolean;
  connected: boolean;
  label: string;
  lastConnectedAt: string | null;
  redirectUri: string | null;
  remoteBackups: CloudBackupRemoteEntry[];
  /**
   * An empty `remoteBackups` alone doesn't tell whether the account has none or the list couldn't
   * be had.
   */
  remoteBackupsStatus: "unavailable" | "loaded" | "error";
  scopes: string[];
  status: "notConfigured" | "connected" | "disconnected";
}

export interface CloudBackupSnapshot {
  providers: CloudBackupProviderSnapshot[];
}
