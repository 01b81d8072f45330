/*
 * Sends POST requests to the two Dropbox hosts, one for questions in JSON and one for file
 * contents, each with a bearer token asked for just before. Both ways end in the same fetch
 * function and hand back its answer unchecked, so callers must look at the status.
 */
import type { DropboxAccess } from "./dropbox-access.ts";
import type { DesktopDropboxCloudBackupConfiguration } from "./dropbox-configuration.ts";
import {
  type DropboxRequestOptions,
  dropboxContentTimeoutMilliseconds,
  fetchDropbox,
} from "./fetch-dropbox.ts";

/** Asks Dropbox in the user's name. */
export class DropboxClient {
  constructor(
    private readonly configuration: DesktopDropboxCloudBackupConfiguration,
    private readonly access: DropboxAccess,
  ) {}

  async ask(pathname: string, question: object, options: DropboxRequestOptions): Promise<Response> {
    const headers = {
      authorization: await this.createAuthorization(),
      "content-type": "application/json",
    };
    const address = this.configuration.apiUrl + pathname;
    return fetchDropbox(address, { body: JSON.stringify(question), headers }, options);
  }

  /** For the contents of files. */
  async transfer(
    pathname: string,
    argument: object,
    options: DropboxRequestOptions,
    content?: Blob,
  ): Promise<Response> {
    const headers = {
      authorization: await this.createAuthorization(),
      ...(content && { "content-type": "application/octet-stream" }),
      "dropbox-api-arg": toHeaderJson(argument),
    };
    // The options come last, so a caller's own timeout replaces the long one for contents.
    return fetchDropbox(
      this.configuration.contentUrl + pathname,
      { body: content, headers },
      { timeoutMilliseconds: dropboxContentTimeoutMilliseconds, ...options },
    );
  }

  private async createAuthorization(): Promise<string> {
    return `Bearer ${await this.access.getAccessToken()}`;
  }
}

/** Headers take ASCII alone. */
function toHeaderJson(value: object): string {
  return JSON.stringify(value).replace(
    /[\u007f-\uffff]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );
}
