/*
 * Starts the page: crash reporting is set up first, and whether or not that succeeds the tree is
 * rendered afterwards. The bridge is wrapped once and shared by the application and the error
 * boundary.
 */
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { initializeDesktopSentryRenderer } from "./app/observability/crash-reporting.ts";
import { DesktopSentryErrorBoundary } from "./app/observability/DesktopSentryErrorBoundary.tsx";
import { App } from "./app/root/App.tsx";
import { ApplicationContext } from "./app/root/ApplicationContext.ts";
import { type Application, createApplication } from "./app/root/create-application.ts";
import { startApplication } from "./app/root/start-application.ts";
import { withPlainFailures } from "./plain-failures.ts";

const desktop = withPlainFailures(window.retrovaneDesktop);
let application: Application | undefined;

/** Builds the application once, and below the error screen, which shows why that fails. */
function Page() {
  // StrictMode renders twice in development, and the module variable keeps both to one
  // application; if building throws, it stays undefined and a later render tries again.
  application ??= buildApplication();
  return (
    <ApplicationContext value={application}>
      <App />
    </ApplicationContext>
  );
}

function buildApplication(): Application {
  const built = createApplication(desktop);
  startApplication(built);
  return built;
}

initializeDesktopSentryRenderer()
  .catch(() => {}) // the page works without crash reports
  .then(() =>
    createRoot(document.getElementById("root") as HTMLElement).render(
      <StrictMode>
        <DesktopSentryErrorBoundary window={desktop}>
          <Page />
        </DesktopSentryErrorBoundary>
      </StrictMode>,
    ),
  );
