/*
 * Puts the cloud backup service together from its Dropbox provider, the provider's configuration
 * and an account file that uses the given secret storage. Every call builds a new configuration
 * and new objects, so nothing in memory is shared between two results.
 */
import type { SecretStorage } from "../security/secret-storage.ts";
import { DesktopCloudBackupService } from "./cloud-backup-service.ts";
import { DesktopDropboxCloudBackupAccountFile } from "./dropbox-account-file.ts";
import { DesktopDropboxCloudBackupService } from "./dropbox-cloud-backup-service.ts";
import { createDesktopDropboxCloudBackupConfiguration } from "./dropbox-configuration.ts";

export function createDesktopCloudBackupService(
  secretStorage: SecretStorage,
): DesktopCloudBackupService {
  return new DesktopCloudBackupService(
    new DesktopDropboxCloudBackupService(
      createDesktopDropboxCloudBackupConfiguration(),
      new DesktopDropboxCloudBackupAccountFile(secretStorage),
    ),
  );
}
