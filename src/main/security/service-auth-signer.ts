/*
 * Signs requests with a key taken from the environment instead of the installation's identity, so
 * neither a session nor an installation id is involved. The configuration is read once into plain
 * values, and the key is made from them whenever headers are needed. The signature has the same
 * form as that for the protected API; only the Authorization header differs.
 */
import { createPrivateKey, type KeyLike } from "node:crypto";
import {
  createProtectedClientRequestSignature,
  createSignatureHeaders,
  type DesktopRequestSigner,
  type SignedHeaders,
} from "./request-signer.ts";
import type { ServiceClock } from "./service-clock.ts";

export interface DesktopServiceAuthConfiguration {
  privateKeyPem: string | null;
  privateKeyPkcs8Base64: string | null;
  serviceId: string;
}

export function createDesktopServiceAuthConfiguration(
  {
    CHEAT_SERVER_PRIVATE_KEY_PEM,
    CHEAT_SERVER_PRIVATE_KEY_PKCS8_BASE64,
    CHEAT_SERVER_SERVICE_ID,
    RV_TEST_SERVICE_PRIVATE_KEY_PKCS8_BASE64,
    SERVICE_AUTH_PRIVATE_KEY_PKCS8_BASE64,
  } = process.env,
): DesktopServiceAuthConfiguration {
  // One that is set but empty hides the later ones.
  const base64 =
    CHEAT_SERVER_PRIVATE_KEY_PKCS8_BASE64 ??
    SERVICE_AUTH_PRIVATE_KEY_PKCS8_BASE64 ??
    RV_TEST_SERVICE_PRIVATE_KEY_PKCS8_BASE64;
  // Blank values become null, so "is there a key" is a plain truth test later. A PEM given on one
  // line with \n written out gets its real line breaks back.
  return {
    privateKeyPem: CHEAT_SERVER_PRIVATE_KEY_PEM?.trim().replaceAll("\\n", "\n") || null,
    privateKeyPkcs8Base64: base64?.trim() || null,
    serviceId: CHEAT_SERVER_SERVICE_ID?.trim() || "retrovane-cloud",
  };
}

/** Signs with a service's own key, for the services that aren't behind the desktop API. */
export class DesktopServiceAuthRequestSigner implements DesktopRequestSigner {
  constructor(
    private readonly configuration: DesktopServiceAuthConfiguration,
    private readonly clock: ServiceClock,
  ) {}

  /**
   * A Base64 text that isn't a PKCS #8 key throws here instead of giving false; a PEM is only
   * checked for being there.
   */
  hasPrivateKey(): boolean {
    return createPrivateKeyFromConfiguration(this.configuration) !== null;
  }

  /**
   * Throws at once, not by way of a promise, when there is no key.
   */
  createHeaders(...request: [string, string, Uint8Array]): SignedHeaders {
    const privateKey = createPrivateKeyFromConfiguration(this.configuration);
    if (!privateKey) {
      throw new Error(
        "Metadata service auth is not configured. Put CHEAT_SERVER_PRIVATE_KEY_PEM in .env.local for local direct testing or point RETROVANE_METADATA_SERVICE_BASE_URL at a trusted proxy.",
      );
    }
    const now = this.clock.now();
    return {
      Authorization: `Service ${this.configuration.serviceId}`,
      ...createSignatureHeaders(createProtectedClientRequestSignature(...request, privateKey, now)),
    };
  }
}

function createPrivateKeyFromConfiguration({
  privateKeyPem,
  privateKeyPkcs8Base64,
}: DesktopServiceAuthConfiguration): KeyLike | null {
  // The PEM wins when both are set. It is returned as text and parsed only when something is
  // signed.
  if (privateKeyPem) return privateKeyPem;
  if (!privateKeyPkcs8Base64) return null;
  const key = Buffer.from(privateKeyPkcs8Base64, "base64");
  return createPrivateKey({ format: "der", key, type: "pkcs8" });
}
