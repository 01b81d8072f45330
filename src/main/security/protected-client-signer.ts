/*
 * Builds the headers of a protected request from the installation's key and the current session,
 * and passes a refusal back to both the clock and the session. The next headers are then signed
 * with the corrected time and, where needed, carry another token.
 */
import type { DesktopInstallationIdentityService } from "./installation-identity.ts";
import type { DesktopProtectedClientSessionService } from "./protected-client-session.ts";
import {
  createProtectedClientRequestSignature,
  createSignatureHeaders,
  type DesktopRequestSigner,
  type SignedHeaders,
} from "./request-signer.ts";
import type { ServiceClock } from "./service-clock.ts";

/** Signs as this installation, for the protected desktop API. */
export class DesktopProtectedClientRequestSigner implements DesktopRequestSigner {
  constructor(
    private readonly identity: DesktopInstallationIdentityService,
    private readonly session: DesktopProtectedClientSessionService,
    private readonly clock: ServiceClock,
  ) {}

  async createHeaders(...request: [string, string, Uint8Array]): Promise<SignedHeaders> {
    const [{ installationId, privateKeyPem }, { accessToken }] = await Promise.all([
      this.identity.getIdentityRecord(),
      this.session.getSession(),
    ]);
    // Read after the wait, because getting a session can take a while and can correct the clock.
    const now = this.clock.now();
    return {
      Authorization: `Bearer ${accessToken}`,
      "X-Install-Id": installationId,
      ...createSignatureHeaders(
        createProtectedClientRequestSignature(...request, privateKeyPem, now),
      ),
    };
  }

  clearCachedSession(status: number, { Authorization = "" }: SignedHeaders, date?: string | null) {
    this.clock.follow(date);
    // The token is taken from the refused headers, not from the current session, which may be a
    // newer one by now.
    this.session.clearCachedSession(status, Authorization.replace("Bearer ", ""));
  }
}
