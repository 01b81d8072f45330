import type {
  NetplayLobbyClientState,
  NetplayLobbyRomTransferGrant,
  NetplayLobbyServerMessage,
} from "@retrovane/netplay-sdk";
import { withPlainReason } from "@retrovane/node-kit/system-reason";
import type {
  NetplayLobby,
  NetplayLobbyGameReadiness,
  NetplayLobbySelectedGame,
  NetplayTransferProgress,
} from "@retrovane/shared/netplay";
import { isGameReceived } from "./lobby-state-store.ts";
import type { DesktopNetplayLobbyRomTransferService, RomTransfer } from "./rom-transfer-service.ts";

const mostRequests = 3;

/** What the host has asked of the relay for one player. */
interface LendingRequest {
  /** Since a line broke: what that has cost is no failure. */
  count: number;
  isGranted: boolean;
  /** An open one isn't repeated until the player says anew that the ROM is missing. */
  isOpen: boolean;
  proposalId: string;
}

export interface RomRelayLobby {
  applyTransferProgress(progress: NetplayTransferProgress): void;
  askAgain(): void;
  getLobbyState(): NetplayLobbyClientState;
  handleLendingFailure(error: Error): void;
  handleLendingStart(): void;
  handleLentRom(sha256: string, filePath: string): void;
  requestRomTransfer(proposalId: string, receiverPlayerIndex: number): void;
  setErrorMessage(message: string): void;
}

/** Lends the selected game for the session: the host sends its ROM to players who lack it. */
export class DesktopNetplayLobbyRomRelayController {
  /** For the selected game, by the receiver. */
  private readonly requests = new Map<number, LendingRequest>();
  private selectedSha256?: string | null;
  private readonly downloads = new Set<AbortController>();
  private readonly uploads = new Set<AbortController>();

  constructor(
    private readonly service: DesktopNetplayLobbyRomTransferService,
    private readonly lobby: RomRelayLobby,
  ) {}

  /** For another game or lobby: what still runs for this one ends. */
  clear(): void {
    this.requests.clear();
    endAll(this.downloads);
    endAll(this.uploads);
  }

  handleServerMessage(message: NetplayLobbyServerMessage): void {
    const selectedSha256 = this.findSelection()?.game.contentSha256;
    if (selectedSha256 !== this.selectedSha256) this.clear();
    this.selectedSha256 = selectedSha256;
    const state = this.lobby.getLobbyState();
    if (isGameReceived("upload", state)) endAll(this.uploads);
    else if (message.type === "romTransferUploadGranted") void this.upload(message.grant);
    if (isGameReceived("download", state)) endAll(this.downloads);
    else if (message.type === "romTransferDownloadReady") void this.download(message.grant);
    if (message.type === "lobbyJoined") {
      // What was granted and offered while this player was away is lost.
      this.changeRequests({ count: 0, isOpen: false });
      if (this.downloads.size === 0) this.lobby.askAgain();
    } else if (message.type === "error" && message.code === "staleLobbyEpoch") {
      this.changeRequests({ isOpen: false });
    }
  }

  /** The host's part; of everybody else this asks nothing. */
  requestTransfersForMissingPlayers(): void {
    const { assignedPlayerIndex, lobby } = this.lobby.getLobbyState();
    const self = lobby?.players.find(({ playerIndex }) => playerIndex === assignedPlayerIndex);
    const selected = lobby?.selectedGame;
    if (!selected || self?.role !== "host" || selected.game.isLendable === false) return;
    if (!selected.game.contentSha256) return;
    for (const { connected, playerIndex } of lobby.players) {
      const request = this.requests.get(playerIndex);
      // Whoever comes, or comes back, asks anew.
      if (request && !connected) Object.assign(request, { count: 0, isOpen: true });
    }
    for (const readiness of lobby.gameReadiness ?? []) {
      if (readiness.proposalId === selected.proposalId) this.requestTransfer(lobby, readiness);
    }
  }

  private requestTransfer(lobby: NetplayLobby, readiness: NetplayLobbyGameReadiness): void {
    const { playerIndex, proposalId, status } = readiness;
    const request = this.findRequest(playerIndex, proposalId);
    if (status !== "missingRom") request.isOpen = false;
    if (request.isOpen || request.count >= mostRequests || this.uploads.size > 0) return;
    if (!shouldRequestDesktopNetplayLobbyRomRelay(lobby, readiness)) return;
    try {
      this.lobby.requestRomTransfer(proposalId, playerIndex);
      request.count += 1;
      request.isGranted = false;
      request.isOpen = true;
    } catch (error) {
      this.lobby.setErrorMessage((error as Error).message);
    }
  }

  /** Each proposal has its own tries. What was granted serves the next, too; the relay drops the rest. */
  private findRequest(playerIndex: number, proposalId: string): LendingRequest {
    const known = this.requests.get(playerIndex);
    if (known?.proposalId === proposalId) return known;
    const isGranted = known?.isGranted === true;
    const request = { count: 0, isGranted, isOpen: isGranted && known.isOpen, proposalId };
    this.requests.set(playerIndex, request);
    return request;
  }

  private changeRequests(changes: Partial<LendingRequest>): void {
    for (const request of this.requests.values()) Object.assign(request, changes);
  }

  private async upload(grant: NetplayLobbyRomTransferGrant): Promise<void> {
    const game = this.findSelection()?.game;
    if (game?.contentSha256 !== grant.sha256) return;
    for (const request of this.requests.values()) {
      if (request.proposalId === grant.proposalId) request.isGranted = true;
    }
    const move = ({ onProgress, ...transfer }: RomTransfer) =>
      this.service.uploadRom({
        ...transfer,
        game,
        onProgress: (progress) => {
          onProgress(progress);
          if (progress.bytesComplete === progress.bytesTotal) return;
          // Whoever has asked again before the last piece goes out is offered what is being sent.
          for (const request of this.requests.values()) request.isOpen ||= request.isGranted;
        },
      });
    await this.transfer(this.uploads, grant, move, () => this.changeRequests({ isOpen: false }));
    this.requestTransfersForMissingPlayers();
  }

  private async download(grant: NetplayLobbyRomTransferGrant): Promise<void> {
    const { lobby } = this.lobby.getLobbyState();
    // Nothing else than the selected game is taken, whatever the other side offers.
    if (lobby?.selectedGame?.game.contentSha256 !== grant.sha256) return;
    if (this.downloads.size > 0) return;
    const { lobbyId, selectedGame } = lobby;
    const { fileExtension } = selectedGame.game;
    this.lobby.handleLendingStart();
    const move = async (transfer: RomTransfer) => {
      const filePath = await this.service.downloadRom({ ...transfer, fileExtension, lobbyId });
      if (!transfer.signal.aborted) this.lobby.handleLentRom(grant.sha256, filePath);
    };
    await this.transfer(this.downloads, grant, move, (error) =>
      this.lobby.handleLendingFailure(error),
    );
  }

  private async transfer(
    transfers: Set<AbortController>,
    grant: NetplayLobbyRomTransferGrant,
    move: (transfer: RomTransfer) => Promise<void>,
    handleFailure: (error: Error) => void,
  ): Promise<void> {
    const abort = new AbortController();
    const { signal } = abort;
    const { role, transferId } = grant;
    const report = (progress: NetplayTransferProgress) => {
      const proposalId = this.findSelection()?.proposalId;
      if (!signal.aborted) this.lobby.applyTransferProgress({ ...progress, proposalId });
    };
    transfers.add(abort);
    try {
      await move({ grant, onProgress: report, signal });
    } catch (error) {
      if (signal.aborted) return;
      report({ ...failedProgress, role, transferId });
      // The other players read it, too: it names no places.
      const reason = withPlainReason(error) as Error;
      this.lobby.setErrorMessage(reason.message);
      handleFailure(reason);
    } finally {
      transfers.delete(abort);
    }
  }

  private findSelection(): NetplayLobbySelectedGame | null {
    return this.lobby.getLobbyState().lobby?.selectedGame ?? null;
  }
}

function endAll(transfers: Set<AbortController>): void {
  for (const transfer of transfers) transfer.abort();
  transfers.clear();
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
