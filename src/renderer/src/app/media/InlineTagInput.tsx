/*
 * Edits a list of tags that the parent owns: the component keeps just the unfinished text and
 * reports a new list through onChange. Enter, comma, blur, Escape and pasting a list all end in
 * commit, which splits the text, merges the result and clears the field.
 */
import { X } from "lucide-react";
import { useRef, useState } from "react";
import styles from "./InlineTagInput.module.css";
import { addTags, splitDraftTags } from "./tags.ts";

interface InlineTagInputProps {
  label: string;
  placeholder?: string;
  /**
   * The tags serve as React keys and as what removal compares, so duplicates would be removed
   * together.
   */
  tags: readonly string[];
  onChange: (tags: string[]) => void;
}

/** Tags as chips. Enter, a comma and leaving the field in any way add what was typed. */
export function InlineTagInput({
  label,
  placeholder = "Add a tag",
  tags,
  onChange,
}: InlineTagInputProps) {
  const fieldRef = useRef<HTMLInputElement>(null);
  const [draft, setDraft] = useState("");
  const commit = (text: string) => {
    const added = splitDraftTags(text);
    // A text that yields no tags causes no onChange, yet the draft is still cleared.
    if (added.length > 0) onChange(addTags(tags, added));
    setDraft("");
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press beside the field means the field
    <div
      className={styles.tags}
      onMouseDown={(event) => {
        if (event.target !== event.currentTarget) return;
        // The default would move the focus off the field, as the press lands beside it.
        event.preventDefault();
        fieldRef.current?.focus();
      }}
    >
      {tags.map((tag) => (
        <span key={tag} className={styles.tag}>
          {tag}
          <button
            type="button"
            aria-label={`Remove ${tag} tag`}
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => onChange(tags.filter((other) => other !== tag))}
          >
            <X size={11} aria-hidden="true" />
          </button>
        </span>
      ))}
      <input
        ref={fieldRef}
        aria-label={label}
        placeholder={tags.length === 0 ? placeholder : undefined}
        value={draft}
        onBlur={() => commit(draft)}
        onChange={(event) => setDraft(event.target.value)}
        onKeyDown={(event) => {
          // While an input method composes text, Enter picks a candidate and must not end the tag.
          if (event.nativeEvent.isComposing) return;
          if (event.key === "Enter" || event.key === ",") {
            event.preventDefault();
            commit(draft);
          } else if (event.key === "Escape") {
            commit(draft); // the field may disappear without losing the focus
          } else if (event.key === "Backspace" && draft === "" && tags.length > 0) {
            event.preventDefault();
            onChange(tags.slice(0, -1));
          }
        }}
        onPaste={(event) => {
          const pasted = event.clipboardData.getData("text/plain");
          // A paste without a comma goes into the field as usual.
          if (!pasted.includes(",")) return;
          event.preventDefault();
          // With "boss" typed, pasting "route,clip" commits "boss,route,clip".
          commit(`${draft},${pasted}`);
        }}
      />
    </div>
  );
}
