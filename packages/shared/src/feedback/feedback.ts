/*
 * Defines the subjects, limits and shapes of a feedback message; the type and the guard both
 * derive from one list.
 */
import { isMemberOf } from "../is-member-of.ts";

export const desktopFeedbackSubjects = [
  "bug_report",
  "metadata_artwork",
  "cheat_issue",
  "suggestion",
  "other",
] as const;
export type DesktopFeedbackSubject = (typeof desktopFeedbackSubjects)[number];
/**
 * Built from the same list as the type, so a subject added there passes both.
 */
export const isDesktopFeedbackSubject = isMemberOf(desktopFeedbackSubjects);

export const minimumFeedbackMessageLength = 3;
export const maximumFeedbackMessageLength = 4000;
export const maximumContactEmailLength = 320;

export interface DesktopFeedbackPayload {
  contactEmail?: string | null;
  message: string;
  subject: DesktopFeedbackSubject;
}

export interface DesktopFeedbackSubmissionResult {
  acceptedAt: string;
  feedbackId: string;
}
