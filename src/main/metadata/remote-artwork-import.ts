/*
 * Downloads a cover and hands its bytes to the importer, with up to three more tries after a
 * failure. The outcome comes back as a value: a cover's address, or an error message with the
 * response's status if there was one. A null status after the last try puts the host on the
 * caller's list of silent ones, and later covers from there fail at once.
 */
import { setTimeout as delay } from "node:timers/promises";
import type { DesktopServiceConfigurationSnapshot } from "@retrovane/shared/account";
import type { RemoteArtworkImportResult } from "@retrovane/shared/library";
import { sendServiceRequest } from "../backend/service-request.ts";
import type { DesktopArtworkAssetImporter } from "../library/artwork/artwork-asset-importer.ts";
import { resolveArtworkExtension } from "../library/artwork/artwork-download.ts";
import {
  maxRemoteArtworkBytes,
  remoteArtworkTimeLimitMs,
} from "../library/artwork/artwork-image.ts";
import { chooseRequestSigner, type ServiceSigners } from "../security/choose-request-signer.ts";
import { logMetadataDebug } from "./debug-log.ts";

/**
 * Three pauses make four tries at most.
 */
const remoteArtworkImportRetryDelaysMs = [300, 1200, 3000];

/**
 * Both the result where no import was tried and the base for failures, which add a message; the
 * absent message tells the two apart.
 */
export const noArtworkImport: RemoteArtworkImportResult = {
  byteLength: null,
  contentType: null,
  coverAssetUrl: null,
  errorMessage: null,
  responseStatus: null,
};

/** Fetches the covers that the metadata service names. A failure is a result without a cover. */
export class DesktopRemoteArtworkImportService {
  constructor(
    private readonly signers: ServiceSigners,
    private readonly importer: DesktopArtworkAssetImporter,
  ) {}

  /** Where nobody answers, nobody is asked for the covers of the same batch again. */
  async importRemoteArtwork(
    libraryGameId: string,
    remoteCoverUrl: string,
    configuration: DesktopServiceConfigurationSnapshot,
    silentHosts: Set<string> = new Set(),
  ): Promise<RemoteArtworkImportResult> {
    // Checked first because new URL would throw here, outside the catch below. The host includes
    // the port, so two ports of one machine count separately.
    const host = URL.canParse(remoteCoverUrl) ? new URL(remoteCoverUrl).host : "";
    if (silentHosts.has(host)) {
      return { ...noArtworkImport, errorMessage: "The artwork's server doesn't answer." };
    }
    // The method is async, so even an address that can't be parsed becomes a rejection and then a
    // result.
    const attempt = () =>
      this.importRemoteArtworkOnce(libraryGameId, remoteCoverUrl, configuration).catch(
        (error): RemoteArtworkImportResult => ({ ...noArtworkImport, errorMessage: error.message }),
      );
    let result = await attempt();
    for (const retryDelayMs of remoteArtworkImportRetryDelaysMs) {
      // Goes by the cover alone: an HTTP error or an image that the importer turns down is tried
      // again too.
      if (result.coverAssetUrl) break;
      logMetadataDebug("warn", "artwork import will retry", {
        error: result.errorMessage,
        libraryGameId,
        remoteCoverUrl,
        retryDelayMs,
      });
      // Without ref, a pending pause doesn't keep the process from ending.
      await delay(retryDelayMs, undefined, { ref: false });
      result = await attempt();
    }
    // The last try decides: a host that answered with an error isn't silent.
    if (result.responseStatus === null) silentHosts.add(host);
    return result;
  }

  private async importRemoteArtworkOnce(
    libraryGameId: string,
    remoteCoverUrl: string,
    configuration: DesktopServiceConfigurationSnapshot,
  ): Promise<RemoteArtworkImportResult> {
    const url = new URL(remoteCoverUrl);
    const answer = await sendServiceRequest(
      {
        byteLimit: maxRemoteArtworkBytes,
        method: "GET",
        timeLimitMs: remoteArtworkTimeLimitMs,
        url,
      },
      chooseRequestSigner(url, configuration, this.signers),
    );
    const { bytes, headers, isSuccess, status: responseStatus } = answer;
    if (!isSuccess) {
      const errorMessage = `Artwork fetch failed with HTTP ${responseStatus}`;
      return { ...noArtworkImport, errorMessage, responseStatus };
    }
    // Caught here to keep the status. Left to the caller's catch, a bad image would have a null
    // status, and a host that did answer would count as silent.
    try {
      const sourceName = `remote-artwork.${resolveArtworkExtension(headers, url)}`;
      const asset = await this.importer.importArtworkBytes(libraryGameId, sourceName, bytes);
      return {
        byteLength: bytes.length,
        contentType: headers.get("content-type"),
        coverAssetUrl: asset.coverAssetUrl,
        errorMessage: null,
        responseStatus,
      };
    } catch (error) {
      return { ...noArtworkImport, errorMessage: (error as Error).message, responseStatus };
    }
  }
}
