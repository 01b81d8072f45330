import type { NetplayLobbyClientState } from "@retrovane/netplay-sdk";
import type {
  LobbyGameCandidate,
  NetplayLobbyReadinessStatus,
  NetplayLobbySelectedGame,
} from "@retrovane/shared/netplay";
import type { DesktopNetplayLocalRomFinder, LocalRom } from "./local-rom-finder.ts";

export interface ReadinessReport {
  detail: string | null;
  proposalId: string;
  status: NetplayLobbyReadinessStatus;
}

interface ReadinessLobby {
  getLobbyState(): NetplayLobbyClientState;
  handleError(error: Error): void;
  sendReadiness(report: ReadinessReport): void;
  setSelectedLocalRom(rom: LocalRom | null): void;
}

/** Tells the lobby whether this player has the selected game. Being ready is the player's own word. */
export class DesktopNetplayLobbyReadinessReporter {
  private generation = 0;
  private lastReport: Promise<void> = Promise.resolve();
  private reportedProposalId?: string;
  private readyProposalId?: string;
  private missingProposalId?: string;
  /** Until a ROM is on its way: what was offered before has got lost, and so may the next words. */
  private isAskingAgain = false;
  private lendingFailure?: { message: string; sha256: string };

  constructor(
    private readonly roms: DesktopNetplayLocalRomFinder,
    private readonly lobby: ReadinessLobby,
  ) {}

  /** For another lobby: what still runs for this one counts no longer. */
  reset(): void {
    this.generation += 1;
    this.reportedProposalId = undefined;
    this.readyProposalId = undefined;
    this.missingProposalId = undefined;
    this.isAskingAgain = false;
    this.lendingFailure = undefined;
  }

  /** To be called after each message: most have nothing new to tell. */
  queueReport(): void {
    const { generation } = this;
    const isCurrent = () => generation === this.generation;
    this.lastReport = this.lastReport
      .then(() => (isCurrent() ? this.report(isCurrent) : undefined))
      .catch((error) => {
        if (isCurrent()) this.lobby.handleError(error);
      });
  }

  /** The player's choice isn't taken back by a report that was under way. */
  noteChoice({ proposalId, status }: ReadinessReport): void {
    this.readyProposalId = status === "ready" ? proposalId : undefined;
  }

  /** The selected ROM may be there now, or be gone. */
  reportAgain(lendingFailure?: Error): void {
    const sha256 = this.findSelection()?.game.contentSha256;
    this.reportedProposalId = undefined;
    this.lendingFailure =
      lendingFailure && sha256 ? { message: lendingFailure.message, sha256 } : undefined;
    this.isAskingAgain ||= this.lendingFailure !== undefined;
    this.queueReport();
  }

  /** A missing ROM may have been offered while this player was away: the next report asks for it. */
  askAgain(): void {
    this.reportedProposalId = undefined;
    this.isAskingAgain = this.findSelection() !== null;
  }

  /** What went wrong before needn't be said while the ROM is on its way. */
  noteLendingStart(): void {
    this.isAskingAgain = false;
    if (this.lendingFailure) this.reportAgain();
  }

  /** The library has changed: a game that was missing may be there now. */
  async lookAgain(): Promise<void> {
    const selection = this.findSelection();
    if (!selection || selection.proposalId !== this.missingProposalId) return;
    if (await this.roms.find(selection.game)) this.reportAgain();
  }

  private async report(isCurrent: () => boolean): Promise<void> {
    const selection = this.findSelection();
    if (!selection) {
      this.reportedProposalId = undefined;
      this.lobby.setSelectedLocalRom(null);
      return;
    }
    const { game, proposalId } = selection;
    if (proposalId === this.reportedProposalId && this.isReportKnown(proposalId)) return;
    const rom = await this.roms.find(game);
    if (!isCurrent() || this.findSelection()?.proposalId !== proposalId) return;
    this.lobby.setSelectedLocalRom(rom);
    this.missingProposalId = rom ? undefined : proposalId;
    if (!rom) {
      this.readyProposalId = undefined;
      this.reportMissingRom(selection);
    } else {
      const status = proposalId === this.readyProposalId ? "ready" : "notReady";
      const isSaid = status === "ready" && this.isReportKnown(proposalId);
      if (!isSaid) this.lobby.sendReadiness({ detail: null, proposalId, status });
    }
    this.reportedProposalId = proposalId;
  }

  private reportMissingRom({ game, proposalId }: NetplayLobbySelectedGame): void {
    const failure =
      this.lendingFailure?.sha256 === game.contentSha256 ? this.lendingFailure : undefined;
    if (this.isAskingAgain && proposalId !== this.reportedProposalId) {
      // The host lends a ROM again only to those who have said something else in between.
      this.lobby.sendReadiness({ detail: null, proposalId, status: "unknown" });
    }
    const detail = failure?.message ?? explainMissingRom(game);
    this.lobby.sendReadiness({ detail, proposalId, status: "missingRom" });
  }

  private findSelection(): NetplayLobbySelectedGame | null {
    return this.lobby.getLobbyState().lobby?.selectedGame ?? null;
  }

  private isReportKnown(proposalId: string): boolean {
    const { assignedPlayerIndex, lobby } = this.lobby.getLobbyState();
    return (lobby?.gameReadiness ?? []).some(
      (entry) => entry.playerIndex === assignedPlayerIndex && entry.proposalId === proposalId,
    );
  }
}

function explainMissingRom({ contentSha256, isLendable }: LobbyGameCandidate): string {
  if (!contentSha256) return "Selected game does not include a ROM fingerprint.";
  return isLendable === false
    ? "This disc can't be lent. Add your own copy of the game to play."
    : "Waiting for temporary session access from the host.";
}
