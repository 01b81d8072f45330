/*
 * Recognises requests by service programs and checks them against a key pair made for this run.
 * Services first ask isServiceRequest and call require only when it says yes. The private half is
 * handed out for the caller to sign with, and the public half checks the result.
 */
import { generateKeyPairSync } from "node:crypto";
import type { ServiceContext } from "../frame/context.ts";
import { type ReceivedRequest, Refusal } from "../frame/received-request.ts";
import { readHeader, SignatureCheck } from "./request-signature.ts";

/** The maker's own programs, which sign with a service key instead of an installation's. */
export class ServiceCallers {
  readonly #signatures;
  readonly #keys = generateKeyPairSync("ec", { namedCurve: "prime256v1" });

  constructor({ clock }: ServiceContext) {
    this.#signatures = new SignatureCheck(clock);
  }

  /** For `CHEAT_SERVER_PRIVATE_KEY_PKCS8_BASE64`; another one at each start. */
  get privateKeyPkcs8Base64(): string {
    return this.#keys.privateKey.export({ format: "der", type: "pkcs8" }).toString("base64");
  }

  isServiceRequest({ headers }: ReceivedRequest): boolean {
    // Looks at the prefix alone, so a request naming an unknown service also counts as one and is
    // then refused by require instead of being treated as an ordinary request.
    return headers.authorization?.startsWith("Service ") ?? false;
  }

  require(request: ReceivedRequest): void {
    if (readHeader(request, "authorization") !== "Service retrovane-cloud") {
      throw new Refusal(401, "This service isn't known.");
    }
    this.#signatures.require(request, this.#keys.publicKey);
  }
}
