import { expect, it } from "vitest";
import { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import { startAccess, startTestServices } from "../security/testing/test-service-access.ts";
import { DesktopGamerTagService } from "./gamer-tag-service.ts";

const ruleMessage = "Gamer tag can use 3-24 letters, numbers, periods, underscores, and hyphens.";
const endpoint = "PUT /v1/desktop/gamer-tag";

async function createService() {
  const services = await startTestServices();
  const service = new DesktopGamerTagService(
    new DesktopServiceConfigurationSnapshotService(),
    startAccess().desktopProtectedClientRequestSigner,
  );
  return { service, services };
}

it("claims, finds and releases a tag", async () => {
  const { service, services } = await createService();
  expect((await service.getGamerTag()).gamerTag).toBeNull();
  services.gamerTags.claimForSomebodyElse("Taken");
  await expect(service.saveGamerTag({ gamerTag: "tAkEn" })).rejects.toThrow(
    "That gamer tag is already taken.",
  );
  expect(await service.checkAvailability({ gamerTag: "taken" })).toMatchObject({
    available: false,
  });
  services.installations.revokeAccessTokens();
  expect(await service.saveGamerTag({ gamerTag: " Ann " })).toMatchObject({ gamerTag: "Ann" });
  expect(await service.getGamerTag()).toMatchObject({ normalizedGamerTag: "ann" });
  expect((await service.clearGamerTag()).gamerTag).toBeNull();
});

it("says in plain words why there is no tag", async () => {
  const { service, services } = await createService();
  const save = (gamerTag = "Ann") => service.saveGamerTag({ gamerTag });
  await expect(save("no")).rejects.toThrow(ruleMessage);
  await expect(save("Admin")).rejects.toThrow("That gamer tag is reserved.");
  expect(services.answered).toEqual([]);
  for (const [body, message] of [
    [{ errorCode: "DESKTOP_GAMER_TAG_RESERVED" }, ruleMessage],
    ["x".repeat(300), "x".repeat(240)],
    [{ error: "text", message: 5 }, "Gamer tag request failed."],
  ] as const) {
    services.switches.once(endpoint, { body, status: 500 });
    await expect(save()).rejects.toThrow(message);
  }
  services.switches.once(endpoint, { body: "", status: 200 });
  await expect(save()).rejects.toThrow("Gamer tag service returned an unexpected response.");
});
