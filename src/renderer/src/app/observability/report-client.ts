/*
 * Starts the Sentry client in the page and hands back the two functions that the page reports
 * with. An error event is sanitized, checked against development noise and then put to the storm
 * guard; transactions and replay events are sanitized too, but pass neither of the other checks.
 * The integrations are listed by hand because the defaults are off, and tracing and replay join
 * them when their sample rates are above zero.
 */
import {
  type DesktopSentryRuntimeConfig,
  DesktopSentryStormGuard,
  type ReportSanitizer,
} from "@retrovane/shared/observability";
import {
  browserApiErrorsIntegration,
  browserTracingIntegration,
  captureException,
  getGlobalScope,
  globalHandlersIntegration,
  httpContextIntegration,
  init,
  linkedErrorsIntegration,
  replayIntegration,
  withScope,
} from "@sentry/react";
import { shouldDropDesktopRendererSentryEvent } from "./development-noise.ts";

const client = { captureException, withScope };
export type PageReportClient = typeof client;

/** The client's own breadcrumbs stay out: they name what was clicked, such as games and players. */
export function startReportClient(
  config: DesktopSentryRuntimeConfig,
  { sanitizeDesktopSentryEvent }: ReportSanitizer,
): PageReportClient {
  // One guard serves the client for its whole life, so its judgement can span events; one made
  // inside beforeSend would start afresh each time.
  const stormGuard = new DesktopSentryStormGuard(config);
  init({
    beforeSend: (event) => {
      // Sanitizing comes first, so that both checks judge the very event that would be sent.
      const sanitizedEvent = sanitizeDesktopSentryEvent(event);
      if (shouldDropDesktopRendererSentryEvent(sanitizedEvent, config)) return null;
      // Asked last, so noise that was dropped above never reaches the guard.
      return stormGuard.shouldSend(sanitizedEvent) ? sanitizedEvent : null;
    },
    beforeSendTransaction: sanitizeDesktopSentryEvent,
    dataCollection: { userInfo: false },
    debug: config.debug,
    defaultIntegrations: false,
    dsn: config.dsn ?? undefined,
    environment: config.environment,
    integrations: [
      browserApiErrorsIntegration(),
      globalHandlersIntegration(),
      httpContextIntegration(),
      linkedErrorsIntegration(),
      ...createRendererIntegrations(config),
    ],
    normalizeDepth: 5, // deeper than what is sent
    release: config.release,
    replaysOnErrorSampleRate: config.replaysOnErrorSampleRate,
    replaysSessionSampleRate: config.replaysSessionSampleRate,
    sendClientReports: false,
    tracePropagationTargets: [],
    traceLifecycle: "static",
    tracesSampleRate: config.tracesSampleRate || undefined,
  });
  // The client asks nobody before it sends a replay.
  getGlobalScope().addEventProcessor((event) =>
    event.type === "replay_event" ? sanitizeDesktopSentryEvent(event) : event,
  );
  getGlobalScope().setTags({
    "retrovane.process": "renderer",
    "retrovane.sentry.mode": config.mode,
  });
  return client;
}

export function createRendererIntegrations({
  replaysOnErrorSampleRate,
  replaysSessionSampleRate,
  tracesSampleRate,
}: DesktopSentryRuntimeConfig) {
  // One rate above zero is enough: 0 for sessions and 0.5 on errors still adds the replay
  // integration, which masks text and inputs and blocks media.
  const hasReplays = replaysOnErrorSampleRate > 0 || replaysSessionSampleRate > 0;
  return [
    ...(tracesSampleRate > 0 ? [browserTracingIntegration()] : []),
    ...(hasReplays
      ? [
          replayIntegration({
            blockAllMedia: true,
            mask: ["*"],
            maskAllInputs: true,
            maskAllText: true,
            unblock: [],
            unmask: [],
          }),
        ]
      : []),
  ];
}
