import { useStore } from "zustand";
import { Modal } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { MultiplayerLobbyRoomPanel } from "./MultiplayerLobbyRoomPanel.tsx";
import { MultiplayerLobbySetupPanel } from "./MultiplayerLobbySetupPanel.tsx";

/** The one window of multiplayer: the way into a lobby, then the lobby. Closing it leaves neither. */
export function MultiplayerLobbyModal() {
  const { lobby } = useApplication();
  const modalOpen = useStore(lobby.store, (state) => state.modalOpen);
  const { lobby: record, phase } = useStore(lobby.store, ({ snapshot }) => snapshot);
  if (!modalOpen) return null;
  // Two dialogs: each takes the focus, which was on a control that is gone.
  return record && phase !== "closed" ? (
    <Modal
      key="lobby"
      open
      title="Multiplayer Lobby"
      width="min(1500px, calc(100vw - 28px))"
      style={{ height: "100%" }} // or it would move with each player who joins
      onClose={lobby.closeModal}
    >
      <MultiplayerLobbyRoomPanel lobby={record} />
    </Modal>
  ) : (
    <Modal
      key="setup"
      open
      title="Start Multiplayer"
      width="min(940px, calc(100vw - 32px))"
      onClose={lobby.closeModal}
    >
      <MultiplayerLobbySetupPanel />
    </Modal>
  );
}
