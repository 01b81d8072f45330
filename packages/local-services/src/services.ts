import { Feedback } from "./desktop-api/feedback.ts";
import { GamerTags } from "./desktop-api/gamer-tags.ts";
import { Telemetry } from "./desktop-api/telemetry.ts";
import { Updates } from "./desktop-api/updates.ts";
import { DropboxAccounts } from "./dropbox/dropbox-accounts.ts";
import { DropboxFiles } from "./dropbox/dropbox-files.ts";
import type { ServiceContext } from "./frame/context.ts";
import { Installations } from "./installations/installations.ts";
import { ServiceCallers } from "./installations/service-callers.ts";
import { Cheats } from "./library/cheats.ts";
import { Metadata } from "./library/metadata.ts";
import { FileRelay } from "./netplay/file-relay.ts";
import { NetplayRelay } from "./netplay/relay.ts";

/** Every online service that the application speaks to. */
export function createServices(context: ServiceContext) {
  const installations = new Installations(context);
  const serviceCallers = new ServiceCallers(context);
  const fileRelay = new FileRelay();
  const dropboxAccounts = new DropboxAccounts(context);
  return {
    cheats: new Cheats(installations, serviceCallers),
    dropboxAccounts,
    dropboxFiles: new DropboxFiles(context, dropboxAccounts),
    feedback: new Feedback(context, installations),
    fileRelay,
    gamerTags: new GamerTags(context, installations),
    installations,
    metadata: new Metadata(context, installations, serviceCallers),
    relay: new NetplayRelay(installations, fileRelay),
    serviceCallers,
    telemetry: new Telemetry(installations, serviceCallers),
    updates: new Updates(context, installations),
  };
}

/** The variables that point the application at services at this address. */
export function createEnvironment(address: string): Record<string, string> {
  return {
    RETROVANE_CHEAT_SERVICE_BASE_URL: address,
    RETROVANE_DROPBOX_API_URL: address,
    RETROVANE_DROPBOX_APP_KEY: "local",
    RETROVANE_DROPBOX_CONTENT_URL: address,
    RETROVANE_DROPBOX_WEB_URL: address,
    RETROVANE_METADATA_SERVICE_BASE_URL: address,
    RETROVANE_NETPLAY_RELAY_BASE_URL: address,
    RETROVANE_PROTECTED_CLIENT_BASE_URL: address,
  };
}
