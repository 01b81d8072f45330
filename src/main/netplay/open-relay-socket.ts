import { setTimeout as delay } from "node:timers/promises";
import {
  openServiceSocket,
  type ServiceSocket,
  type SignedSocketRequest,
} from "../backend/service-socket.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";

const attempts = 4;
const retryDelayMs = 350;

interface RelaySocketOptions {
  /** Signs anew: no signature counts twice. */
  createRequest: () => Promise<SignedSocketRequest>;
  /** False once nobody waits for the socket any longer. */
  isWanted: () => boolean;
  relayBaseUrl: string;
  signer: DesktopRequestSigner;
}

/** Tries a few times before it fails with the last reason. */
export async function openRelaySocket(options: RelaySocketOptions): Promise<ServiceSocket> {
  const { createRequest, isWanted, relayBaseUrl, signer } = options;
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await openServiceSocket(relayBaseUrl, await createRequest(), signer);
    } catch (error) {
      if (attempt === attempts) throw error;
      await delay(retryDelayMs * attempt, undefined, { ref: false });
      if (!isWanted()) throw error;
    }
  }
}
