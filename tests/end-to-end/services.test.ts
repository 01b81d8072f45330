import { readdir, readFile } from "node:fs/promises";
import path from "node:path";
import { type LocalServices, startLocalServices } from "@retrovane/local-services";
import { afterEach, beforeEach, expect, it } from "vitest";
import { createProfileRoot, RunningApplication, removeFolder } from "../application.ts";
import { openKeyring, writeTestPrograms } from "./test-programs.ts";

let application: RunningApplication | undefined;
let profileRoot: string;
let services: LocalServices;

beforeEach(async () => {
  profileRoot = await createProfileRoot();
  services = await startLocalServices();
});

afterEach(async () => {
  await application?.stop();
  await services.stop();
  await removeFolder(profileRoot);
});

async function start(programs: string): Promise<RunningApplication> {
  application = await RunningApplication.start({
    environment: { ...services.environment, ...(await writeTestPrograms(programs)) },
    profileRoot,
  });
  return application;
}

const listAnswered = () => services.answered.map(({ endpoint, status }) => `${status} ${endpoint}`);

it.runIf(process.platform === "linux")(
  "opens without waiting for the keyring, registers once, and stays known",
  async () => {
    const programs = path.join(profileRoot, "programs");
    const { profileFolder } = await start(programs);
    expect(listAnswered()).toEqual([]);
    await openKeyring(programs);
    await expect.poll(listAnswered).toContain("200 POST /v1/telemetry/events");
    expect(listAnswered().filter((answer) => answer.includes("register"))).toHaveLength(1);
    const userData = path.join(profileFolder, "user-data");
    for (const name of await readdir(userData)) {
      if (!name.startsWith("retrovane-desktop")) continue;
      expect(await readFile(path.join(userData, name), "utf8")).not.toContain("PRIVATE KEY");
    }

    await application?.stop();
    services.answered.length = 0;
    await start(programs);
    await expect.poll(listAnswered).toContain("200 POST /v1/telemetry/events");
    expect(listAnswered().join()).not.toContain("installations");
  },
);
