import { AutosaveResumeModal } from "../session/AutosaveResumeModal.tsx";
import { CloseProblemModal } from "../session/CloseProblemModal.tsx";
import { DesktopToastPortal } from "../toasts/DesktopToastPortal.tsx";

/** What may lie over the library and the game; the later lies above the earlier. */
export function DesktopAppOverlays() {
  return (
    <>
      <AutosaveResumeModal />
      <CloseProblemModal />
      <DesktopToastPortal />
    </>
  );
}
