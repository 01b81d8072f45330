import type {
  DesktopNetplayLobbyStateSnapshot,
  NetplayLobbyChatMessage,
} from "@retrovane/shared/netplay";

const echoTimeLimitMs = 8_000;

interface PendingLobbyChatAck {
  body: string;
  playerIndex: number;
  settle(outcome: DesktopNetplayLobbyStateSnapshot | Error): void;
}

/** Chat lines that the relay has not sent back yet, which alone proves that the others saw them. */
export class PendingChatLines {
  private readonly lines = new Set<PendingLobbyChatAck>();

  wait(body: string, playerIndex: number): Promise<DesktopNetplayLobbyStateSnapshot> {
    return new Promise((resolve, reject) => {
      const line: PendingLobbyChatAck = {
        body,
        playerIndex,
        settle: (outcome) => {
          clearTimeout(timer);
          this.lines.delete(line);
          if (outcome instanceof Error) reject(outcome);
          else resolve(outcome);
        },
      };
      const timer = setTimeout(
        () => line.settle(new Error("Lobby chat message was not confirmed by the server.")),
        echoTimeLimitMs,
      ).unref();
      this.lines.add(line);
    });
  }

  /** Of several equal lines the oldest is meant. */
  confirm(
    { body, playerIndex }: NetplayLobbyChatMessage,
    snapshot: DesktopNetplayLobbyStateSnapshot,
  ): void {
    const confirmed = [...this.lines].find(
      (line) => line.playerIndex === playerIndex && line.body === body,
    );
    confirmed?.settle(snapshot);
  }

  fail(error: Error): void {
    for (const line of this.lines) line.settle(error);
  }
}

/** One line of what may have been typed or pasted as several. */
export function normalizeLobbyChatBody(body: string): string {
  return body
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter((line) => line !== "")
    .join(" ");
}
