/*
 * Builds the clip, screenshot and saved-state libraries from one set of services and joins each to
 * the MediaBrowser that works on its listing. Construction order matters for screenshots: the
 * library comes first, then its browser, then the viewer that takes the browser. Nothing here
 * calls clips.start(), so the owner of the result has to do that.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { DesktopHome } from "../home/desktop-home.ts";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { ShowToast, ToastQueue } from "../toasts/toast-queue.ts";
import { ClipLibrary } from "./clip-library.ts";
import { MediaBrowser } from "./media-browser.ts";
import { SaveStateLibrary } from "./save-state-library.ts";
import { ScreenshotLibrary } from "./screenshot-library.ts";
import { ScreenshotViewer } from "./screenshot-viewer.ts";
import { SlotSource } from "./slot-source.ts";

interface MediaLibrariesDependencies {
  /**
   * A function rather than a value, so that the session can be read when it is needed; undefined
   * stands for none.
   */
  getActiveSession(): RunnerActiveSession | undefined;
  getHome(): ReturnType<DesktopHome["store"]["getState"]>["desktopHomeModel"];
  retireToast: ToastQueue["retireToast"];
  services: DesktopServices;
  showToast: ShowToast;
}

/** What play leaves behind: clips, screenshots and saved states, with their screens. */
export function createMediaLibraries({
  getActiveSession,
  getHome,
  retireToast,
  services,
  showToast,
}: MediaLibrariesDependencies) {
  // Spreading copies own enumerable properties only, so the service functions must sit on the
  // object itself and work without it as their receiver.
  const clips = new ClipLibrary({ ...services, retireToast, showToast });
  const saveStateLibrary = new SaveStateLibrary({ ...services, showToast });
  const screenshots = new ScreenshotLibrary({ ...services, showToast });
  // Held in a constant because the viewer must share this very browser with the caller; a second
  // one would be a separate object.
  const screenshotBrowser = new MediaBrowser(screenshots.listing, screenshots.deleteScreenshot);
  return {
    clipBrowser: new MediaBrowser(clips.listing, clips.deleteEntry),
    clips,
    saveStateBrowser: new MediaBrowser(saveStateLibrary.listing, saveStateLibrary.deleteEntry),
    saveStateLibrary,
    screenshotBrowser,
    screenshots,
    screenshotViewer: new ScreenshotViewer(screenshotBrowser),
    slotSource: new SlotSource({ ...services, getActiveSession, getHome, showToast }),
  };
}
