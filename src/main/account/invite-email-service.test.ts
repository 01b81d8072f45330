import { expect, it } from "vitest";
import { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import { startAccess, startTestServices } from "../security/testing/test-service-access.ts";
import { DesktopNetplayInviteEmailService } from "./invite-email-service.ts";

const endpoint = "POST /v1/desktop/netplay/invites/email";
const invite = {
  gameTitle: " Game ",
  inviteCode: " ab12-cd ",
  recipientEmail: " bob@example.org ",
  systemName: "SNES",
};

it("has an invitation sent, or says why not", async () => {
  const services = await startTestServices();
  const service = new DesktopNetplayInviteEmailService(
    new DesktopServiceConfigurationSnapshotService(),
    startAccess().desktopProtectedClientRequestSigner,
  );
  for (const [changes, message] of [
    [{ inviteCode: "AB12CD" }, "Invite code is not ready yet."],
    [{ recipientEmail: "bob@example" }, "Enter a valid email address."],
    [{ gameTitle: " " }, "Invite game title is missing."],
    [{ systemName: "" }, "Invite system is missing."],
  ] as const) {
    await expect(service.emailInvite({ ...invite, ...changes })).rejects.toThrow(message);
  }
  expect(services.answered).toEqual([]);

  services.switches.once(endpoint, { status: 409 });
  expect(await service.emailInvite(invite)).toEqual({ acceptedAt: expect.any(String) });
  expect(services.invites.mails).toMatchObject([{ to: "bob@example.org" }]);
  expect(services.invites.mails[0]?.text).toContain("AB12-CD");

  services.switches.once(endpoint, { body: "", status: 502 });
  await expect(service.emailInvite(invite)).rejects.toThrow(
    "Invite email could not be sent: Invite email request failed.",
  );
});
