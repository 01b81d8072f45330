import type { NetplayLobbyChatMessage } from "@retrovane/shared/netplay";

const echoTimeLimitMs = 8_000;

interface PendingLobbyChatAck {
  body: string;
  playerIndex: number;
  settle(failure?: Error): void;
}

/** Chat lines that the relay has not sent back yet, which alone proves that the others saw them. */
export class PendingChatLines {
  private readonly lines = new Set<PendingLobbyChatAck>();

  wait(body: string, playerIndex: number): Promise<void> {
    return new Promise((resolve, reject) => {
      const line: PendingLobbyChatAck = {
        body,
        playerIndex,
        settle: (failure) => {
          clearTimeout(timer);
          this.lines.delete(line);
          if (failure) reject(failure);
          else resolve();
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
  confirm({ body, playerIndex }: NetplayLobbyChatMessage): void {
    const confirmed = [...this.lines].find(
      (line) => line.playerIndex === playerIndex && line.body === body,
    );
    confirmed?.settle();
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
