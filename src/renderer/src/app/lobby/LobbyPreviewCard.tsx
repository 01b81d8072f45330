/*
 * Shows a lobby found by its invite code: whether it can be joined, its game and a few facts. The
 * reason against joining comes in as a prop, so the caller works it out, and the card turns it
 * into an icon and a heading.
 */
import type { NetplayLobbyPreview, NetplayVoiceView } from "@retrovane/shared/netplay";
import { CircleCheck, Gamepad2, Users } from "lucide-react";
import { freshStartLabel } from "../netplay/starting-points.ts";
import { createLobbyPlayerDisplayName } from "./lobby-players.ts";
import styles from "./lobby-setup.module.css";

export function resolveLobbyPreviewJoinBlockReason({
  lobby,
}: NetplayLobbyPreview): string | undefined {
  // One slot without a connected player is enough to leave the lobby open, even if that slot is
  // occupied.
  return lobby.players.every(({ connected }) => connected) ? "Lobby is full." : undefined;
}

function createLobbyPreviewVoiceLabel(voice: NetplayVoiceView | null | undefined): string {
  if (voice?.status === "available") return "Voice available";
  // No voice data and any other status both read as off.
  return voice?.status === "unavailable" ? "Voice unavailable" : "Voice off";
}

interface LobbyPreviewCardProps {
  joinBlockedReason: string | undefined;
  preview: NetplayLobbyPreview;
}

/** What waits behind a code, before the player joins. */
export function LobbyPreviewCard({ joinBlockedReason, preview }: LobbyPreviewCardProps) {
  const { players, selectedGame, voice } = preview.lobby;
  const hosts = players.filter(({ role }) => role === "host");
  // An occupied host slot goes first; an empty one still gives a name to show, and without a host
  // slot the fact reads "Host unavailable".
  const host = hosts.find(({ occupied }) => occupied) ?? hosts[0];
  // Counts connections, not occupied slots: four slots with two connected players read "2 online /
  // 4 slots".
  const onlineCount = players.filter(({ connected }) => connected).length;
  const game = selectedGame?.game;
  const facts = {
    Host: host ? createLobbyPlayerDisplayName(host, host.playerIndex) : "Host unavailable",
    Players: `${onlineCount} online / ${players.length} slots`,
    Start: game?.startStateLabel ?? freshStartLabel,
    Voice: createLobbyPreviewVoiceLabel(voice),
  };
  // Only the presence of a reason counts here; its own text isn't drawn.
  const Icon = joinBlockedReason ? Users : CircleCheck;
  return (
    <div role="status" className={styles.preview}>
      <p className={styles.found} data-full={Boolean(joinBlockedReason)}>
        <Icon size={16} aria-hidden="true" />
        {joinBlockedReason ? "Lobby full" : "Lobby found"}
        <code>{preview.inviteCode}</code>
      </p>
      <p className={styles.game}>
        <Gamepad2 size={16} aria-hidden="true" />
        <strong>{game?.title ?? "Game not chosen"}</strong>
        <span>{game?.systemId ?? "Not selected"}</span>
      </p>
      <dl className={styles.facts}>
        {Object.entries(facts).map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </div>
  );
}
