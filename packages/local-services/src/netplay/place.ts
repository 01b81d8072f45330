import { randomBytes } from "node:crypto";

interface PlacedPlayer {
  installationId: string;
}

/** What a player has in a room or a lobby. It stays for a while when the line breaks. */
export class Place<Player extends PlacedPlayer> {
  player: Player | null = null;
  /** Stays the same for as long as the player has the place. */
  resumeToken = "";
  lastSeenAt = 0;

  constructor(
    readonly index: number,
    readonly role: "host" | "guest",
  ) {}

  keepFor(player: Player): void {
    if (!this.player) this.resumeToken = createToken();
    this.player = player;
    this.lastSeenAt = performance.now();
  }

  giveUp(): void {
    this.player = null;
    this.resumeToken = "";
  }
}

export function createToken(): string {
  return randomBytes(24).toString("base64url");
}

export function findByToken<It extends Place<PlacedPlayer>>(
  places: readonly It[],
  resumeToken: string | null,
): It | undefined {
  return places.find((place) => place.player !== null && place.resumeToken === resumeToken);
}
