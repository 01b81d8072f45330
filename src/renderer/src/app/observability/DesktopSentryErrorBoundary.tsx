/*
 * Catches errors thrown while React draws the page, reports them and shows an error screen
 * instead. React first derives the new state from the thrown value, which switches the output, and
 * then hands over the component stack for the report. The state isn't reset here, so the screen
 * stays.
 */
import { Component, type ErrorInfo, type ReactNode, useEffect } from "react";
import { Button } from "../../ui-kit/index.ts";
import { captureDesktopRendererError } from "./crash-reporting.ts";
import styles from "./DesktopSentryErrorBoundary.module.css";
import { DesktopShellPanel, ShellErrorBox } from "./DesktopShellPanel.tsx";

interface DesktopSentryErrorBoundaryProps {
  children: ReactNode;
  /** The page behind is gone, and with it all that could ask or save before the window closes. */
  window: Pick<Window["retrovaneDesktop"], "closeWindow" | "onWindowCloseRequested">;
}

/** Takes the whole page's place once a part of it couldn't be drawn, until the page loads again. */
export class DesktopSentryErrorBoundary extends Component<
  DesktopSentryErrorBoundaryProps,
  { errorMessage: string | null }
> {
  override state = { errorMessage: null };

  /**
   * Anything can be thrown, so values that aren't errors are turned into text.
   */
  static getDerivedStateFromError(thrown: unknown) {
    return { errorMessage: thrown instanceof Error ? thrown.message : String(thrown) };
  }

  override componentDidCatch(thrown: unknown, { componentStack }: ErrorInfo): void {
    // The wrapper only supplies a name and message for the fingerprint, which groups equal
    // failures; the report gets the thrown value itself.
    const { message, name } = thrown instanceof Error ? thrown : new Error(String(thrown));
    captureDesktopRendererError(thrown, {
      contexts: { react: { componentStack } },
      fingerprint: ["renderer", "react-error-boundary", name, message],
      tags: { "retrovane.area": "react" },
    });
  }

  override render() {
    const { errorMessage } = this.state;
    // Compared with null because an error's message may be empty and must still bring up the
    // screen.
    if (errorMessage === null) return this.props.children;
    return <ErrorScreen errorMessage={errorMessage} window={this.props.window} />;
  }
}

function ErrorScreen({
  errorMessage,
  window: { closeWindow, onWindowCloseRequested },
}: Pick<DesktopSentryErrorBoundaryProps, "window"> & { errorMessage: string }) {
  // Answers a request to close at once, as nobody else is left to do it. The subscription's result
  // serves as the effect's cleanup.
  useEffect(
    () => onWindowCloseRequested(() => void closeWindow()),
    [closeWindow, onWindowCloseRequested],
  );
  return (
    <div className={styles.screen}>
      <div className={styles.dragRegion} />
      <DesktopShellPanel role="alert">
        <h1>Could not render the desktop shell</h1>
        <ShellErrorBox>{errorMessage}</ShellErrorBox>
        <Button variant="primary" autoFocus onClick={() => closeWindow()}>
          Close
        </Button>
      </DesktopShellPanel>
    </div>
  );
}
