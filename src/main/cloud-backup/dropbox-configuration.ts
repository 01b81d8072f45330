/** For the build: the key of installed programs that no variable names another one for. */
declare const __BUNDLED_DROPBOX_APP_KEY__: string | undefined;

const bundledAppKey =
  typeof __BUNDLED_DROPBOX_APP_KEY__ === "undefined" ? undefined : __BUNDLED_DROPBOX_APP_KEY__;

export interface DesktopDropboxCloudBackupConfiguration {
  /** Names this application to Dropbox. Without one there are no backups there. */
  appKey: string | undefined;
  /** Where the browser returns to once the user has decided. */
  redirectUri: string;
  scopes: readonly string[];
  apiUrl: string;
  contentUrl: string;
  webUrl: string;
}

export function createDesktopDropboxCloudBackupConfiguration(): DesktopDropboxCloudBackupConfiguration {
  return {
    appKey:
      readOptionalEnvironmentString("RETROVANE_DROPBOX_APP_KEY") ??
      readOptionalEnvironmentString("DROPBOX_APP_KEY") ??
      (bundledAppKey || undefined),
    redirectUri:
      readOptionalEnvironmentString("RETROVANE_DROPBOX_REDIRECT_URI") ??
      "http://127.0.0.1:53682/dropbox/oauth/callback",
    scopes: [
      "account_info.read",
      "files.content.read",
      "files.content.write",
      "files.metadata.read",
    ],
    apiUrl:
      readOptionalEnvironmentString("RETROVANE_DROPBOX_API_URL") ?? "https://api.dropboxapi.com",
    contentUrl:
      readOptionalEnvironmentString("RETROVANE_DROPBOX_CONTENT_URL") ??
      "https://content.dropboxapi.com",
    webUrl: readOptionalEnvironmentString("RETROVANE_DROPBOX_WEB_URL") ?? "https://www.dropbox.com",
  };
}

function readOptionalEnvironmentString(name: string): string | undefined {
  return process.env[name]?.trim() || undefined;
}
