/*
 * Holds a draft of an entry's editable fields while the stored entry may change underneath. The
 * stored version and the touched fields are kept apart, and #show lays one over the other for the
 * store after each change. Saving sends a normalised copy and then lets go of the fields that were
 * sent. It doesn't update the stored version itself: that has to arrive through follow().
 */
import { createStore, type StoreApi } from "zustand/vanilla";

export interface EditableEntryFields {
  externalLink: string;
  notes: string;
  tags: readonly string[];
  title: string;
}

interface EntryEditorState {
  fields: EditableEntryFields;
  hasChanges: boolean;
  /** And nothing was changed since. */
  saveFailed: boolean;
  saving: boolean;
}

/**
 * What the user writes about an entry. A new version of it, from whatever change, takes the place of
 * those fields alone that the user hasn't touched.
 */
export class EntryEditor {
  readonly store: StoreApi<EntryEditorState>;
  /**
   * Expected to answer false on failure, since `saving` is cleared only after it resolves.
   */
  readonly #save: (fields: EditableEntryFields) => Promise<boolean>;
  #stored: EditableEntryFields;
  #touched: Partial<EditableEntryFields> = {};

  /** `save` tells whether it went well. */
  constructor(
    stored: EditableEntryFields,
    save: (fields: EditableEntryFields) => Promise<boolean>,
  ) {
    this.#stored = stored;
    this.#save = save;
    this.store = createStore(() => ({
      fields: stored,
      hasChanges: false,
      saveFailed: false,
      saving: false,
    }));
  }

  follow(stored: EditableEntryFields): void {
    this.#stored = stored;
    this.#show();
  }

  edit = (changes: Partial<EditableEntryFields>): void => {
    // Builds a new object instead of changing the old one, because a save in progress compares
    // against the one it sent.
    this.#touched = { ...this.#touched, ...changes };
    this.store.setState({ saveFailed: false });
    this.#show();
  };

  /** Whether everything is stored now. */
  save = async (): Promise<boolean> => {
    const { hasChanges, saving } = this.store.getState();
    if (saving) return false;
    if (!hasChanges) return true;
    const sent = this.#touched;
    this.store.setState({ saving: true });
    const isSaved = await this.#save(this.#normalise());
    if (isSaved) {
      // Keeps what was edited during the save. If "Boss" was sent and the title is now "Boss 2",
      // the title stays touched and counts as a change. Tags are compared by identity, so a new
      // array counts as newer.
      const newer = Object.entries(this.#touched).filter(
        ([name, value]) => sent[name as keyof EditableEntryFields] !== value,
      );
      this.#touched = Object.fromEntries(newer);
    }
    this.store.setState({ saveFailed: !isSaved, saving: false });
    this.#show();
    return isSaved && !this.store.getState().hasChanges;
  };

  /** An emptied title keeps the stored one. */
  #normalise(): EditableEntryFields {
    const { externalLink, notes, tags, title } = { ...this.#stored, ...this.#touched };
    return {
      externalLink: externalLink.trim(),
      notes: notes.trim(),
      tags,
      title: title.replace(/\s+/g, " ").trim() || this.#stored.title,
    };
  }

  #show(): void {
    // Shows the text as typed, while changes are judged on the normalised form. A trailing space
    // thus stays in the input without counting as a change. Tags compare by position, so a new
    // order does count.
    const fields = { ...this.#stored, ...this.#touched };
    const { externalLink, notes, tags, title } = this.#normalise();
    const stored = this.#stored;
    const hasChanges =
      title !== stored.title ||
      notes !== stored.notes.trim() ||
      externalLink !== stored.externalLink ||
      tags.length !== stored.tags.length ||
      tags.some((tag, index) => tag !== stored.tags[index]);
    this.store.setState({ fields, hasChanges });
  }
}
