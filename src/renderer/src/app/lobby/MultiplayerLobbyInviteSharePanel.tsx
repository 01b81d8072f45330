/*
 * Shows the lobby's invite code with a copy button, and a form that mails the code to one address.
 * The code comes from the lobby store's snapshot. The address, its touched flag and the sending
 * flag live in the lobbyUi store, so a half-typed address isn't lost when this component unmounts.
 */
import { isValidDesktopNetplayInviteEmail } from "@retrovane/shared/netplay";
import { Copy, Mail, Send } from "lucide-react";
import { useId } from "react";
import { useStore } from "zustand";
import { Button, Input, PanelHeader } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { formatNetplayInviteCodeInput } from "./invite-code.ts";
import styles from "./lobby-room.module.css";

/** How others get to know the lobby's code. */
export function MultiplayerLobbyInviteSharePanel() {
  const { lobby, lobbyUi } = useApplication();
  const inviteCode = useStore(lobby.store, ({ snapshot }) => snapshot.inviteCode);
  const {
    inviteEmailAddress: text,
    inviteEmailSending: isSending,
    inviteEmailTouched,
  } = useStore(lobbyUi.store);
  const fieldId = useId();
  const isValid = isValidDesktopNetplayInviteEmail(text.trim());
  // An address counts as wrong only after the field has been touched, by leaving it or by
  // submitting, and not while it is blank: "" or three spaces show no problem, though neither can
  // be sent.
  const isWrong = inviteEmailTouched && text.trim() !== "" && !isValid;
  return (
    <section aria-label="Invite" className={styles.invite}>
      <PanelHeader dense title="Invite Code" subtitle="Copy it or send it by email." />
      <div className={styles.line}>
        <code className={styles.code}>
          {inviteCode ? formatNetplayInviteCodeInput(inviteCode) : "---- --"}
        </code>
        <Button disabled={!inviteCode} onClick={lobby.copyInviteCode}>
          <Copy size={14} aria-hidden="true" />
          Copy
        </Button>
      </div>
      <form
        noValidate
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a new page.
          event.preventDefault();
          lobbyUi.touchInviteEmail();
          // The lobby store supplies the sending function and lobbyUi runs it, which lets lobbyUi
          // keep the draft and the sending flag together.
          if (inviteCode && isValid) lobbyUi.sendInviteEmail(lobby.emailInvite);
        }}
      >
        <label htmlFor={fieldId} className={styles.emailLabel}>
          <Mail size={14} aria-hidden="true" />
          Email invite
        </label>
        <div className={styles.line}>
          <Input
            id={fieldId}
            type="email"
            autoComplete="email"
            inputMode="email"
            placeholder="friend@example.com"
            aria-invalid={isWrong}
            disabled={isSending}
            value={text}
            onBlur={lobbyUi.touchInviteEmail}
            onChange={(event) => lobbyUi.setInviteEmailAddress(event.target.value)}
          />
          <Button type="submit" disabled={isSending || !inviteCode || !isValid}>
            <Send size={14} aria-hidden="true" />
            {isSending ? "Sending" : "Send"}
          </Button>
        </div>
        {isWrong && (
          <p role="alert" className={styles.problem}>
            Enter a valid email address.
          </p>
        )}
      </form>
    </section>
  );
}
