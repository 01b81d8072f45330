/*
 * Offers the ways into a lobby: start one, join one by its code, or pick one from the public list.
 * The panels share the lobby store, whose busy flag disables their controls while an action runs.
 * Joining by code takes two steps through one form: the first submit fetches a preview, the next
 * one joins if that preview has room.
 */
import { Globe, type LucideIcon, Mic, Plus, Search, Users } from "lucide-react";
import { useStore } from "zustand";
import { Button, FormRow, PanelHeader, Surface, Toggle } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { isNetplayInviteCodeComplete } from "./invite-code.ts";
import { LobbyPreviewCard, resolveLobbyPreviewJoinBlockReason } from "./LobbyPreviewCard.tsx";
import styles from "./lobby-setup.module.css";
import { MultiplayerPublicLobbyBrowser } from "./MultiplayerPublicLobbyBrowser.tsx";
import { NetplayInviteCodeInput } from "./NetplayInviteCodeInput.tsx";

export function MultiplayerLobbySetupPanel() {
  return (
    <div className={styles.setup}>
      <StartLobby />
      <JoinLobby />
      <MultiplayerPublicLobbyBrowser />
    </div>
  );
}

/**
 * Both choices are kept in the lobby store, not in this component, so they don't vanish when it
 * unmounts.
 */
function StartLobby() {
  const { lobby } = useApplication();
  const state = useStore(lobby.store);
  return (
    <Surface className={styles.panel}>
      <PanelHeader
        title="Start a Lobby"
        subtitle="Choose games, chat, and launch multiplayer from one room."
      />
      <LobbyChoice
        icon={Mic}
        label="Voice chat"
        name="Use voice chat in this lobby"
        value={state.voiceEnabledForNextLobby}
        onChange={lobby.setVoiceEnabledForNextLobby}
      />
      <LobbyChoice
        icon={Globe}
        label="Public listing"
        name="List this lobby publicly"
        value={state.publicLobbyEnabledForNextLobby}
        onChange={lobby.setPublicLobbyEnabledForNextLobby}
      />
      <Button size="md" variant="primary" disabled={state.busy} onClick={lobby.createLobby}>
        <Plus size={15} aria-hidden="true" />
        Create Lobby
      </Button>
    </Surface>
  );
}

/**
 * The label is the visible text; the longer name is what assistive technology reads for the
 * toggle.
 */
interface LobbyChoiceProps {
  icon: LucideIcon;
  label: string;
  name: string;
  onChange: (value: boolean) => void;
  value: boolean;
}

function LobbyChoice({ icon: Icon, label, name, onChange, value }: LobbyChoiceProps) {
  const { lobby } = useApplication();
  const busy = useStore(lobby.store, (state) => state.busy);
  return (
    <FormRow
      className={styles.choiceRow}
      label={
        <span className={styles.choice}>
          <Icon size={15} aria-hidden="true" />
          {label}
        </span>
      }
      control={<Toggle aria-label={name} disabled={busy} on={value} onChange={onChange} />}
    />
  );
}

function JoinLobby() {
  const { lobby } = useApplication();
  const { busy, inviteCodeInput, preview } = useStore(lobby.store);
  // Stays falsy without a preview, so a reason always belongs to a lobby that has been looked up.
  const blockedReason = preview && resolveLobbyPreviewJoinBlockReason(preview);
  const isComplete = isNetplayInviteCodeComplete(inviteCodeInput);
  // Serves the form and the code field's own onSubmit alike, so both follow the same steps.
  const submit = () => {
    // With no preview this looks the code up. With a full lobby it looks again, since a seat may
    // have become free; a preview with room goes on to the join. The button is disabled for a full
    // lobby, so that second look comes from the code field.
    if (!preview || blockedReason) lobby.previewLobby();
    else lobby.joinLobby();
  };
  const Icon = preview ? Users : Search;
  // Used only once there is a preview; before that the button says "Check".
  const joinLabel = blockedReason ? "Full" : "Join";
  return (
    <Surface className={styles.panel}>
      <PanelHeader
        title="Join Multiplayer Game"
        subtitle="Enter a lobby code to check the room before joining."
      />
      <form
        className={styles.join}
        onSubmit={(event) => {
          // Keeps the browser from submitting the form itself, which would load a new page.
          event.preventDefault();
          submit();
        }}
      >
        <NetplayInviteCodeInput
          disabled={busy}
          value={inviteCodeInput}
          onChange={lobby.setInviteCodeInput}
          onSubmit={submit}
        />
        <Button
          size="md"
          type="submit"
          title={blockedReason}
          variant={isComplete && !blockedReason ? "primary" : "default"}
          disabled={busy || !isComplete || Boolean(blockedReason)}
        >
          <Icon size={15} aria-hidden="true" />
          {preview ? joinLabel : "Check"}
        </Button>
      </form>
      {preview && <LobbyPreviewCard preview={preview} joinBlockedReason={blockedReason} />}
    </Surface>
  );
}
