/*
 * Passes each cloud backup request on to the provider that its providerId names. Connecting,
 * disconnecting and deleting answer with a snapshot of all providers, while an upload answers with
 * the new entry and a download with the path of the local file.
 */
import type {
  CloudBackupProviderRequest,
  CloudBackupRemoteEntry,
  CloudBackupRemoteFileRequest,
  CloudBackupSnapshot,
  CloudBackupUploadRequest,
} from "@retrovane/shared/backup";
import type { DesktopDropboxCloudBackupService } from "./dropbox-cloud-backup-service.ts";
import type { ReportUploadProgress } from "./dropbox-upload.ts";

/**
 * Backups in an account that the user has elsewhere, where they stay until the user deletes them. So
 * far there is one kind of account.
 */
export class DesktopCloudBackupService {
  constructor(private readonly dropbox: DesktopDropboxCloudBackupService) {}

  async getSnapshot(): Promise<CloudBackupSnapshot> {
    return { providers: [await this.dropbox.getSnapshot()] };
  }

  async connect(request: CloudBackupProviderRequest): Promise<CloudBackupSnapshot> {
    await this.findProvider(request).connect();
    // Read after the change, so that the caller sees the state that came of it.
    return this.getSnapshot();
  }

  async disconnect(request: CloudBackupProviderRequest): Promise<CloudBackupSnapshot> {
    await this.findProvider(request).disconnect();
    return this.getSnapshot();
  }

  async uploadBackupFile(
    request: CloudBackupUploadRequest,
    onProgress?: ReportUploadProgress,
  ): Promise<CloudBackupRemoteEntry> {
    return this.findProvider(request).uploadBackupFile(request.backupFilePath, onProgress);
  }

  async downloadBackup(request: CloudBackupRemoteFileRequest): Promise<string> {
    return this.findProvider(request).downloadBackup(request.remotePath);
  }

  async deleteBackup(request: CloudBackupRemoteFileRequest): Promise<CloudBackupSnapshot> {
    await this.findProvider(request).deleteBackup(request.remotePath);
    return this.getSnapshot();
  }

  /**
   * Throws before a provider is touched. The calling methods are async, so their callers get a
   * rejected promise and not a synchronous throw.
   */
  private findProvider({ providerId }: CloudBackupProviderRequest) {
    if (providerId === "dropbox") return this.dropbox;
    throw new Error(`Unsupported cloud backup provider: ${providerId}`);
  }
}
