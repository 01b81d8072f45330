/*
 * Runs the application against services started on this machine and judges it by the answers they
 * gave, each listed as status and endpoint. The one test, for Linux alone, starts with a keyring
 * that is still shut, opens it, and then restarts with the same environment to see that no second
 * registration follows.
 */
import { readdir, readFile } from "node:fs/promises";
import path from "node:path";
import { type LocalServices, startLocalServices } from "@retrovane/local-services";
import { beforeEach, expect, it } from "vitest";
import { openKeyring, writeTestPrograms } from "./test-programs.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

let services: LocalServices;

beforeEach(async () => {
  services = await startLocalServices();
  return () => services.stop();
});

const listAnswered = () => services.answered.map(({ endpoint, status }) => `${status} ${endpoint}`);

it.runIf(process.platform === "linux")(
  "opens without waiting for the keyring, registers once, and stays known",
  async () => {
    const programs = path.join(application.folder, "programs");
    const environment = { ...services.environment, ...(await writeTestPrograms(programs)) };
    const { profileFolder } = await application.start({ environment });
    // Read once, without polling: the start has returned while the keyring is shut, and nothing
    // may have been answered yet.
    expect(listAnswered()).toEqual([]);
    await openKeyring(programs);
    await expect.poll(listAnswered).toContain("200 POST /v1/telemetry/events");
    expect(listAnswered().filter((answer) => answer.includes("register"))).toHaveLength(1);
    const userData = path.join(profileFolder, "user-data");
    for (const name of await readdir(userData)) {
      if (!name.startsWith("retrovane-desktop")) continue;
      expect(await readFile(path.join(userData, name), "utf8")).not.toContain("PRIVATE KEY");
    }

    await application.stop();
    // Emptied in place between the two runs, so that what is joined below holds answers to the
    // second run alone.
    services.answered.length = 0;
    await application.start({ environment });
    await expect.poll(listAnswered).toContain("200 POST /v1/telemetry/events");
    expect(listAnswered().join()).not.toContain("installations");
  },
);
