/*
 * Starts the Sentry client with a few chosen integrations and returns the functions that the
 * reporting code works with. An error event is sanitized, then put before the storm guard, and
 * then goes to the transport; logs and transactions are sanitized only. The global scope gets the
 * process tags at once and the description of the computer a little later, so very early reports
 * may lack the latter.
 */
import {
  type DesktopSentryRuntimeConfig,
  DesktopSentryStormGuard,
  type ReportSanitizer,
} from "@retrovane/shared/observability";
import {
  addBreadcrumb,
  captureException,
  consoleLoggingIntegration,
  getGlobalScope,
  initWithoutDefaultIntegrations,
  linkedErrorsIntegration,
  nodeContextIntegration,
  onUnhandledRejectionIntegration,
  startInactiveSpan,
  withScope,
} from "@sentry/node";
import { app } from "electron";
import { createReportTransport } from "./report-transport.ts";

const client = { addBreadcrumb, captureException, processScope: getGlobalScope(), withScope };
export type ReportClient = typeof client;

/**
 * The client's own additions stay out: they look into requests, add headers to them, drop repeated
 * reports that the storm guard counts, and change how the process ends.
 */
export function startReportClient(
  config: DesktopSentryRuntimeConfig,
  { sanitizeDesktopSentryEvent, sanitizeDesktopSentryValue }: ReportSanitizer,
): ReportClient {
  const stormGuard = new DesktopSentryStormGuard(config);
  const { dsn, debug, environment, logsEnabled, release, tracesSampleRate } = config;
  initWithoutDefaultIntegrations({
    beforeSend: (event) => {
      // The guard judges the event as it would be sent, and null makes the client drop it. Both
      // sanitizer functions were destructured from their object, so they must work without it as
      // "this".
      const sanitizedEvent = sanitizeDesktopSentryEvent(event);
      return stormGuard.shouldSend(sanitizedEvent) ? sanitizedEvent : null;
    },
    // The spread keeps the other fields of the log, such as its level, and replaces only message
    // and attributes.
    beforeSendLog: (log) => ({
      ...log,
      ...(sanitizeDesktopSentryValue({
        attributes: log.attributes,
        message: log.message,
      }) as object),
    }),
    beforeSendTransaction: sanitizeDesktopSentryEvent,
    dataCollection: { userInfo: false },
    debug,
    dsn: dsn ?? undefined,
    enableRuntimeChannelInjection: false,
    environment,
    includeServerName: false,
    integrations: [
      linkedErrorsIntegration(),
      ...(logsEnabled ? [consoleLoggingIntegration()] : []),
      // Electron lives on after a rejection that nobody handles; elsewhere that is an exception.
      ...(process.versions.electron ? [onUnhandledRejectionIntegration()] : []),
    ],
    normalizeDepth: 5, // deeper than what is sent
    release,
    sendClientReports: false,
    tracePropagationTargets: [],
    traceLifecycle: "static",
    tracesSampleRate: tracesSampleRate || undefined,
    transport: createReportTransport,
  });
  client.processScope.setTags({
    "retrovane.process": "main",
    "retrovane.sentry.mode": config.mode,
  });
  describeComputer().catch(() => {}); // reports do without
  // This event only observes: the process still ends as it would without a listener. The transport
  // prepends its own listener to the same event, so it already knows whether the process is ending
  // when this one captures.
  process.on("uncaughtExceptionMonitor", reportUncaughtException);
  if (tracesSampleRate > 0) traceStart();
  return client;
}

function reportUncaughtException(error: Error): void {
  captureException(error, {
    captureContext: { level: "fatal" },
    mechanism: { handled: false, type: "auto.node.onuncaughtexception" },
  });
}

async function describeComputer(): Promise<void> {
  const { processEvent } = nodeContextIntegration({
    app: false,
    cloudResource: false,
    culture: false,
    device: { cpu: true },
  });
  // The integration isn't registered with the client. It is run by hand on an empty event, and the
  // contexts it adds are copied to the global scope.
  const event = await processEvent?.({}, {}, undefined as never);
  for (const [name, context] of Object.entries(event?.contexts ?? {})) {
    client.processScope.setContext(name, context ?? null);
  }
}

function traceStart(): void {
  // The span starts at the time origin of the process, before this module was loaded, and ends
  // when Electron is ready.
  const span = startInactiveSpan({
    forceTransaction: true,
    name: "Start",
    op: "app.start",
    startTime: performance.timeOrigin,
  });
  app.whenReady().then(() => span.end());
}
