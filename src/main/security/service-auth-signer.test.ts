/*
 * Checks the service signer from environment variables to finished headers. The signed text is put
 * together here by hand and verified with the public key, so a change to its parts or their order
 * fails the test.
 */
import { generateKeyPairSync, verify } from "node:crypto";
import { expect, it } from "vitest";
import {
  createDesktopServiceAuthConfiguration,
  DesktopServiceAuthRequestSigner,
} from "./service-auth-signer.ts";
import { ServiceClock } from "./service-clock.ts";

/**
 * One pair in two private forms, so the same public key verifies both cases.
 */
const { privateKey, publicKey } = generateKeyPairSync("ec", { namedCurve: "prime256v1" });
const pem = privateKey.export({ format: "pem", type: "pkcs8" }).toString();
const base64 = privateKey.export({ format: "der", type: "pkcs8" }).toString("base64");
const emptyBodyHash = "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855";

const createSigner = (environment: NodeJS.ProcessEnv) =>
  new DesktopServiceAuthRequestSigner(
    createDesktopServiceAuthConfiguration(environment),
    new ServiceClock(),
  );

// In the first case the Base64 text is no key at all, so it passes only if the PEM is preferred.
// It also has its line breaks written out as \n and spaces around the id.
it.each<[string, NodeJS.ProcessEnv, string]>([
  [
    "PEM on one line",
    {
      CHEAT_SERVER_PRIVATE_KEY_PEM: pem.replaceAll("\n", "\\n"),
      CHEAT_SERVER_PRIVATE_KEY_PKCS8_BASE64: "unused",
      CHEAT_SERVER_SERVICE_ID: " mine ",
    },
    "mine",
  ],
  ["base64", { SERVICE_AUTH_PRIVATE_KEY_PKCS8_BASE64: base64 }, "retrovane-cloud"],
])("signs with a key given as %s", (_form, environment, id) => {
  // The method is given in lower case but must be signed as GET.
  const headers = createSigner(environment).createHeaders("get", "/v1/a?b=c", Buffer.alloc(0));
  const { "X-Req-Nonce": nonce, "X-Req-Sig": signature = "", "X-Req-Ts": time } = headers;
  const signed = Buffer.from(["GET", "/v1/a?b=c", emptyBodyHash, time, nonce].join("\n"));
  expect(verify("sha256", signed, publicKey, Buffer.from(signature, "base64"))).toBe(true);
  expect(headers.Authorization).toBe(`Service ${id}`);
  expect(headers).not.toHaveProperty("X-Install-Id");
});

// An empty variable isn't passed over in favour of the next one, though that holds a good key.
it("has no key when the first variable is empty", () => {
  const signer = createSigner({
    CHEAT_SERVER_PRIVATE_KEY_PKCS8_BASE64: "",
    SERVICE_AUTH_PRIVATE_KEY_PKCS8_BASE64: base64,
  });
  expect(signer.hasPrivateKey()).toBe(false);
  expect(() => signer.createHeaders("GET", "/", Buffer.alloc(0))).toThrow("not configured");
});
