import {
  type DesktopNetplayInviteEmailRequest,
  isValidDesktopNetplayInviteEmail,
  normalizeDesktopNetplayInviteEmail,
} from "@retrovane/shared/netplay";
import type { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import { describeRefusal, sendServiceRequest } from "../backend/service-request.ts";
import { readClientFacts } from "../security/client-facts.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";

/** Has the maker's service send an invitation by e-mail. */
export class DesktopNetplayInviteEmailService {
  constructor(
    private readonly configuration: DesktopServiceConfigurationSnapshotService,
    private readonly signer: DesktopRequestSigner,
  ) {}

  async emailInvite(
    request: DesktopNetplayInviteEmailRequest,
  ): Promise<{ acceptedAt: string | null }> {
    const { protectedClientBaseUrl } = await this.configuration.getSnapshot();
    if (!protectedClientBaseUrl) throw new Error("Invite email service is not configured.");
    const invite = normalizeInvite(request);
    const obstacle = findObstacle(invite);
    if (obstacle) throw new Error(obstacle);
    const path =
      process.env.RETROVANE_DESKTOP_NETPLAY_INVITE_EMAIL_PATH ??
      "/v1/desktop/netplay/invites/email";
    const { appVersion } = readClientFacts();
    const { body, isSuccess } = await sendServiceRequest(
      {
        body: { appVersion, clientKind: "desktop", ...invite },
        method: "POST",
        url: new URL(path, protectedClientBaseUrl),
      },
      this.signer,
    );
    if (!isSuccess) {
      const reason = describeRefusal(body, "Invite email request failed.");
      throw new Error(`Invite email could not be sent: ${reason}`);
    }
    const { acceptedAt, sentAt } = Object(body);
    const time = acceptedAt ?? sentAt;
    return { acceptedAt: typeof time === "string" ? time : null };
  }
}

function normalizeInvite(
  request: DesktopNetplayInviteEmailRequest,
): DesktopNetplayInviteEmailRequest {
  return {
    gameTitle: request.gameTitle.trim(),
    inviteCode: request.inviteCode.trim().toUpperCase(),
    recipientEmail: normalizeDesktopNetplayInviteEmail(request.recipientEmail),
    systemName: request.systemName.trim(),
  };
}

function findObstacle(invite: DesktopNetplayInviteEmailRequest): string | undefined {
  if (!/^[A-Z0-9]{4}-[A-Z0-9]{2}$/.test(invite.inviteCode)) return "Invite code is not ready yet.";
  if (!isValidDesktopNetplayInviteEmail(invite.recipientEmail)) {
    return "Enter a valid email address.";
  }
  if (!invite.gameTitle) return "Invite game title is missing.";
  return invite.systemName ? undefined : "Invite system is missing.";
}
