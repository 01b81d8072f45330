/*
 * Counts how often the host's relay controller asks for a ROM transfer when the guest's line, the
 * selection and a running upload change in various orders. A faked service leaves the upload
 * pending until a step ends it, and a local lobby object is what the controller reads as its
 * state. Each case starts with one request made and granted, then runs its named steps one by one
 * and compares the total.
 */
import { initialLobbyClientState } from "@retrovane/netplay-sdk";
import type { NetplayLobby, NetplayLobbyReadinessStatus } from "@retrovane/shared/netplay";
import { expect, it, vi } from "vitest";
import { DesktopNetplayLobbyRomRelayController } from "./rom-relay-controller.ts";
import type { DesktopNetplayLobbyRomTransferService, RomTransfer } from "./rom-transfer-service.ts";
import { createPlayer } from "./testing/scripted-lobby.ts";

const sha256 = "a".repeat(64);

/** A host, a guest who lacks the game, and an upload of two pieces that has begun. */
function startLending() {
  let endUpload = () => {};
  let tellProgress: RomTransfer["onProgress"] = () => {};
  const service = {
    uploadRom: ({ onProgress }: RomTransfer) => {
      tellProgress = onProgress;
      // Pending until the step "upload ends". While it is, the controller starts no other request.
      return new Promise<void>((resolve) => {
        endUpload = resolve;
      });
    },
  } as unknown as DesktopNetplayLobbyRomTransferService;
  const requestRomTransfer = vi.fn();
  let proposalCount = 0;
  let lobby = {
    capabilities: createPlayer(0).capabilities,
    players: [createPlayer(0), createPlayer(1)],
  } as NetplayLobby;
  const controller = new DesktopNetplayLobbyRomRelayController(service, {
    applyTransferProgress: () => {},
    askAgain: () => {},
    getLobbyState: () => ({ ...initialLobbyClientState(), assignedPlayerIndex: 0, lobby }),
    handleLendingFailure: () => {},
    handleLendingStart: () => {},
    handleLentRom: () => {},
    requestRomTransfer,
    setErrorMessage: () => {},
  });
  const change = (changes: Partial<NetplayLobby>) => {
    lobby = { ...lobby, ...changes };
    // The message itself says nothing. It makes the controller compare the selected game with the
    // last one before it looks for players who lack the ROM.
    controller.handleServerMessage({ type: "pong" });
    controller.requestTransfersForMissingPlayers();
  };
  const say = (status: NetplayLobbyReadinessStatus) => {
    const proposalId = String(proposalCount);
    change({
      gameReadiness: [{ detail: null, playerIndex: 1, proposalId, status, updatedAtMs: 0 }],
    });
  };
  const setThere = (connected: boolean) =>
    change({ players: [createPlayer(0), createPlayer(1, { connected })] });
  const steps = {
    "chosen anew": () => {
      // The digest stays the same, so the running upload goes on. Just the proposal is new, and
      // with it the number of tries.
      proposalCount += 1;
      const game = { contentSha256: sha256, coreId: "snes9x", systemId: "snes", title: "Game" };
      const selectedGame = { game, proposalId: String(proposalCount) };
      change({ gameReadiness: [], selectedGame } as Partial<NetplayLobby>);
    },
    "first piece sent": () =>
      tellProgress({ bytesComplete: 1, bytesTotal: 2 } as Parameters<typeof tellProgress>[0]),
    "guest asks again": () => {
      // The other status closes the open request. Without it the second "missingRom" would change
      // nothing.
      say("unknown");
      say("missingRom");
    },
    "guest away": () => setThere(false),
    "guest back": () => {
      setThere(true);
      // While the guest was away the request was marked as open, so coming back must also begin
      // with another status.
      say("unknown");
      say("missingRom");
    },
    "upload ends": () => endUpload(),
  };
  steps["chosen anew"]();
  // Makes the first request, which is included in each expected count. The grant below then starts
  // the upload.
  say("missingRom");
  const grant = {
    proposalId: "1",
    role: "upload",
    sha256,
    transferId: "t",
  } as RomTransfer["grant"];
  controller.handleServerMessage({ grant, type: "romTransferUploadGranted" });
  return { requestRomTransfer, steps };
}

type Step = keyof ReturnType<typeof startLending>["steps"];

// The first piece decides. If the guest asks again before it, the progress marks the request as
// open and the running upload serves it: 1 in all. If the guest asks after it, the request waits
// for the upload to end and is then made: 2. Four repeats on an unbroken line stop at 3, the most
// for one proposal, while four returns after a lost line each start the count anew: 1 + 4 = 5.
it.each<[number, Step[]]>([
  [1, ["first piece sent", "upload ends"]],
  [1, ["guest away", "guest back", "first piece sent", "upload ends"]],
  [1, ["guest asks again", "first piece sent", "upload ends"]],
  [1, ["guest away", "chosen anew", "guest back", "first piece sent", "upload ends"]],
  [2, ["first piece sent", "guest away", "upload ends", "guest back"]],
  [2, ["guest away", "chosen anew", "first piece sent", "upload ends", "guest back"]],
  // The relay may have offered it in between.
  [2, ["first piece sent", "guest away", "guest back", "upload ends"]],
  [2, ["first piece sent", "guest asks again", "upload ends"]],
  [2, ["first piece sent", "upload ends", "guest asks again"]],
  // A lost line is no failure.
  [5, ["upload ends", ...Array(4).fill(["guest away", "guest back"]).flat()]],
  [3, ["upload ends", ...Array(4).fill("guest asks again")]],
])("a ROM is asked for %i times in all: %j", async (count, path) => {
  const { requestRomTransfer, steps } = startLending();
  for (const step of path) {
    steps[step]();
    // Lets what follows the end of an upload run before the next step. Otherwise that step would
    // still find the upload under way.
    await new Promise((resolve) => setImmediate(resolve));
  }
  expect(requestRomTransfer).toHaveBeenCalledTimes(count);
});
