/*
 * Builds the service objects for one context and hands each its dependencies through the
 * constructor. Services that others depend on are made first and held in constants, so that their
 * users share one instance. A second function gives the environment variables that lead the
 * application to such a set of services.
 */
import { Feedback } from "./desktop-api/feedback.ts";
import { GamerTags } from "./desktop-api/gamer-tags.ts";
import { Invites } from "./desktop-api/invites.ts";
import { Presence } from "./desktop-api/presence.ts";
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
import { Lobbies } from "./netplay/lobbies.ts";
import { NetplayRelay } from "./netplay/relay.ts";
import { RelaySwitches } from "./netplay/relay-switches.ts";
import { VoiceServer } from "./voice/voice-server.ts";

/** Every online service that the application speaks to. */
export function createServices(context: ServiceContext) {
  // Has to stand before gamerTags, whose constructor takes it. The services below share this one
  // instance.
  const installations = new Installations(context);
  const serviceCallers = new ServiceCallers(context);
  const gamerTags = new GamerTags(context, installations);
  // Lobbies, the relay and the returned object hold the same instance, so a transfer created
  // through one of them isn't unknown to the others.
  const fileRelay = new FileRelay();
  const dropboxAccounts = new DropboxAccounts(context);
  // Shared by lobbies and the relay, so a switch acts on both. It isn't part of the returned
  // object.
  const relaySwitches = new RelaySwitches();
  const voice = new VoiceServer(context);
  return {
    cheats: new Cheats(installations, serviceCallers),
    dropboxAccounts,
    dropboxFiles: new DropboxFiles(context, dropboxAccounts),
    feedback: new Feedback(context, installations),
    fileRelay,
    gamerTags,
    installations,
    invites: new Invites(context, installations),
    lobbies: new Lobbies(installations, fileRelay, voice, relaySwitches),
    metadata: new Metadata(context, installations, serviceCallers),
    presence: new Presence(installations, gamerTags),
    relay: new NetplayRelay(installations, fileRelay, relaySwitches),
    serviceCallers,
    telemetry: new Telemetry(installations, serviceCallers),
    updates: new Updates(context, installations),
    voice,
  };
}

/** The variables that point the application at services at this address. */
export function createEnvironment(address: string): Record<string, string> {
  // Each URL variable gets the same address, so a single server has to answer for all of these
  // services. The app key is the one value that isn't an address.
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
