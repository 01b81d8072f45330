/*
 * Builds the objects that identify this installation and sign its requests, then the feedback,
 * telemetry and update services that use them. Construction follows the dependencies: storage,
 * identity, session, signers, services. The returned object also hands out the storage and both
 * signers for use elsewhere.
 */
import type { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import { DesktopFeedbackSubmissionService } from "../feedback/feedback-submission.ts";
import { DesktopTelemetryQueueFile } from "../telemetry/telemetry-queue-file.ts";
import { DesktopTelemetryService } from "../telemetry/telemetry-service.ts";
import { DesktopUpdateCheckService } from "../updates/update-check.ts";
import {
  DesktopIdentityFile,
  DesktopInstallationIdentityService,
} from "./installation-identity.ts";
import {
  DesktopProtectedClientSessionFile,
  DesktopProtectedClientSessionService,
} from "./protected-client-session.ts";
import { DesktopProtectedClientRequestSigner } from "./protected-client-signer.ts";
import { SecretStorage } from "./secret-storage.ts";
import {
  createDesktopServiceAuthConfiguration,
  DesktopServiceAuthRequestSigner,
} from "./service-auth-signer.ts";
import { ServiceClock } from "./service-clock.ts";

/** Who this installation is to the maker's services, and what it asks of them on its own account. */
export function createServiceAccess(configuration: DesktopServiceConfigurationSnapshotService) {
  // The session and both signers get this same instance, so they all go by one clock.
  const clock = new ServiceClock();
  // Shared by the identity file and the session file. It isn't opened here, but is returned below
  // to the caller.
  const secretStorage = new SecretStorage();
  // Keep to one instance: it holds the loaded record in memory, and on a first start a second one
  // could make another identity for the same file.
  const identity = new DesktopInstallationIdentityService(new DesktopIdentityFile(secretStorage));
  const session = new DesktopProtectedClientSessionService(
    configuration,
    identity,
    new DesktopProtectedClientSessionFile(secretStorage),
    clock,
  );
  const clientSigner = new DesktopProtectedClientRequestSigner(identity, session, clock);
  const serviceSigner = new DesktopServiceAuthRequestSigner(
    createDesktopServiceAuthConfiguration(),
    clock,
  );
  // The two signers carry the names that `ServiceSigners` asks for in choose-request-signer.ts.
  return {
    desktopFeedbackSubmissionService: new DesktopFeedbackSubmissionService(
      configuration,
      clientSigner,
    ),
    desktopInstallationIdentityService: identity,
    desktopProtectedClientRequestSigner: clientSigner,
    desktopServiceAuthRequestSigner: serviceSigner,
    desktopTelemetryService: new DesktopTelemetryService(
      configuration,
      clientSigner,
      serviceSigner,
      new DesktopTelemetryQueueFile(),
    ),
    desktopUpdateCheckService: new DesktopUpdateCheckService(configuration, identity, clientSigner),
    secretStorage,
  };
}
