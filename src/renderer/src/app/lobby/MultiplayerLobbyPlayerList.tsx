/*
 * Lists the players in the lobby as cards, with a button to leave it. Each card combines the
 * player's record from the lobby with live state from three stores: whose seat it is, who is muted
 * here, and the state of voice chat. From these it derives one voice presentation, which sets the
 * avatar's look and decides whether the card has an options menu.
 */
import type { NetplayLobby, NetplayLobbyPlayer } from "@retrovane/shared/netplay";
import { EllipsisVertical, LogOut, Mic, MicOff, Users, Volume2, VolumeX } from "lucide-react";
import { useState } from "react";
import { useStore } from "zustand";
import { Button, IconButton, MenuItem, PanelHeader, Popover } from "../../ui-kit/index.ts";
import textStyles from "../../ui-kit/styles/text.module.css";
import { useApplication } from "../root/ApplicationContext.ts";
import { resolveLobbyPlayerReadiness } from "./lobby-game-policy.ts";
import styles from "./lobby-players.module.css";
import {
  createLobbyPlayerDisplayName,
  describeLobbyPlayer,
  resolveLobbyPlayerAccentColor,
} from "./lobby-players.ts";
import {
  createLobbyPlayerVoicePresentation,
  type LobbyPlayerVoicePresentation,
} from "./lobby-voice.ts";
import { MultiplayerLobbyPlayerAvatar } from "./MultiplayerLobbyPlayerAvatar.tsx";

/**
 * The keys are the icon names that voice presentations and the voice status carry; the room's
 * status strip looks its icon up here too.
 */
export const voiceIcons = { mic: Mic, micOff: MicOff, volume: Volume2, volumeOff: VolumeX };

export function MultiplayerLobbyPlayerList({ lobby }: { lobby: NetplayLobby }) {
  const application = useApplication();
  // Occupied seats get a card even when their player isn't connected. With two occupied seats and
  // one connection there are two cards under "1 connected".
  const players = lobby.players.filter(({ occupied }) => occupied);
  const connectedCount = players.filter(({ connected }) => connected).length;
  return (
    <section aria-label="Players" className={styles.players}>
      <PanelHeader
        dense
        icon={<Users size={16} aria-hidden="true" />}
        title="Players"
        subtitle={`${connectedCount} connected`}
      />
      {players.length === 0 && <p className={textStyles.detail}>Waiting for players.</p>}
      {players.map((player) => (
        <PlayerCard key={player.playerIndex} lobby={lobby} player={player} />
      ))}
      <Button size="md" onClick={application.lobby.leaveLobby}>
        <LogOut size={14} aria-hidden="true" />
        Leave
      </Button>
    </section>
  );
}

function PlayerCard({ lobby, player }: { lobby: NetplayLobby; player: NetplayLobbyPlayer }) {
  const application = useApplication();
  const { connected, playerIndex } = player;
  // The selector gives a boolean, so a new snapshot redraws the card through this hook only when
  // the answer changes.
  const isLocal = useStore(
    application.lobby.store,
    ({ snapshot }) => snapshot.assignedPlayerIndex === playerIndex,
  );
  // Mutes are kept by seat index, the same number that the menu passes to togglePeerMuted.
  const isMuted = useStore(application.lobbyUi.store, ({ mutedPlayerIndexes }) =>
    mutedPlayerIndexes.includes(playerIndex),
  );
  const voice = useStore(application.voice.store);
  const presentation = createLobbyPlayerVoicePresentation(
    { isConnected: connected, isLocal, isMuted },
    voice,
  );
  const readiness = resolveLobbyPlayerReadiness({ lobby }, player);
  // A detail of nothing but spaces becomes "" here, and its line is left out.
  const detail = readiness?.detail?.trim();
  const name = createLobbyPlayerDisplayName(player, playerIndex);
  return (
    <div className={styles.card} style={{ borderLeftColor: resolveLobbyPlayerAccentColor(player) }}>
      <MultiplayerLobbyPlayerAvatar
        lobbyId={lobby.lobbyId}
        player={player}
        playerIndex={playerIndex}
        voiceState={presentation.avatar}
      />
      <span className={textStyles.lines}>
        <strong className={styles.name} title={name}>
          {name}
        </strong>
        <span className={textStyles.detail}>{describeLobbyPlayer(player, readiness?.status)}</span>
        {detail && (
          <span className={styles.detail} title={detail}>
            {detail}
          </span>
        )}
      </span>
      {presentation.button && (
        <PlayerVoiceActionsMenu isLocal={isLocal} player={player} presentation={presentation} />
      )}
    </div>
  );
}

interface PlayerVoiceActionsMenuProps {
  isLocal: boolean;
  player: NetplayLobbyPlayer;
  presentation: LobbyPlayerVoicePresentation;
}

/**
 * The menu has a single entry, whose icon, title and state come from the presentation, so that it
 * can't disagree with the avatar, which is drawn from the same object.
 */
function PlayerVoiceActionsMenu({ isLocal, player, presentation }: PlayerVoiceActionsMenuProps) {
  const { lobbyUi, voice } = useApplication();
  const [open, setOpen] = useState(false);
  const { button, label } = presentation;
  // PlayerCard leaves the menu out when there is no button; the check here also narrows the type
  // for the lines below. It has to stay after the hooks, which must run on each render.
  if (!button) return null;
  const { playerIndex } = player;
  const Icon = voiceIcons[button.icon];
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      placement="bottom-end"
      width={224}
      trigger={
        <IconButton
          size="sm"
          active={open}
          aria-label={`Player options for ${createLobbyPlayerDisplayName(player, playerIndex)}`}
        >
          <EllipsisVertical size={15} aria-hidden="true" />
        </IconButton>
      }
    >
      <MenuItem
        size="sm"
        icon={<Icon size={15} aria-hidden="true" />}
        label={button.title}
        description={label}
        selected={button.active}
        disabled={button.disabled}
        onClick={() => {
          // For the local player this switches voice chat's own muted flag, read from the store at
          // the moment of the click. For anyone else it changes only the list of muted seats in
          // lobbyUi.
          if (isLocal) voice.setMuted(!voice.store.getState().muted);
          else lobbyUi.togglePeerMuted(playerIndex);
          setOpen(false);
        }}
      />
    </Popover>
  );
}
