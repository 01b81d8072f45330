/*
 * Holds the feedback form and sends it as a report. Submitting copies the fields, checks them,
 * marks the form as busy and passes the request to the dialog's save, which receives the failure
 * text too. After a success, a field is emptied only if it still holds what was sent, so typing
 * during the request isn't lost.
 */
import {
  type DesktopFeedbackSubject,
  maximumFeedbackMessageLength,
  minimumFeedbackMessageLength,
} from "@retrovane/shared/feedback";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { SettingsDialog } from "./settings-dialog.ts";

interface FeedbackState {
  contactEmail: string;
  message: string;
  subject: DesktopFeedbackSubject;
  submitting: boolean;
  successMessage: string | null;
}

interface FeedbackDependencies extends Pick<DesktopServices, "submitDesktopFeedback"> {
  save: SettingsDialog["save"];
}

/** A report to the maker. What is written stays until it is sent. */
export class Feedback {
  readonly store: StoreApi<FeedbackState> = createStore(() => ({
    contactEmail: "",
    message: "",
    subject: "bug_report",
    submitting: false,
    successMessage: null,
  }));
  readonly #dependencies: FeedbackDependencies;

  constructor(dependencies: FeedbackDependencies) {
    this.#dependencies = dependencies;
  }

  /**
   * Any edit takes away the "Sent" line, which belongs to the previous report.
   */
  edit = (changes: Partial<Pick<FeedbackState, "contactEmail" | "message" | "subject">>): void =>
    this.store.setState({ ...changes, successMessage: null });

  submit = async (): Promise<void> => {
    // These copies are both what is sent and what the fields are compared with afterwards.
    const { contactEmail, message, subject } = this.store.getState();
    if (!canSubmitFeedback(this.store.getState())) return;
    this.store.setState({ submitting: true, successMessage: null });
    const { save, submitDesktopFeedback } = this.#dependencies;
    // An Error's own message is shown to the user. An empty message, or a thrown value that is no
    // Error, gives the general text.
    await save(
      async () => {
        // A blank address becomes null. The message goes out as typed, with its outer spaces,
        // though its length is checked without them.
        const report = { contactEmail: contactEmail.trim() || null, message, subject };
        const { feedbackId } = await submitDesktopFeedback(report);
        // Read again because the user may have typed during the request.
        const written = this.store.getState();
        this.store.setState({
          contactEmail: written.contactEmail === contactEmail ? "" : written.contactEmail,
          message: written.message === message ? "" : written.message,
          successMessage: `Sent. Reference ${feedbackId.slice(0, 8)}.`,
        });
      },
      (error) => (error instanceof Error && error.message) || "Feedback could not be sent.",
    );
    this.store.setState({ submitting: false });
  };
}

/**
 * Both limits are inclusive and apply to the trimmed text: " no " counts as 2. A report under way
 * also refuses the next one.
 */
export function canSubmitFeedback({ message, submitting }: FeedbackState): boolean {
  const { length } = message.trim();
  return (
    !submitting && length >= minimumFeedbackMessageLength && length <= maximumFeedbackMessageLength
  );
}
