/*
 * Draws the lobby's messages and the bar that sends new ones. Messages and the connection state
 * come from the lobby store, while the draft lives in this component. Sending goes through the
 * application, and this code adds no message of its own: the list changes when the store's
 * snapshot does. Each message looks up its author among the lobby's current players.
 */
import type { NetplayLobby, NetplayLobbyChatMessage } from "@retrovane/shared/netplay";
import { useLayoutEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { ChatBar, ChatMsg } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import {
  createLobbyPlayerTitle,
  hasLobbyPlayerDisplayName,
  resolveLobbyPlayerAccentColor,
} from "./lobby-players.ts";
import styles from "./lobby-room.module.css";
import { MultiplayerLobbyPlayerAvatar } from "./MultiplayerLobbyPlayerAvatar.tsx";

/**
 * An undefined locale means the default one of the runtime. The format getter returns a bound
 * function, so it works without its formatter.
 */
const { format: formatMessageTime } = new Intl.DateTimeFormat(undefined, {
  hour: "numeric",
  minute: "2-digit",
});

export function MultiplayerLobbyChat({ lobby }: { lobby: NetplayLobby }) {
  const application = useApplication();
  const messages = useStore(application.lobby.store, ({ snapshot }) => snapshot.chatMessages);
  const isConnected = useStore(application.lobby.store, ({ snapshot }) => snapshot.connected);
  const [draft, setDraft] = useState("");
  const [isSending, setIsSending] = useState(false);
  const listRef = useRef<HTMLDivElement>(null);
  // Runs before the browser paints, so a new message appears with the list already at its end. It
  // also pulls down a reader who had scrolled up.
  useLayoutEffect(() => {
    if (messages.length > 0) listRef.current?.scrollTo({ top: listRef.current.scrollHeight });
  }, [messages]);
  const send = async (text: string) => {
    setIsSending(true);
    // The draft is emptied only after a successful send, so a refused message stays there to be
    // sent again. The bar is disabled meanwhile, which keeps newly typed text from being lost with
    // it.
    if (await application.lobby.sendChat(text)) setDraft("");
    setIsSending(false);
  };
  return (
    <section aria-label="Lobby chat" className={styles.chat}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: scrolled by keyboard */}
      <div ref={listRef} role="log" className={styles.messages} tabIndex={0}>
        {messages.length === 0 && <p className={styles.noMessages}>No messages yet.</p>}
        {messages.map((message) => (
          <LobbyMessage key={message.messageId} lobby={lobby} message={message} />
        ))}
      </div>
      <ChatBar
        placeholder="Message the lobby"
        disabled={!isConnected || isSending}
        value={draft}
        onChange={setDraft}
        onSend={send}
      />
    </section>
  );
}

interface LobbyMessageProps {
  lobby: NetplayLobby;
  message: NetplayLobbyChatMessage;
}

function LobbyMessage({ lobby, message }: LobbyMessageProps) {
  const application = useApplication();
  const { body, playerIndex, sentAtMs } = message;
  const isSelf = useStore(
    application.lobby.store,
    ({ snapshot }) => snapshot.assignedPlayerIndex === playerIndex,
  );
  // An empty slot isn't taken for the author. Without a match the player is undefined, and the
  // title, colour and avatar have to cope with the index or nothing.
  const player = lobby.players.find((it) => it.occupied && it.playerIndex === playerIndex);
  const title = createLobbyPlayerTitle(player, playerIndex);
  return (
    <ChatMsg
      avatarAsNode
      avatar={
        <MultiplayerLobbyPlayerAvatar
          lobbyId={lobby.lobbyId}
          player={player}
          playerIndex={playerIndex}
          size="chat"
        />
      }
      name={
        <span title={player?.displayName ?? undefined}>
          <span style={{ color: resolveLobbyPlayerAccentColor(player) }}>
            {isSelf ? `${title} / You` : title}
          </span>
          {hasLobbyPlayerDisplayName(player) && ` ${player?.displayName}`}
        </span>
      }
      time={formatMessageTime(sentAtMs)}
      self={isSelf}
    >
      {body}
    </ChatMsg>
  );
}
