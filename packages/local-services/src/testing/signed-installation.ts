/*
 * Registers a fresh installation at a service and signs its later requests. The id and the key
 * pair are made with the object; registering sends the public half and stores the access token
 * from the reply. The REST client built from it asks the same object for headers, so registration
 * has to finish before the first signed request.
 */
import { createHash, generateKeyPairSync, randomBytes, randomUUID, sign } from "node:crypto";
import {
  type NetplayAuthHeadersProvider,
  NetplayRestClient,
  type NetplayRestRequest,
} from "@retrovane/netplay-sdk";

/** An installation that has registered, as every request and socket of an application belongs to one. */
export class SignedInstallation implements NetplayAuthHeadersProvider {
  readonly #id = randomUUID();
  readonly #keys = generateKeyPairSync("ec", { namedCurve: "prime256v1" });
  #accessToken = "";

  async register(address: string): Promise<this> {
    const { publicKey } = this.#keys;
    // The fingerprint is the SHA-256 of the DER bytes, while the key itself travels as PEM; both
    // come from the same public key.
    const key = publicKey.export({ format: "der", type: "spki" });
    const reply = await fetch(`${address}/v1/installations/register`, {
      body: JSON.stringify({
        appVersion: "1.0.0",
        arch: "x64",
        installationId: this.#id,
        platform: "linux",
        publicKeyFingerprint: createHash("sha256").update(key).digest("hex"),
        publicKeyPem: publicKey.export({ format: "pem", type: "spki" }),
        releaseChannel: "dev",
      }),
      headers: { "x-install-id": this.#id },
      method: "POST",
    });
    ({ accessToken: this.#accessToken } = (await reply.json()) as { accessToken: string });
    return this;
  }

  createRestClient(address: string): NetplayRestClient {
    const execute = async ({ pathAndQuery, ...request }: NetplayRestRequest) => {
      const reply = await fetch(`${address}${pathAndQuery}`, request);
      return { body: await reply.text(), statusCode: reply.status };
    };
    return new NetplayRestClient({ execute }, this);
  }

  async headersFor(method: string, pathAndQuery: string, body: string | null) {
    const nonce = randomBytes(16).toString("hex");
    const timestamp = String(Date.now());
    const bodyHash = createHash("sha256")
      .update(body ?? "")
      .digest("hex");
    // Five lines in a fixed order. A null body is hashed like an empty one, and the timestamp and
    // nonce are the very strings sent as headers, so that the receiver can rebuild the signed
    // text.
    const signed = [method, pathAndQuery, bodyHash, timestamp, nonce].join("\n");
    return {
      authorization: `Bearer ${this.#accessToken}`,
      "x-install-id": this.#id,
      "x-req-nonce": nonce,
      "x-req-sig": sign("sha256", Buffer.from(signed), this.#keys.privateKey).toString("base64"),
      "x-req-ts": timestamp,
    };
  }
}
