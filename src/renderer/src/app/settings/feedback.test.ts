/*
 * Follows one report through a refusal, a failed request and a successful one, all on the same
 * Feedback object. The steps build on each other: what an earlier edit wrote is still there for
 * the later ones.
 */
import { expect, test, vi } from "vitest";
import { Feedback } from "./feedback.ts";

test("sends a report once, keeps what couldn't be sent, and what was written meanwhile", async () => {
  const submitDesktopFeedback = vi.fn(async () => ({ acceptedAt: "", feedbackId: "0123456789" }));
  const failures: string[] = [];
  const feedback = new Feedback({
    // Like the dialog's save, this catches the failure and has it described, so submit() goes on
    // and resets submitting.
    save: async (action, describe) => {
      await action().catch((error) => failures.push(describe(error)));
      return true;
    },
    submitDesktopFeedback,
  });
  // Trimmed, " no " has two characters, too few for a report.
  feedback.edit({ contactEmail: "  ", message: " no ", subject: "suggestion" });
  await feedback.submit();
  expect(submitDesktopFeedback).not.toHaveBeenCalled();

  feedback.edit({ message: " More games! " });
  submitDesktopFeedback.mockRejectedValueOnce(new Error("Feedback service is not configured."));
  await feedback.submit();
  expect(failures).toEqual(["Feedback service is not configured."]);
  expect(feedback.store.getState()).toMatchObject({ message: " More games! ", submitting: false });

  const sent = feedback.submit();
  // The first call has already set submitting, so this one returns early. The two calls counted
  // below are the rejected one and the one that was sent.
  feedback.submit();
  feedback.edit({ contactEmail: "ann@example.com" });
  await sent;
  expect(submitDesktopFeedback).toHaveBeenCalledTimes(2);
  expect(submitDesktopFeedback).toHaveBeenLastCalledWith({
    contactEmail: null,
    message: " More games! ",
    subject: "suggestion",
  });
  // The message still equals what was sent and is emptied. The address was typed after sending and
  // stays.
  expect(feedback.store.getState()).toMatchObject({
    contactEmail: "ann@example.com",
    message: "",
    subject: "suggestion",
    successMessage: "Sent. Reference 01234567.",
  });
});
