/*
 * Draws the feedback form over a store that lives outside the component, in the `feedback` object
 * of the application context. An edit goes out through feedback.edit with the one field that
 * changed, and the inputs then show what the store holds. Submitting passes no values, because the
 * draft is already in the store. The component keeps no state of its own, so leaving the page
 * doesn't by itself discard a draft.
 */
import {
  type DesktopFeedbackSubject,
  desktopFeedbackSubjects,
  maximumContactEmailLength,
  maximumFeedbackMessageLength,
  minimumFeedbackMessageLength,
} from "@retrovane/shared/feedback";
import { Check, Send } from "lucide-react";
import { useStore } from "zustand";
import {
  Badge,
  Button,
  FormRow,
  Input,
  Select,
  SettingsSection,
  Textarea,
} from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { canSubmitFeedback } from "../feedback.ts";
import { scrollToNotice } from "../scroll-to-notice.ts";
import styles from "./FeedbackSettingsPage.module.css";

/**
 * The Record type asks for an entry for each subject, so a subject added to the shared type
 * doesn't compile here until it has a label and a hint.
 */
const descriptions: Record<DesktopFeedbackSubject, { label: string; hint: string }> = {
  bug_report: {
    label: "Bug report",
    hint: "Something broke, crashed, froze, or behaved incorrectly.",
  },
  metadata_artwork: {
    label: "Metadata or artwork",
    hint: "Wrong title, missing cover art, bad genre, or library data.",
  },
  cheat_issue: {
    label: "Cheat issue",
    hint: "Missing cheats, incorrect cheats, or cheat toggles not working.",
  },
  suggestion: {
    label: "Suggestion",
    hint: "Feature idea, polish request, or quality-of-life improvement.",
  },
  other: { label: "Other", hint: "Anything else about Retrovane Desktop." },
};
/**
 * The order of the choices comes from the shared list, not from the keys above. Each option
 * carries its hint along, and the Type row finds it again by value: with "other" chosen, the row
 * shows the hint of that entry.
 */
const subjects = desktopFeedbackSubjects.map((value) => ({ value, ...descriptions[value] }));

/**
 * The counter under the message leaves out white space at both ends, while the browser applies
 * maxLength to the raw text. A message of two spaces, "hi" and one more space counts as 2 but uses
 * up 5 characters.
 */
export function FeedbackSettingsPage() {
  const { feedback } = useApplication();
  // Taken whole, without a selector, because canSubmitFeedback judges the entire state. The form
  // therefore renders again on every change of the store.
  const state = useStore(feedback.store);
  const { contactEmail, message, subject, submitting, successMessage } = state;
  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew. Its own
        // checks (required, minLength, the email type) run before this handler. Enter in the email
        // field leads here too, but not while the submit button is disabled, so canSubmitFeedback
        // holds back both ways of sending.
        event.preventDefault();
        feedback.submit();
      }}
    >
      {successMessage && (
        <p ref={scrollToNotice} role="status" className={styles.success}>
          <Check size={16} aria-hidden="true" />
          {successMessage}
        </p>
      )}
      <header className={styles.intro}>
        <Badge variant="pro" size="md">
          Retrovane Feedback
        </Badge>
        <h3>Tell us what needs attention.</h3>
        <p>
          Email is optional. We include only safe app diagnostics like version, platform, and
          runtime versions.
        </p>
      </header>
      <SettingsSection
        icon={<Send size={17} />}
        title="Send feedback"
        description="Reports go directly to the Retrovane feedback inbox."
      >
        <FormRow
          label="Type"
          hint={
            subjects.find(({ value }) => value === subject)?.hint ?? "Tell us what is happening."
          }
          control={
            <Select
              aria-label="Feedback type"
              large
              options={subjects}
              value={subject}
              width={220}
              onChange={(chosen) => feedback.edit({ subject: chosen })}
            />
          }
        />
        <FormRow
          stacked
          label="Contact email"
          hint="Optional. Add it only if you want a reply."
          control={
            <Input
              aria-label="Contact email"
              autoComplete="email"
              maxLength={maximumContactEmailLength}
              placeholder="you@example.com"
              type="email"
              value={contactEmail}
              onChange={(event) => feedback.edit({ contactEmail: event.target.value })}
            />
          }
        />
        <FormRow
          stacked
          label="Message"
          hint="Do not include ROM paths, keys, tokens, screenshots, or save files."
          control={
            <>
              <Textarea
                aria-label="Message"
                maxLength={maximumFeedbackMessageLength}
                minLength={minimumFeedbackMessageLength}
                placeholder="Tell us what happened or what you want improved."
                required
                rows={6}
                value={message}
                onChange={(event) => feedback.edit({ message: event.target.value })}
              />
              <span className={styles.counter}>
                {message.trim().length}/{maximumFeedbackMessageLength}
              </span>
            </>
          }
        />
      </SettingsSection>
      <Button
        className={styles.submit}
        disabled={!canSubmitFeedback(state)}
        size="md"
        type="submit"
        variant="primary"
      >
        {submitting ? "Sending" : "Send Feedback"}
      </Button>
    </form>
  );
}
