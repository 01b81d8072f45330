/*
 * Sends one request that describes this installation to the update service and hands back its
 * checked answer. It gathers the address, the installation's identity and facts about the client,
 * then signs and posts them. Nothing is remembered between calls and nothing is tried again here,
 * so every failure reaches the caller as a rejected promise.
 */
import { release, type } from "node:os";
import type {
  DesktopUpdateCheckRequest,
  DesktopUpdateCheckResult,
} from "@retrovane/shared/account";
import type { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import { sendServiceRequest } from "../backend/service-request.ts";
import { readClientFacts, readShellVersions } from "../security/client-facts.ts";
import type { DesktopInstallationIdentityService } from "../security/installation-identity.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";
import { isDesktopUpdateCheckResult } from "./update-check-result.ts";

const mostDismissedIds = 20;
const longestOsVersion = 128;
/**
 * Keyed by the platform names that the client facts use; a platform added there needs an entry
 * here.
 */
const artifactPreferences = { linux: "deb", macos: "dmg", windows: "installer" };

/** Asks whether there is a newer version, and what the user should be told about it. */
export class DesktopUpdateCheckService {
  constructor(
    private readonly configuration: DesktopServiceConfigurationSnapshotService,
    private readonly identity: DesktopInstallationIdentityService,
    private readonly signer: DesktopRequestSigner,
  ) {}

  async checkForUpdate({
    dismissedUpdateIds,
    lastSeenUpdateId,
  }: DesktopUpdateCheckRequest): Promise<DesktopUpdateCheckResult> {
    const { protectedClientBaseUrl } = await this.configuration.getSnapshot();
    // Checked first, so without an address neither the identity is read nor a request made.
    if (!protectedClientBaseUrl) throw new Error("Desktop update service is not configured.");
    const { installationId } = await this.identity.getIdentityRecord();
    const { appVersion, arch, platform, releaseChannel } = readClientFacts();
    const body = {
      appVersion,
      arch,
      artifactPreference: artifactPreferences[platform],
      dismissedUpdateIds: dismissedUpdateIds.slice(0, mostDismissedIds),
      shellVersion: readShellVersions().shell,
      installationId,
      lastSeenUpdateId,
      osVersion: `${type()} ${release()}`.slice(0, longestOsVersion),
      platform,
      releaseChannel,
    };
    // The variable replaces the path when it is set. With a leading slash, as in the default, the
    // path takes the place of any path in the base address.
    const path = process.env.RETROVANE_DESKTOP_UPDATE_CHECK_PATH ?? "/v1/desktop/updates/check";
    const url = new URL(path, protectedClientBaseUrl);
    const answer = await sendServiceRequest({ body, method: "POST", url }, this.signer);
    // Comes before the look at the body, since a failed request seldom has the body of an update
    // answer and its status tells more.
    if (!answer.isSuccess) {
      throw new Error(`Desktop update check failed with HTTP ${answer.status}.`);
    }
    const result = answer.body;
    // From here on the body has the type that the method promises. It is returned as it came,
    // unknown members included.
    if (!isDesktopUpdateCheckResult(result)) {
      throw new Error("Desktop update service returned an unexpected response.");
    }
    return result;
  }
}
