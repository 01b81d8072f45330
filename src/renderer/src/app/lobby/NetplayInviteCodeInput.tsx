/*
 * Draws an invite code as a row of boxes and lays a single text input over them to take the
 * typing. The parent owns the value: edits are reduced to bare characters, formatted with the dash
 * and handed to onChange, and the next render shows them in both boxes and input. The caret
 * position wanted after an edit waits in a ref until that render is done.
 */
import type { ClipboardEvent } from "react";
import { useLayoutEffect, useRef } from "react";
import { selectOnceClicked } from "../../ui-kit/index.ts";
import {
  formatNetplayInviteCodeInput,
  inviteCodeLength,
  inviteCodeSplitIndex,
  isNetplayInviteCodeComplete,
  normalizeNetplayInviteCodeCharacters,
  replaceNetplayInviteCodeCharacters,
} from "./invite-code.ts";
import styles from "./invite-code-input.module.css";

interface NetplayInviteCodeInputProps {
  disabled?: boolean;
  onChange: (value: string) => void;
  onSubmit: () => void;
  value: string;
}

const cells = [...Array(inviteCodeLength).keys()];

/** One real field over the boxes, so that typing, pasting and selecting work as everywhere. */
export function NetplayInviteCodeInput({
  disabled = false,
  onChange,
  onSubmit,
  value,
}: NetplayInviteCodeInputProps) {
  const fieldRef = useRef<HTMLInputElement>(null);
  const caret = useRef<number>(null);
  const characters = normalizeNetplayInviteCodeCharacters(value);

  // Runs after each render, since React may have written a value other than the typed one, which
  // sends the caret to the end. A null ref means no edit is waiting, so the user's own caret stays
  // put.
  useLayoutEffect(() => {
    if (caret.current === null) return;
    fieldRef.current?.setSelectionRange(caret.current, caret.current);
    caret.current = null;
  });

  const change = (next: string, caretAfter: number) => {
    caret.current = caretAfter;
    onChange(next);
  };
  const paste = (event: ClipboardEvent<HTMLInputElement>) => {
    // The browser's own paste would obey maxLength and cut "ABCD-EF" to "ABCD-E", losing the F
    // with the dash still counted.
    event.preventDefault();
    const pasted = normalizeNetplayInviteCodeCharacters(event.clipboardData.getData("text"));
    const { selectionEnd, selectionStart } = event.currentTarget;
    const start = selectionStart ?? characters.length;
    // A complete code replaces the whole value wherever the caret stands.
    if (isNetplayInviteCodeComplete(pasted)) {
      change(formatNetplayInviteCodeInput(pasted), pasted.length);
    } else if (pasted !== "") {
      // Part of a code goes in at the selection: "XY" pasted at 2 in "ABCD" gives "ABXY-CD", with
      // the caret at 4.
      const next = replaceNetplayInviteCodeCharacters(value, start, selectionEnd ?? start, pasted);
      change(next, start + pasted.length);
    }
  };

  return (
    <div className={styles.code} data-disabled={disabled || undefined}>
      {cells.map((index) => (
        <span
          key={index}
          aria-hidden="true"
          className={styles.cell}
          data-after-split={index === inviteCodeSplitIndex || undefined}
        >
          {characters[index]}
        </span>
      ))}
      <input
        ref={fieldRef}
        className={styles.field}
        aria-label="Invite code"
        autoCapitalize="characters"
        autoComplete="one-time-code"
        disabled={disabled}
        maxLength={inviteCodeLength}
        spellCheck={false}
        value={characters}
        onChange={(event) => {
          const typed = normalizeNetplayInviteCodeCharacters(event.target.value);
          change(formatNetplayInviteCodeInput(typed), typed.length);
        }}
        onFocus={({ currentTarget }) => {
          if (isNetplayInviteCodeComplete(value)) selectOnceClicked(currentTarget);
          else currentTarget.setSelectionRange(characters.length, characters.length);
        }}
        onKeyDown={(event) => {
          if (event.key !== "Enter" || !isNetplayInviteCodeComplete(value)) return;
          event.preventDefault();
          onSubmit();
        }}
        onPaste={paste}
      />
    </div>
  );
}
