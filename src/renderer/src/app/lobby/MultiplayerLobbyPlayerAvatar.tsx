/*
 * Draws a player's picture from the avatar service, or the seat label when there is no service URL
 * or the picture failed to load. The outer span carries the accessible name and the accent colour
 * in both cases, so the inner image has an empty alt text.
 */
import type { NetplayLobbyPlayer } from "@retrovane/shared/netplay";
import { useState } from "react";
import { useDesktopHomeModel } from "../library/useDesktopHomeModel.ts";
import styles from "./lobby-players.module.css";
import {
  createLobbyPlayerAvatarUrl,
  createLobbyPlayerDisplayName,
  resolveLobbyPlayerAccentColor,
} from "./lobby-players.ts";
import type { LobbyPlayerVoicePresentation } from "./lobby-voice.ts";

interface MultiplayerLobbyPlayerAvatarProps {
  lobbyId: string;
  player: NetplayLobbyPlayer | undefined;
  playerIndex: number;
  size?: "roster" | "chat";
  voiceState?: LobbyPlayerVoicePresentation["avatar"];
}

export function MultiplayerLobbyPlayerAvatar({
  lobbyId,
  player,
  playerIndex,
  size = "roster",
  voiceState = "idle",
}: MultiplayerLobbyPlayerAvatarProps) {
  const serviceUrl = useDesktopHomeModel(({ avatarServiceUrl }) => avatarServiceUrl);
  // Holds the URL that failed, not a yes or no, so that a changed URL gets a new try without any
  // reset.
  const [failedUrl, setFailedUrl] = useState("");
  // Without a service URL this stays falsy and the label is shown: index 1 gives "P2".
  const url = serviceUrl && createLobbyPlayerAvatarUrl(serviceUrl, lobbyId, player, playerIndex);
  return (
    <span
      role="img"
      aria-label={`${createLobbyPlayerDisplayName(player, playerIndex)} avatar`}
      className={styles.avatar}
      data-size={size}
      data-voice={voiceState}
      style={{ color: resolveLobbyPlayerAccentColor(player) }}
    >
      {url && url !== failedUrl ? (
        <img
          src={url}
          alt=""
          draggable={false}
          referrerPolicy="no-referrer"
          onError={() => setFailedUrl(url)}
        />
      ) : (
        `P${playerIndex + 1}`
      )}
    </span>
  );
}
