/*
 * Picks a signer by comparing the request's origin with the configured base addresses, and returns
 * undefined when the request is to go unsigned.
 */
import type { DesktopServiceConfigurationSnapshot } from "@retrovane/shared/account";
import type { DesktopRequestSigner } from "./request-signer.ts";

export interface ServiceSigners {
  desktopProtectedClientRequestSigner: DesktopRequestSigner;
  desktopServiceAuthRequestSigner: DesktopRequestSigner & { hasPrivateKey(): boolean };
}

/** Who signs a request to this address. Nobody signs for others than the configured services. */
export function chooseRequestSigner(
  url: URL,
  configuration: DesktopServiceConfigurationSnapshot,
  signers: ServiceSigners,
): DesktopRequestSigner | undefined {
  const { cheatServiceBaseUrl, metadataServiceBaseUrl, protectedClientBaseUrl } = configuration;
  // An origin is scheme, host and port, so paths don't count, but another port is another service.
  // An address that is null matches nothing.
  const isAt = (baseUrl: string | null) =>
    baseUrl !== null && new URL(baseUrl).origin === url.origin;
  // Tested first, so this signer wins when several services share one origin.
  if (isAt(protectedClientBaseUrl)) return signers.desktopProtectedClientRequestSigner;
  const { desktopServiceAuthRequestSigner: serviceSigner } = signers;
  const isOwnService = isAt(metadataServiceBaseUrl) || isAt(cheatServiceBaseUrl);
  // Without a private key, even a request to an own service stays unsigned.
  return isOwnService && serviceSigner.hasPrivateKey() ? serviceSigner : undefined;
}
