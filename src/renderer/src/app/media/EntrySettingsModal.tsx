/*
 * Draws the details dialog for one library entry: a picture and badges beside the fields, with
 * facts and actions below. The fields show a draft held by an EntryEditor; typing goes to
 * editor.edit, and the editor's store brings the new draft back. The caller supplies the stored
 * fields, the save function and the wording, so the dialog knows nothing of the entry's kind.
 * Saving goes through the same editor whether the button or closing asks for it.
 */
import type { ReactNode } from "react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import {
  Badge,
  Button,
  FormRow,
  Input,
  Modal,
  SettingsSection,
  Textarea,
} from "../../ui-kit/index.ts";
import styles from "./EntrySettingsModal.module.css";
import { type EditableEntryFields, EntryEditor } from "./entry-editor.ts";
import { InlineTagInput } from "./InlineTagInput.tsx";

interface EntrySettingsModalProps {
  title: string;
  /** Such as "Clip". */
  thing: string;
  badge: string;
  /**
   * The texts double as React keys, so they must differ from one another.
   */
  badges: readonly string[];
  /**
   * The names double as React keys and must be unique.
   */
  facts: readonly (readonly [name: string, value: string])[];
  gameTitle: string;
  libraryName: string;
  limits: { notes: number; title: number };
  /**
   * Without it the External Link row is left out.
   */
  link?: { hint: string; longest: number };
  notesDescription: string;
  notesPlaceholder: string;
  picture: ReactNode;
  /**
   * The saved version. Its title heads the side column, so that heading keeps the old title while
   * a new one is typed.
   */
  stored: EditableEntryFields;
  tagsPlaceholder: string;
  actions: ReactNode;
  onClose: () => void;
  /**
   * Taken by the editor when the dialog mounts; a later function passed in this prop is not picked
   * up.
   */
  onSave: (fields: EditableEntryFields) => Promise<boolean>;
}

/** Edits what the user writes about one entry. Closing it stores that, too. */
export function EntrySettingsModal(props: EntrySettingsModalProps) {
  const { limits, link, onClose, onSave, stored, thing } = props;
  // The initialiser runs once per mount, so redraws keep the same editor and its draft. To edit
  // another entry the caller must mount a new dialog, for instance by giving it another key.
  const [editor] = useState(() => new EntryEditor(stored, onSave));
  // Tells the editor when a new stored object arrives. The comparison is by identity, so the
  // caller should keep the same object until its content changes; otherwise this runs on every
  // draw.
  useEffect(() => editor.follow(stored), [editor, stored]);
  const { fields, hasChanges, saving } = useStore(editor.store);
  // Closing waits for the save and leaves the dialog open when that yields false.
  return (
    <Modal
      open
      title={props.title}
      width="min(860px, calc(100vw - 48px))"
      headerActions={<Badge variant="new">{props.badge}</Badge>}
      onClose={async () => {
        // Who closes it once more after a failure gives the changes up.
        if (editor.store.getState().saveFailed || (await editor.save())) onClose();
      }}
    >
      <div className={styles.columns}>
        <aside className={styles.side}>
          {props.picture}
          <strong>{stored.title}</strong>
          <span>{props.gameTitle}</span>
          <div className={styles.badges}>
            {props.badges.map((text) => (
              <Badge key={text}>{text}</Badge>
            ))}
          </div>
        </aside>
        <div className={styles.fields}>
          <FormRow
            stacked
            label="Title"
            hint={`Shown in the ${props.libraryName}`}
            control={
              <Input
                aria-label={`${thing} title`}
                maxLength={limits.title}
                value={fields.title}
                onChange={(event) => editor.edit({ title: event.target.value })}
              />
            }
          />
          <FormRow
            stacked
            label="Tags"
            hint="Press Enter or comma to add a tag"
            control={
              <InlineTagInput
                label={`${thing} tags`}
                placeholder={props.tagsPlaceholder}
                tags={fields.tags}
                onChange={(tags) => editor.edit({ tags })}
              />
            }
          />
          {link && (
            <FormRow
              stacked
              label="External Link"
              hint={link.hint}
              control={
                <Input
                  aria-label={`${thing} external link`}
                  maxLength={link.longest}
                  value={fields.externalLink}
                  onChange={(event) => editor.edit({ externalLink: event.target.value })}
                />
              }
            />
          )}
          <SettingsSection title="Notes" description={props.notesDescription}>
            <Textarea
              aria-label={`${thing} notes`}
              className={styles.notes}
              maxLength={limits.notes}
              placeholder={props.notesPlaceholder}
              rows={7}
              value={fields.notes}
              onChange={(event) => editor.edit({ notes: event.target.value })}
            />
          </SettingsSection>
        </div>
      </div>
      <footer className={styles.footer}>
        <dl aria-label={`${thing} file details`} className={styles.facts}>
          {props.facts.map(([name, value]) => (
            <div key={name}>
              <dt>{name}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
        <div className={styles.actions}>
          {props.actions}
          <Button
            disabled={!hasChanges || saving}
            size="md"
            variant="primary"
            onClick={editor.save}
          >
            {saving ? "Saving..." : "Save Details"}
          </Button>
        </div>
      </footer>
    </Modal>
  );
}
