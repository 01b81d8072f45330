/*
 * Saves replay clips and manual recordings of a session, and runs the actions on clips already
 * stored. The store holds the capture status and a pending flag, while the entries live in a
 * LibraryListing. Saving a replay and stopping a recording both pass through #capture, which
 * admits one save at a time and refreshes the listing afterwards. Actions on stored clips go
 * through #attempt instead, so their failures are never put down to the encoder. Call start() to
 * have the status follow the runner.
 */
import {
  type ClipCaptureStatusSnapshot,
  type ClipLibraryEntry,
  type ClipLibraryEntryUpdate,
  idleClipCaptureStatusSnapshot,
} from "@retrovane/shared/emulation";
import { createStore, type StoreApi } from "zustand/vanilla";
import { describeFailure } from "../../plain-failures.ts";
import type { DesktopServices } from "../services/desktop-services.ts";
import { attempt } from "../toasts/attempt.ts";
import type { ShowToast, ToastQueue } from "../toasts/toast-queue.ts";
import { LibraryListing } from "./library-listing.ts";

export interface ClipLibraryState {
  /** A clip is being saved. */
  capturePending: boolean;
  status: ClipCaptureStatusSnapshot;
}

export interface ClipLibraryDependencies
  extends Pick<
    DesktopServices,
    | "deleteClipLibraryEntry"
    | "exportClipLibraryEntry"
    | "getClipCaptureStatusSnapshot"
    | "listClipLibrary"
    | "onClipCaptureStatusChanged"
    | "openClipsFolder"
    | "revealClipLibraryEntry"
    | "saveReplayClip"
    | "startClipRecording"
    | "stopClipRecording"
    | "updateClipLibraryEntry"
  > {
  retireToast: ToastQueue["retireToast"];
  showToast: ShowToast;
}

type ClipUpdates = Pick<ClipLibraryEntryUpdate, "externalLink" | "notes" | "tags" | "title">;

/**
 * Shared by the toast that says a save is going on and the call that retires it when the save
 * ends.
 */
const busyToastKey = "desktop-clip-busy";
/**
 * Serves as the text shown and as the text looked for in a failure, so rewording it also changes
 * which failures #failCapture takes for a busy one.
 */
const clipSaveBusyMessage = "Clip is still saving. Try again in a moment.";
const encoderFailureMessage =
  "Clip could not be saved because the video encoder failed. Try again after restarting the game.";

/** Records clips of the running game, and keeps the library of those that there are. */
export class ClipLibrary {
  readonly listing: LibraryListing<ClipLibraryEntry>;
  readonly store: StoreApi<ClipLibraryState> = createStore(() => ({
    capturePending: false,
    status: idleClipCaptureStatusSnapshot,
  }));
  readonly #dependencies: ClipLibraryDependencies;
  /**
   * Kept apart from capturePending, which means that a clip is being saved. A start that is under
   * way makes a further start return silently, without the busy toast.
   */
  #isStarting = false;

  constructor(dependencies: ClipLibraryDependencies) {
    this.#dependencies = dependencies;
    this.listing = new LibraryListing(
      () => dependencies.listClipLibrary(null),
      "Clips failed to load",
      dependencies.showToast,
    );
  }

  /** Follows what the runner records until the returned step is called. */
  start(): () => void {
    const { getClipCaptureStatusSnapshot, onClipCaptureStatusChanged } = this.#dependencies;
    // The subscription is made before the snapshot is asked for, so no change falls between the
    // two. A push may then arrive first, and the snapshot, being possibly older, must not
    // overwrite it.
    let wasPushed = false;
    const unsubscribe = onClipCaptureStatusChanged((status) => {
      wasPushed = true;
      this.store.setState({ status });
    });
    getClipCaptureStatusSnapshot()
      .then((status) => wasPushed || this.store.setState({ status }))
      .catch(() => {}); // the next push brings it
    return unsubscribe;
  }

  /**
   * Checks the pending flag before the buffer, so a second request during a save hears that it is
   * busy. Nothing is awaited between this check and the setting of the flag in #capture, so two
   * calls in a row can't both pass.
   */
  saveReplayClip = async (sessionId: string): Promise<void> => {
    const { capturePending, status } = this.store.getState();
    if (capturePending) return this.#showBusy();
    if (!status.replayBufferActive) {
      return this.#dependencies.showToast({
        message:
          "Replay buffer is disabled for this session. Enable it in Clips settings before launching a game.",
        title: "Replay buffer disabled",
        tone: "warning",
      });
    }
    this.#dependencies.showToast({
      message: `Saving the last ${status.replayLengthSeconds} seconds to the clip library.`,
      title: "Saving replay clip",
      tone: "violet",
    });
    await this.#capture("Replay clip", () => this.#dependencies.saveReplayClip(sessionId));
  };

  /**
   * Decides by the last known status, not by asking the runner. Stopping doesn't write the status
   * itself, so manualRecordingActive turns false when a push or a later start brings a new status.
   */
  toggleRecording = (sessionId: string): Promise<void> =>
    this.store.getState().status.manualRecordingActive
      ? this.stopRecording(sessionId)
      : this.startRecording(sessionId);

  startRecording = async (sessionId: string): Promise<void> => {
    if (this.store.getState().capturePending) return this.#showBusy();
    if (this.#isStarting) return;
    const { showToast, startClipRecording } = this.#dependencies;
    this.#isStarting = true;
    showToast({
      message: "Manual clip recording is starting.",
      title: "Starting recording",
      tone: "violet",
    });
    try {
      const status = await startClipRecording(sessionId);
      this.store.setState({ status });
      // A call that resolves doesn't prove that recording runs. The status is stored either way,
      // and the throw sends this case to the same catch as a rejected call, with the runner's own
      // message when there is one.
      if (!status.manualRecordingActive) {
        throw new Error(status.statusMessage ?? "The recording didn't start. Try again.");
      }
      showToast({
        message: "Manual clip recording has started.",
        title: "Recording",
        tone: "success",
      });
    } catch (error) {
      this.#failCapture("Start recording failed", error);
    } finally {
      // Cleared on success and failure alike; otherwise one failed start would block every later
      // one.
      this.#isStarting = false;
    }
  };

  stopRecording = async (sessionId: string): Promise<void> => {
    if (this.store.getState().capturePending) return this.#showBusy();
    await this.#capture("Recording", () => this.#dependencies.stopClipRecording(sessionId));
  };

  deleteEntry = ({ gameId, id }: ClipLibraryEntry) =>
    this.#attempt("Delete clip failed", async () => {
      await this.#dependencies.deleteClipLibraryEntry(gameId, id);
      // Read again before the success message is returned, so the deleted clip has had its chance
      // to leave the list by then.
      await this.listing.refreshLibrary();
      return {
        message: "The clip was removed from the managed library.",
        title: "Clip deleted",
      };
    });

  exportEntry = ({ gameId, id }: ClipLibraryEntry) =>
    this.#attempt("Export clip failed", async () => {
      const { filePath } = await this.#dependencies.exportClipLibraryEntry(gameId, id);
      // A null path means that no copy was made, so there is no success to announce, and no
      // failure either.
      return filePath === null
        ? undefined
        : { message: "The clip was copied to the selected location.", title: "Clip exported" };
    });

  revealEntry = ({ gameId, id }: ClipLibraryEntry) =>
    this.#attempt("Could not show clip", () =>
      this.#dependencies.revealClipLibraryEntry(gameId, id),
    );

  openStorageFolder = () =>
    this.#attempt("Could not open clips folder", this.#dependencies.openClipsFolder);

  /** Tells whether it was saved, so that an editor can keep what it holds. */
  updateEntryMetadata = ({ gameId, id }: ClipLibraryEntry, updates: ClipUpdates) =>
    this.#attempt("Clip update failed", async () => {
      const { updateClipLibraryEntry } = this.#dependencies;
      // The identity is written after the updates, so nothing in them can point the change at
      // another clip.
      const entry = await updateClipLibraryEntry({ ...updates, entryId: id, gameId });
      // Puts the returned entry in place of the old one without listing again. Both id and gameId
      // must match, as they do throughout for naming a clip.
      this.listing.replaceEntry((other) => other.id === id && other.gameId === gameId, entry);
    });

  /**
   * Wraps one save from flag to toast. The flag stays set during the refresh too, so a new save is
   * refused until the list has been read again. A null entry ends quietly, with no toast and no
   * refresh, but still passes through the finally block. A clip of 29.6 seconds is announced as
   * 30.
   */
  async #capture(
    name: "Recording" | "Replay clip",
    save: () => Promise<{ entry: ClipLibraryEntry | null }>,
  ): Promise<void> {
    this.store.setState({ capturePending: true });
    try {
      const { entry } = await save();
      if (!entry) return;
      await this.listing.refreshLibrary();
      this.#dependencies.showToast({
        message: `${Math.round(entry.durationSeconds)} seconds saved to the clip library.`,
        title: `${name} saved`,
        tone: "success",
      });
    } catch (error) {
      this.#failCapture(name === "Recording" ? "Stop recording failed" : `${name} failed`, error);
    } finally {
      this.store.setState({ capturePending: false });
      // The busy toast asks the user to wait, which no longer holds once the flag is cleared.
      this.#dependencies.retireToast(busyToastKey);
    }
  }

  #attempt(failureTitle: string, action: Parameters<typeof attempt>[2]): Promise<boolean> {
    return attempt(this.#dependencies.showToast, failureTitle, action);
  }

  /**
   * Sorts a failure into three cases: a save already going on, a fault of the encoder, or anything
   * else, shown as described. "gst-launch ended with 1" matches the pattern and gets the encoder
   * message. The match is on bare text and case-sensitive, so call this for captures alone; a file
   * path could contain "gst" as well.
   */
  #failCapture(title: string, error: unknown): void {
    const failure = describeFailure(error);
    if (failure.includes(clipSaveBusyMessage)) {
      this.#showBusy();
      return;
    }
    const isEncoderFailure = /GStreamer|gst|Clip encoder/.test(failure);
    const message = isEncoderFailure ? encoderFailureMessage : failure;
    this.#dependencies.showToast({ message, title, tone: "danger" });
  }

  #showBusy(): void {
    this.#dependencies.showToast({
      dedupeKey: busyToastKey,
      message: clipSaveBusyMessage,
      title: "Clip still saving",
      tone: "warning",
    });
  }
}
