import type {
  NetplayLobbyClientState,
  NetplayLobbyRomTransferGrant,
  NetplayLobbyServerMessage,
} from "@retrovane/netplay-sdk";
import type {
  NetplayLobby,
  NetplayLobbyGameReadiness,
  NetplayLobbySelectedGame,
  NetplayTransferProgress,
} from "@retrovane/shared/netplay";
import type { DesktopNetplayLobbyRomTransferService, RomTransfer } from "./rom-transfer-service.ts";

const mostRequests = 3;

export interface RomRelayLobby {
  applyTransferProgress(progress: NetplayTransferProgress): void;
  getLobbyState(): NetplayLobbyClientState;
  handleLendingFailure(error: Error): void;
  handleLendingStart(): void;
  handleLentRom(sha256: string, filePath: string): void;
  requestRomTransfer(proposalId: string, receiverPlayerIndex: number): void;
  setErrorMessage(message: string): void;
}

/** Lends the selected game for the session: the host sends its ROM to players who lack it. */
export class DesktopNetplayLobbyRomRelayController {
  /** By the game's digest and the receiver; an open one isn't repeated. */
  private readonly requests = new Map<string, { count: number; isOpen: boolean }>();
  /** By the digest of what they move, which other proposals of the same game share. */
  private readonly downloads = new Map<string, AbortController>();
  private readonly uploads = new Map<string, AbortController>();

  constructor(
    private readonly service: DesktopNetplayLobbyRomTransferService,
    private readonly lobby: RomRelayLobby,
  ) {}

  /** For another lobby: what still runs for this one ends. */
  clear(): void {
    this.requests.clear();
    this.endTransfers(() => true);
  }

  handleServerMessage(message: NetplayLobbyServerMessage): void {
    const wantedSha256 = this.findSelection()?.game.contentSha256;
    this.endTransfers((sha256) => sha256 !== wantedSha256);
    if (message.type === "romTransferUploadGranted") void this.upload(message.grant);
    if (message.type === "romTransferDownloadReady") void this.download(message.grant);
    const isStale = message.type === "error" && message.code === "staleLobbyEpoch";
    // While the host was away its grants were lost.
    if (isStale || message.type === "lobbyJoined") this.forgetOpenRequests();
  }

  /** The host's part; of everybody else this asks nothing. */
  requestTransfersForMissingPlayers(): void {
    const { assignedPlayerIndex, lobby } = this.lobby.getLobbyState();
    const self = lobby?.players.find(({ playerIndex }) => playerIndex === assignedPlayerIndex);
    const selected = lobby?.selectedGame;
    if (!selected || self?.role !== "host" || selected.game.isLendable === false) return;
    const { contentSha256: sha256 } = selected.game;
    if (!sha256) return;
    // Whoever takes a free place is somebody else.
    for (const { occupied, playerIndex } of lobby.players) {
      if (!occupied) this.requests.delete(createRequestKey(sha256, playerIndex));
    }
    for (const readiness of lobby.gameReadiness ?? []) {
      if (readiness.proposalId === selected.proposalId) {
        this.requestTransfer(lobby, readiness, sha256);
      }
    }
  }

  private requestTransfer(
    lobby: NetplayLobby,
    readiness: NetplayLobbyGameReadiness,
    sha256: string,
  ): void {
    if (this.uploads.has(sha256)) return;
    const { playerIndex, proposalId, status } = readiness;
    const key = createRequestKey(sha256, playerIndex);
    const request = this.requests.get(key) ?? { count: 0, isOpen: false };
    // Who isn't there gets no grant.
    const isThere = lobby.players.some((it) => it.playerIndex === playerIndex && it.connected);
    if (status !== "missingRom" || !isThere) request.isOpen = false;
    if (request.isOpen || request.count >= mostRequests) return;
    if (!shouldRequestDesktopNetplayLobbyRomRelay(lobby, readiness)) return;
    try {
      this.lobby.requestRomTransfer(proposalId, playerIndex);
      this.requests.set(key, { count: request.count + 1, isOpen: true });
    } catch (error) {
      this.lobby.setErrorMessage((error as Error).message);
    }
  }

  private forgetOpenRequests(): void {
    for (const request of this.requests.values()) request.isOpen = false;
  }

  private async upload(grant: NetplayLobbyRomTransferGrant): Promise<void> {
    const game = this.findSelection()?.game;
    if (game?.contentSha256 !== grant.sha256) return;
    const move = (transfer: RomTransfer) => this.service.uploadRom({ ...transfer, game });
    await this.transfer(this.uploads, grant, move, () => this.forgetOpenRequests());
    this.requestTransfersForMissingPlayers();
  }

  private async download(grant: NetplayLobbyRomTransferGrant): Promise<void> {
    const { lobby } = this.lobby.getLobbyState();
    // Nothing else than the selected game is taken, whatever the other side offers.
    if (!lobby || lobby.selectedGame?.game.contentSha256 !== grant.sha256) return;
    if (this.downloads.has(grant.sha256)) return;
    this.lobby.handleLendingStart();
    const move = async (transfer: RomTransfer) => {
      const filePath = await this.service.downloadRom({ ...transfer, lobbyId: lobby.lobbyId });
      if (!transfer.signal.aborted) this.lobby.handleLentRom(grant.sha256, filePath);
    };
    await this.transfer(this.downloads, grant, move, (error) =>
      this.lobby.handleLendingFailure(error),
    );
  }

  private async transfer(
    transfers: Map<string, AbortController>,
    grant: NetplayLobbyRomTransferGrant,
    move: (transfer: RomTransfer) => Promise<void>,
    handleFailure: (error: Error) => void,
  ): Promise<void> {
    const abort = new AbortController();
    const { signal } = abort;
    const { role, sha256, transferId } = grant;
    const report = (progress: NetplayTransferProgress) => {
      const proposalId = this.findSelection()?.proposalId;
      if (!signal.aborted) this.lobby.applyTransferProgress({ ...progress, proposalId });
    };
    transfers.set(sha256, abort);
    try {
      await move({ grant, onProgress: report, signal });
    } catch (error) {
      if (signal.aborted) return;
      report({ ...failedProgress, role, transferId });
      this.lobby.setErrorMessage((error as Error).message);
      handleFailure(error as Error);
    } finally {
      if (transfers.get(sha256) === abort) transfers.delete(sha256);
    }
  }

  private endTransfers(isUnwanted: (sha256: string) => boolean): void {
    for (const transfers of [this.downloads, this.uploads]) {
      for (const [sha256, abort] of transfers) {
        if (!isUnwanted(sha256)) continue;
        abort.abort();
        transfers.delete(sha256);
      }
    }
  }

  private findSelection(): NetplayLobbySelectedGame | null {
    return this.lobby.getLobbyState().lobby?.selectedGame ?? null;
  }
}

function createRequestKey(sha256: string, receiverPlayerIndex: number): string {
  return `${sha256}:${receiverPlayerIndex}`;
}

const failedProgress = {
  bytesComplete: 0,
  bytesTotal: 0,
  chunkIndex: null,
  percentComplete: 0,
  phase: "failed",
  purpose: "temporary-rom",
} as const;

/** Whether a player lacks the ROM and everybody concerned is there and able to lend it. */
export function shouldRequestDesktopNetplayLobbyRomRelay(
  { capabilities, players }: NetplayLobby,
  { playerIndex, status }: Pick<NetplayLobbyGameReadiness, "playerIndex" | "status">,
): boolean {
  const host = players.find(({ role }) => role === "host");
  const receiver = players.find((player) => player.playerIndex === playerIndex);
  return (
    status === "missingRom" &&
    capabilities.supportsTemporarySessionRomRelay === true &&
    [host, receiver].every(
      (player) =>
        player?.connected === true && player.capabilities.supportsTemporarySessionRomRelay === true,
    )
  );
}
