/*
 * Runs the local services in a test folder and speaks to them as players do, over HTTP and
 * WebSocket. One test follows the presence list while players come, go and lose their tag, and the
 * other sends an invitation. Both look at the services' own objects as well as at the replies.
 */
import { once } from "node:events";
import { readdir } from "node:fs/promises";
import path from "node:path";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { WebSocket } from "ws";
import { type LocalServices, startLocalServices } from "../index.ts";
import { SignedInstallation } from "../testing/signed-installation.ts";

let services: LocalServices;
let folder: string;

// Tags and mails are stored, so a test starts with its own folder and its own services.
beforeEach(async () => {
  folder = await createTestFolder();
  services = await startLocalServices({ folder });
  onTestFinished(() => services.stop());
});

async function send(
  player: SignedInstallation,
  method: string,
  pathAndQuery: string,
  content: object,
) {
  // The headers are made for this very text, so the body has to be sent as it is and not be turned
  // into JSON a second time.
  const body = JSON.stringify(content);
  const headers = await player.headersFor(method, pathAndQuery, body);
  return fetch(`${services.address}${pathAndQuery}`, { body, headers, method });
}

async function openPresence(player: SignedInstallation, heard: unknown[]): Promise<WebSocket> {
  const pathAndQuery = "/v1/desktop/presence/ws";
  const headers = await player.headersFor("GET", pathAndQuery, null);
  const socket = new WebSocket(`${services.address}${pathAndQuery}`, { headers });
  socket.on("message", (data) => heard.push(JSON.parse(String(data))));
  // Waiting for the first message means that the server has answered on the socket. `once` also
  // rejects on an "error" event, which is how a refused connection reaches the caller.
  await once(socket, "message");
  return socket;
}

test("shows players with a gamer tag to each other", async () => {
  const ann = await new SignedInstallation().register(services.address);
  const bob = await new SignedInstallation().register(services.address);
  // Ann has no tag yet, so her connection is refused.
  await expect(openPresence(ann, [])).rejects.toThrow("409");
  await send(ann, "PUT", "/v1/desktop/gamer-tag", { gamerTag: "Ann" });
  await send(bob, "PUT", "/v1/desktop/gamer-tag", { gamerTag: "Bob" });
  const heard: unknown[] = [];
  const socket = await openPresence(ann, heard);
  const other = await openPresence(bob, []);
  // Ann was there first, and hears of Bob in a later message. Polling the last one passes over the
  // earlier lists.
  await expect.poll(() => heard.at(-1)).toMatchObject({ snapshot: { online: ["Ann", "Bob"] } });
  other.close();
  // The server learns of the closed socket a little later.
  await expect.poll(() => services.presence.online).toEqual(["Ann"]);
  await send(ann, "DELETE", "/v1/desktop/gamer-tag", {});
  // The socket is still open after the tag is gone. The heartbeat gives the server a message to
  // answer with the error.
  socket.send(JSON.stringify({ type: "presence.heartbeat" }));
  await expect.poll(() => heard.at(-1)).toMatchObject({ code: "DESKTOP_GAMER_TAG_REQUIRED" });
});

test("writes an invitation into the folder", async () => {
  const player = await new SignedInstallation().register(services.address);
  const reply = await send(player, "POST", "/v1/desktop/netplay/invites/email", {
    appVersion: "1.0.0",
    clientKind: "desktop",
    gameTitle: "Game",
    inviteCode: "ABCD-EF",
    recipientEmail: "friend@mail.example",
    systemName: "SNES",
  });
  expect(reply.status).toBe(200);
  // The folder has one file and the memory one mail, so the invitation was neither lost nor
  // written twice.
  expect(await readdir(path.join(folder, "mails"))).toHaveLength(1);
  expect(services.invites.mails).toMatchObject([{ to: "friend@mail.example" }]);
});
