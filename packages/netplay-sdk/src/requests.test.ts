/*
 * Pins down the rules that outgoing requests must pass and the exact bytes that get signed. The
 * two tables lay small changes over a valid session or game and expect either silence or a given
 * message. The last test drives the REST client and the WebSocket endpoint through the same two
 * mocks, so it can compare what was signed with what was sent.
 */
import type { LobbyGameCandidate, NetplaySessionDescriptor } from "@retrovane/shared/netplay";
import { expect, test, vi } from "vitest";
import { createLobbyRequest, validateLobbyGameCandidate } from "./lobby-requests.ts";
import { NetplayRestClient } from "./rest-client.ts";
import { validateNetplaySessionDescriptor } from "./session-descriptor.ts";
import { createRoom } from "./testing/records.ts";
import { NetplayWebSocketEndpoint } from "./web-socket-endpoint.ts";

const { session } = createRoom();
const hash = "A".repeat(64);
const romIdentity = { contentHash: hash, coreId: "snes9x", system: "snes" } as const;
const link = { linkProtocol: "", maxPlayers: 2, runtimeProfile: "", systemFamily: "gba" };
const gba = { ...session.game, systemId: "gba" } as const;
const identityError = "romIdentity.contentHash must be a SHA-256 digest";

// Null in the second column means that the session must pass. The bounds are tried from both
// sides: a delay of 8 passes, while 9 and 0 fail. A `sha256:` prefix before the digest is accepted
// in lower case but refused as `SHA256:`.
test.each<[Partial<NetplaySessionDescriptor>, string | null]>([
  [{ mode: null, romIdentity: { ...romIdentity, contentHash: `sha256:${hash}` } }, null],
  [{ game: gba, link, mode: "linkCable", romIdentity: { ...romIdentity, contentHash: "" } }, null],
  [{ controller: { inputDelayFrames: 8 } }, null],
  [{ controller: { inputDelayFrames: 9 } }, "controller.inputDelayFrames must be in 1..8"],
  [{ controller: { inputDelayFrames: 0 } }, "controller.inputDelayFrames must be in 1..8"],
  [
    { game: { ...session.game, romSha256: "a".repeat(63) } },
    "game.romSha256 must be 64 hex characters",
  ],
  [{ link }, "link descriptor is only valid for linkCable rooms"],
  [{ mode: "linkCable" }, "link descriptor is required for linkCable rooms"],
  [{ link: { ...link, maxPlayers: 4 }, mode: "linkCable" }, "link.maxPlayers must be 2"],
  [{ link, mode: "linkCable" }, "linkCable rooms currently require gba system descriptors"],
  [{ romIdentity: { ...romIdentity, contentHash: `SHA256:${hash}` } }, identityError],
  [
    { romIdentity: { ...romIdentity, system: "nes" } },
    "romIdentity.system must match game.systemId",
  ],
  [
    { romIdentity: { ...romIdentity, coreId: "fceumm" } },
    "romIdentity.coreId must match core.coreId",
  ],
])("a room of %j: %s", (changes, error) => {
  // The spread replaces top-level fields whole, which is why rows that change one field of `game`,
  // `link` or `romIdentity` spread the original into it first.
  const validate = () => validateNetplaySessionDescriptor({ ...session, ...changes });
  if (error) expect(validate).toThrow(error);
  else validate();
});

const game: LobbyGameCandidate = { coreId: "snes9x", systemId: "snes", title: "Game" };

test.each<[Partial<LobbyGameCandidate>, string | null]>([
  [{ contentSha256: null, romSizeBytes: 0 }, null],
  [{ title: " " }, "lobby game title is required"],
  [{ contentSha256: "abc" }, "initialGame.contentSha256 must be 64 hex characters"],
  [{ romSizeBytes: -1 }, "initialGame.romSizeBytes cannot be negative"],
])("a proposed game with %j: %s", (changes, error) => {
  const validate = () => validateLobbyGameCandidate({ ...game, ...changes });
  if (error) expect(validate).toThrow(error);
  else validate();
});

test("leaves out of a request what wasn't given, and sends null", () => {
  // Arrays are compared in order, so this fixes the order of the keys as well as which ones are
  // there.
  expect(Object.keys(createLobbyRequest({ displayName: null }))).toEqual([
    "capabilities",
    "protocolVersion",
    "displayName",
  ]);
});

/**
 * Returns its own arguments as a header, so an assertion on the headers shows exactly what was
 * signed.
 */
const headersFor = vi.fn(async (...signed: unknown[]) => ({ signed: JSON.stringify(signed) }));
const execute = vi.fn(async (_request: unknown) => ({ body: "busy", statusCode: 503 }));

test("sends exactly what it signed, and nothing that breaks a rule", async () => {
  const client = new NetplayRestClient({ execute }, { headersFor });
  const room = { desktopProtocolVersion: 4, session: { ...session, mode: "linkCable" as const } };
  // The mode asks for a link that the session lacks, so the call must fail before anything is
  // signed. This comes first because the mock's calls pile up over the test.
  await expect(client.createRoom(room)).rejects.toThrow("link descriptor is required");
  expect(headersFor).not.toHaveBeenCalled();
  const request = { desktopProtocolVersion: 4, session };
  await expect(client.createRoom(request)).rejects.toMatchObject({
    responseBody: "busy",
    statusCode: 503,
  });
  const body = JSON.stringify(request);
  // One string serves as the body sent and the body signed; serializing again with another key
  // order would break the match.
  expect(execute).toHaveBeenCalledWith({
    body,
    headers: { signed: JSON.stringify(["POST", "/v1/rooms", body]) },
    method: "POST",
    pathAndQuery: "/v1/rooms",
  });
  // 204 counts as success, but its empty body isn't JSON, so the error comes from parsing and not
  // from the status.
  execute.mockResolvedValueOnce({ body: "", statusCode: 204 });
  await expect(client.roomStatus("ABCDEF")).rejects.toThrow(SyntaxError);
  const pathAndQuery = "/v1/lobbies/public/ws";
  expect(await new NetplayWebSocketEndpoint({ headersFor }).publicLobbiesRequest()).toEqual({
    headers: { signed: JSON.stringify(["GET", pathAndQuery, null]) },
    pathAndQuery,
  });
});
