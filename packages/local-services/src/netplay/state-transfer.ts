/*
 * Forwards snapshot chunks and their closing manifest to the guest as they come, or sets up a file
 * transfer for the state instead. For a transfer, the host first gets a grant to upload, and the
 * guest gets one to download once the upload is complete. The pending transfer is remembered in
 * between, so the request has to come before its completion. Other message types pass through
 * handle without effect.
 */
import type {
  NetplayEpochs,
  NetplayServerMessage,
  NetplaySnapshotFileRelayGrant,
  NetplaySnapshotManifest,
} from "@retrovane/netplay-sdk";
import type { RoomClientMessage } from "./client-messages.ts";
import type { FileRelay, Transfer } from "./file-relay.ts";
import type { RelaySwitches } from "./relay-switches.ts";
import type { RoomPlace } from "./room-place.ts";

/** Brings the host's state to the other players, through the room or through the file relay. */
export class StateTransfer {
  /**
   * Null until a relay is asked for. A new request replaces it, after which a completion that
   * names the earlier transfer is ignored.
   */
  #relayed: { manifest: NetplaySnapshotManifest; transfer: Transfer } | null = null;

  constructor(
    private readonly epochs: NetplayEpochs,
    private readonly places: readonly RoomPlace[],
    private readonly fileRelay: FileRelay,
    private readonly switches: RelaySwitches,
  ) {}

  handle(message: RoomClientMessage): void {
    const { stateDamage } = this.switches;
    switch (message.type) {
      case "snapshotChunk":
        // Chunks have to pass in order from index 0, because StateDamage starts its hash there and
        // closes it with the manifest.
        this.#sendToGuests({ ...message, chunk: stateDamage.changeChunk(message.chunk) });
        return;
      case "snapshotComplete":
        this.#sendToGuests({ ...message, manifest: stateDamage.changeManifest(message.manifest) });
        return;
      case "snapshotFileRelayRequested": {
        const { manifest } = message;
        const { sha256, totalBytes } = manifest;
        const transfer = this.fileRelay.create({ sha256, sizeBytes: totalBytes });
        this.#relayed = { manifest, transfer };
        for (const place of this.places)
          if (place.role === "host") this.#sendGrant(place, "upload");
        return;
      }
      case "snapshotFileRelayUploadComplete":
        if (this.#relayed?.transfer.id !== message.transferId) return;
        // The host's word isn't enough: the guest gets a grant only when the transfer itself
        // reports that it is ready.
        if (!this.#relayed.transfer.isReady) return;
        for (const place of this.places)
          if (place.role === "guest") this.#sendGrant(place, "download");
    }
  }

  stop(): void {
    for (const { control } of this.places) control?.dropPieces();
  }

  #sendToGuests(message: NetplayServerMessage): void {
    const text = JSON.stringify(message);
    for (const { control, index, role } of this.places) {
      if (role === "guest") control?.sendPiece(text, this.switches.holdBack(message.type, index));
    }
  }

  #sendGrant(
    { control, index, player }: RoomPlace,
    role: NetplaySnapshotFileRelayGrant["role"],
  ): void {
    if (!this.#relayed || !player) return;
    const { manifest, transfer } = this.#relayed;
    // The hash and the size are left out of the grant, since the manifest sent along has them as
    // sha256 and totalBytes.
    const {
      sha256: _sha256,
      sizeBytes: _sizeBytes,
      ...grant
    } = transfer.grant(role, player.origin);
    const type =
      role === "upload" ? "snapshotFileRelayUploadGranted" : "snapshotFileRelayDownloadReady";
    control?.send(
      JSON.stringify({ ...this.epochs, grant: { ...grant, manifest }, type }),
      this.switches.holdBack(type, index),
    );
  }
}
