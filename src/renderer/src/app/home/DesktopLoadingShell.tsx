/*
 * Shows one of two faces while the home store holds no library to show: a busy notice during a
 * load, or the reason for the failure with a button that loads again. Both are drawn from the
 * store's loading and loadError, which the button's refresh changes in turn.
 */
import { LoaderCircle } from "lucide-react";
import { useStore } from "zustand";
import { Button, Pill } from "../../ui-kit/index.ts";
import { DesktopShellPanel, ShellErrorBox } from "../observability/DesktopShellPanel.tsx";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./DesktopLoadingShell.module.css";

/** Until the library has been read, or why it couldn't be. */
export function DesktopLoadingShell() {
  const { home } = useApplication();
  // An error outlives the start of a retry, since the store drops it only when a model arrives.
  // Loading with an error is therefore a retry, and loading without one is the first attempt.
  const { loadError, loading } = useStore(home.store);
  return (
    <DesktopShellPanel className={styles.panel} aria-live="polite">
      {loading ? (
        <>
          <h1>{loadError ? "Retrying library startup..." : "Booting desktop shell..."}</h1>
          <p>Reading your library and controllers. Large libraries can take a moment.</p>
          <Pill variant="violet" size="lg">
            <LoaderCircle size={13} className={styles.spinner} aria-hidden="true" /> Working...
          </Pill>
        </>
      ) : (
        <>
          <h1>Could not open the library</h1>
          <p>
            Retrovane hit a startup problem. Retry after checking that the library folder and
            managed files are available.
          </p>
          <ShellErrorBox>{loadError}</ShellErrorBox>
          <Button variant="primary" autoFocus onClick={home.refreshDesktopHomeModel}>
            Retry
          </Button>
        </>
      )}
    </DesktopShellPanel>
  );
}
