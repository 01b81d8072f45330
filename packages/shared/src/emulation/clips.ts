/*
 * Types for recording clips and keeping them in a library, with the status that stands while
 * nothing records.
 */
import { defaultDesktopAppSettingsSnapshot } from "../settings/index.ts";
import type { NotesFormat } from "./save-states.ts";

export type ClipMode = "replay" | "manual";

export interface ClipCaptureStatusSnapshot {
  encoderAvailable: boolean;
  manualRecordingActive: boolean;
  replayBufferActive: boolean;
  replayLengthSeconds: number;
  statusMessage: string | null;
}

/**
 * The replay length comes from the default settings, so the two can't drift apart.
 */
export const idleClipCaptureStatusSnapshot: ClipCaptureStatusSnapshot = {
  encoderAvailable: false,
  manualRecordingActive: false,
  replayBufferActive: false,
  replayLengthSeconds: defaultDesktopAppSettingsSnapshot.clips.replayLengthSeconds,
  statusMessage: null,
};

/** A usable GStreamer runtime; only the launch executable is set for one on the search path. */
export interface GStreamerRuntimeDescriptor {
  binDirectoryPath: string | null;
  launchExecutablePath: string;
  pluginDirectoryPath: string | null;
  pluginScannerPath: string | null;
}

/**
 * Names the video by file name alone; `ClipLibraryEntry` adds the URLs and the size.
 */
export interface ClipLibraryEntryMetadata {
  coreId: string;
  createdAt: string;
  durationSeconds: number;
  externalLink: string;
  gameId: string;
  gameTitle: string;
  id: string;
  mode: ClipMode;
  notes: string;
  notesFormat: NotesFormat;
  platformId: string;
  tags: string[];
  title: string;
  updatedAt: string;
  videoFileName: string;
}

export interface ClipLibraryEntry extends ClipLibraryEntryMetadata {
  clipUrl: string;
  sizeBytes: number;
  thumbnailUrl: string | null;
}

/**
 * Both ids are required, while each other field may be left out or null. `notesFormat` is a plain
 * string here and not a `NotesFormat`, so it needs a check before it goes into an entry.
 */
export interface ClipLibraryEntryUpdate {
  entryId: string;
  externalLink?: string | null;
  gameId: string;
  notes?: string | null;
  notesFormat?: string | null;
  tags?: string[] | null;
  title?: string | null;
}
