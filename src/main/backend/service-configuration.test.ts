/*
 * Checks how environment variables become service addresses, and that a fetch body leaves out the
 * bytes around a view. The variables of a row are stubbed, a snapshot is taken and compared as a
 * whole, and the stubs are undone after the test so that no row sees another's.
 */
import { afterEach, expect, it, vi } from "vitest";
import {
  createFetchBody,
  DesktopServiceConfigurationSnapshotService,
} from "./service-configuration.ts";

const builtIn = "https://assets.retrovane.example";

afterEach(() => vi.unstubAllEnvs());

it.each<[NodeJS.ProcessEnv, { cheat?: string | null; metadata?: string; client?: string | null }]>([
  [{}, {}],
  [
    { CHEAT_SERVER_BASE_URL: "http://a/" },
    { cheat: "http://a", metadata: "http://a", client: "http://a" },
  ],
  [
    { CHEAT_SERVER_BASE_URL: "http://a", RETROVANE_CHEAT_SERVICE_BASE_URL: "" },
    { cheat: null, metadata: "http://a", client: "http://a" },
  ],
  [
    { RETROVANE_METADATA_SERVICE_BASE_URL: " HTTPS://Meta.Example:443/v1// " },
    { metadata: "https://meta.example/v1", client: "https://meta.example/v1" },
  ],
  [{ RETROVANE_DESKTOP_API_BASE_URL: "https://api.example" }, { client: "https://api.example" }],
  [
    {
      RETROVANE_DESKTOP_API_BASE_URL: "https://api.example",
      RETROVANE_PROTECTED_CLIENT_BASE_URL: "no address",
    },
    { client: null },
  ],
])("with %j the services are at %j, else at the built-in address", async (variables, expected) => {
  for (const [name, value] of Object.entries(variables)) vi.stubEnv(name, value);
  // These defaults replace undefined but not null, so a row can still expect null.
  const { cheat = builtIn, client = builtIn, metadata = builtIn } = expected;
  expect(await new DesktopServiceConfigurationSnapshotService().getSnapshot()).toEqual({
    cheatServiceBaseUrl: cheat,
    metadataServiceBaseUrl: metadata,
    protectedClientBaseUrl: client,
    avatarServiceUrl: null,
    supportEmail: null,
    websiteUrl: null,
  });
});

it("sends exactly the viewed bytes", () => {
  // The view shares a buffer of four bytes; passing on its `buffer` as it is would send 1 and 4
  // too.
  const view = new Uint8Array([1, 2, 3, 4]).subarray(1, 3);
  expect(createFetchBody(view)).toEqual(new Uint8Array([2, 3]).buffer);
});
