/*
 * Checks a session's rules one after the other and throws an error with the message of the first
 * that fails; returning means that all checks that apply have passed. Link cable sessions have
 * rules of their own and leave early, the others go on to the identity of the ROM.
 */
import type { NetplaySessionDescriptor } from "@retrovane/shared/netplay";
import { isSha256 } from "./sha256.ts";

/** Throws the first rule that the description of a room breaks. */
export function validateNetplaySessionDescriptor(session: NetplaySessionDescriptor): void {
  const { controller, core, game, hostClientKind, link, romIdentity } = session;
  check(
    hostClientKind == null || hostClientKind === "desktop" || hostClientKind === "android",
    "hostClientKind must be desktop or android",
  );
  check(isSha256(game.romSha256), "game.romSha256 must be 64 hex characters");
  check(
    controller.inputDelayFrames >= 1 && controller.inputDelayFrames <= 8,
    "controller.inputDelayFrames must be in 1..8",
  );
  if (session.mode === "linkCable") {
    if (!link) throw new Error("link descriptor is required for linkCable rooms");
    check(link.maxPlayers === 2, "link.maxPlayers must be 2");
    check(
      link.systemFamily === "gba" && game.systemId === "gba",
      "linkCable rooms currently require gba system descriptors",
    );
    // So `romIdentity` isn't looked at for a link cable room.
    return;
  }
  check(link == null, "link descriptor is only valid for linkCable rooms");
  // The identity may be missing, but one that is given must agree with `game` and `core`.
  if (!romIdentity) return;
  check(
    isSha256(romIdentity.contentHash.replace(/^sha256:/, "")),
    "romIdentity.contentHash must be a SHA-256 digest",
  );
  check(romIdentity.system === game.systemId, "romIdentity.system must match game.systemId");
  check(romIdentity.coreId === core.coreId, "romIdentity.coreId must match core.coreId");
}

function check(holds: boolean, message: string): void {
  if (!holds) throw new Error(message);
}
