/*
 * Connects the page's feedback and update requests to their services, and returns two families of
 * handlers at once for the caller to spread into its table.
 */
import type { DesktopFeedbackSubmissionService } from "../feedback/feedback-submission.ts";
import type { DesktopUpdateCheckService } from "../updates/update-check.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createAccountHandlers({
  desktopFeedbackSubmissionService,
  desktopUpdateCheckService,
}: {
  desktopFeedbackSubmissionService: DesktopFeedbackSubmissionService;
  desktopUpdateCheckService: DesktopUpdateCheckService;
}): { feedback: PageRequestHandlers<"feedback">; updateCheck: PageRequestHandlers<"updateCheck"> } {
  return {
    feedback: {
      // The arrow function calls the method on its service; passed on bare, it would lose its
      // `this`.
      submitDesktopFeedback: (payload) => desktopFeedbackSubmissionService.submitFeedback(payload),
    },
    updateCheck: {
      checkDesktopUpdate: (payload) => desktopUpdateCheckService.checkForUpdate(payload),
    },
  };
}
