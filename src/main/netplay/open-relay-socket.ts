import { setTimeout as delay } from "node:timers/promises";
import { NetplayWebSocketEndpoint } from "@retrovane/netplay-sdk";
import {
  openServiceSocket,
  type ServiceSocket,
  type SignedSocketRequest,
} from "../backend/service-socket.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";
import { DesktopNetplayAuthHeadersProvider } from "./relay-http-client.ts";

const attempts = 4;
const retryDelayMs = 350;

interface RelaySocketOptions {
  /** Signs anew: no signature counts twice. */
  createRequest: (endpoint: NetplayWebSocketEndpoint) => Promise<SignedSocketRequest>;
  /** False once nobody waits for the socket any longer. */
  isWanted: () => boolean;
  relayBaseUrl: string;
  signer: DesktopRequestSigner;
}

/** Tries a few times before it fails with the last reason. */
export async function openRelaySocket(options: RelaySocketOptions): Promise<ServiceSocket> {
  const { createRequest, isWanted, relayBaseUrl, signer } = options;
  const endpoint = new NetplayWebSocketEndpoint(new DesktopNetplayAuthHeadersProvider(signer));
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await openServiceSocket(relayBaseUrl, await createRequest(endpoint), signer);
    } catch (error) {
      if (attempt === attempts) throw error;
      await delay(retryDelayMs * attempt, undefined, { ref: false });
      if (!isWanted()) throw error;
    }
  }
}
