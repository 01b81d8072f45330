/*
 * Decides whether a reported error is a side effect of reloading code during development. The
 * filter first checks the environment and searches the event's texts for React's message, then
 * looks in the component stack for the development server's address.
 */
import type { DesktopSentryRuntimeConfig, ReportedEvent } from "@retrovane/shared/observability";

/** React's words for a component whose code was exchanged while it was shown. */
const liveReloadError = "Should have a queue.";
/**
 * The port is optional, but a slash must follow. Without a g flag, test keeps no position from one
 * call to the next.
 */
const developmentAddress = /https?:\/\/localhost:?\d*\//;

interface PageEvent extends ReportedEvent {
  contexts?: Record<string, Record<string, unknown> | null | undefined> | null;
  title?: unknown;
}

/** What only a live reload of the page's code provokes. */
export function shouldDropDesktopRendererSentryEvent(
  event: PageEvent,
  { environment }: Pick<DesktopSentryRuntimeConfig, "environment">,
): boolean {
  if (environment !== "development" || !eventIncludesMessage(event, liveReloadError)) return false;
  const componentStack = event.contexts?.react?.componentStack;
  return (
    typeof componentStack === "string" &&
    componentStack.includes("App") &&
    developmentAddress.test(componentStack)
  );
}

export function eventIncludesMessage(event: PageEvent, text: string): boolean {
  // A missing exception or a null list counts as no exceptions, so the search goes on with message
  // and title alone.
  const exceptions = event.exception?.values ?? [];
  return [
    event.message,
    event.title,
    ...exceptions.flatMap(({ type, value }) => [type, value]),
  ].some((candidate) => typeof candidate === "string" && candidate.includes(text));
}
