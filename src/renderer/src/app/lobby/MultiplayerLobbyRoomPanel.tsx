/*
 * Lays out the room: a status strip, then invite and players on one side, game and chat on the
 * other. The lobby record is handed down as a prop to the parts that need it, while the invite and
 * game panels get none. The strip sums up that record, and adds the connection and voice state
 * from their stores.
 */
import type { NetplayLobby } from "@retrovane/shared/netplay";
import { CircleCheck, Gamepad2, Settings, Users } from "lucide-react";
import { useStore } from "zustand";
import { Button, Pill, Tooltip } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { createMultiplayerLobbyReadyStatusLabel } from "./lobby-players.ts";
import styles from "./lobby-room.module.css";
import { createMultiplayerLobbyVoiceStatus } from "./lobby-voice.ts";
import { MultiplayerLobbyChat } from "./MultiplayerLobbyChat.tsx";
import { MultiplayerLobbyGamePanel } from "./MultiplayerLobbyGamePanel.tsx";
import { MultiplayerLobbyInviteSharePanel } from "./MultiplayerLobbyInviteSharePanel.tsx";
import { MultiplayerLobbyPlayerList, voiceIcons } from "./MultiplayerLobbyPlayerList.tsx";

export function MultiplayerLobbyRoomPanel({ lobby }: { lobby: NetplayLobby }) {
  return (
    <div className={styles.room}>
      <MultiplayerLobbyStatusStrip lobby={lobby} />
      <div className={styles.side}>
        <MultiplayerLobbyInviteSharePanel />
        <MultiplayerLobbyPlayerList lobby={lobby} />
      </div>
      <div className={styles.stage}>
        <MultiplayerLobbyGamePanel />
        <MultiplayerLobbyChat lobby={lobby} />
      </div>
    </div>
  );
}

function MultiplayerLobbyStatusStrip({ lobby }: { lobby: NetplayLobby }) {
  const application = useApplication();
  // The window chooses the room by record and phase, not by this flag, so the room can stay on
  // view with the pill at "Reconnecting".
  const isConnected = useStore(application.lobby.store, ({ snapshot }) => snapshot.connected);
  const voice = createMultiplayerLobbyVoiceStatus(useStore(application.voice.store));
  const onlineCount = lobby.players.filter(({ connected }) => connected).length;
  // Empty seats don't count: three occupied seats with two connections give "2/3 online". The
  // fallback to 1 keeps a lobby without occupied seats from reading "0/0".
  const playerCount = lobby.players.filter(({ occupied }) => occupied).length || 1;
  // Labels double as React keys below, so they have to differ from each other.
  const facts = [
    { icon: Users, label: "Players", value: `${onlineCount}/${playerCount} online` },
    {
      icon: Gamepad2,
      label: "Game",
      value: lobby.selectedGame?.game.title ?? "Choose a game",
    },
    { icon: CircleCheck, label: "Ready", value: createMultiplayerLobbyReadyStatusLabel(lobby) },
    { icon: voiceIcons[voice.icon], label: "Voice", value: voice.label },
  ];
  return (
    <section aria-label="Lobby status" className={styles.strip}>
      <dl>
        {facts.map(({ icon: Icon, label, value }) => (
          <div key={label}>
            <Icon size={15} aria-hidden="true" />
            <dt>{label}</dt>
            <dd title={value}>{value}</dd>
          </div>
        ))}
      </dl>
      <Pill variant={isConnected ? "green" : "amber"}>
        {isConnected ? "Connected" : "Reconnecting"}
      </Pill>
      <Tooltip content="Open settings">
        <Button onClick={() => application.settingsDialog.open()}>
          <Settings size={14} aria-hidden="true" />
          Settings
        </Button>
      </Tooltip>
    </section>
  );
}
