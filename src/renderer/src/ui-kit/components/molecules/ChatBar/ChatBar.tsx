/*
 * A one-line form for sending messages. The text lives in useControllableState, so it belongs to
 * the caller when `value` is given and to the bar otherwise. Enter and the button both end in the
 * form's submit, which sends the trimmed text and puts the focus back in the field.
 */
import { SendHorizontal } from "lucide-react";
import type { FormEvent, ReactNode, Ref } from "react";
import { useControllableState } from "../../../hooks/useControllableState.ts";
import { classNames } from "../../../utils/class-names.ts";
import { IconButton } from "../../atoms/IconButton/IconButton.tsx";
import { Input } from "../../atoms/Input/Input.tsx";
import styles from "./ChatBar.module.css";

interface ChatBarProps {
  placeholder?: string;
  value?: string;
  onChange?: (text: string) => void;
  onSend?: (text: string) => void;
  sendIcon?: ReactNode;
  disabled?: boolean;
  className?: string;
  ref?: Ref<HTMLInputElement>;
}

export function ChatBar({
  placeholder = "Type a message...",
  value,
  onChange,
  onSend,
  sendIcon = <SendHorizontal size={13} aria-hidden="true" />,
  disabled = false,
  className,
  ref,
}: ChatBarProps) {
  const [text, setText, controlled] = useControllableState({ value, defaultValue: "", onChange });
  // The button and `send` both judge the trimmed text: spaces alone can't be sent, and "  hi "
  // goes out as "hi".
  const message = text.trim();

  const send = (event: FormEvent<HTMLFormElement>) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    if (disabled || message === "") return;
    onSend?.(message);
    // A caller who holds the value has to empty it, for example in onSend.
    if (!controlled) setText("");
    // The button is about to be disabled, and would take the focus with it.
    event.currentTarget.querySelector("input")?.focus();
  };

  return (
    <form className={classNames(styles.bar, className)} onSubmit={send}>
      <Input
        ref={ref}
        className={styles.field}
        aria-label={placeholder}
        placeholder={placeholder}
        disabled={disabled}
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
      <IconButton
        type="submit"
        className={styles.send}
        aria-label="Send message"
        disabled={disabled || message === ""}
      >
        {sendIcon}
      </IconButton>
    </form>
  );
}
