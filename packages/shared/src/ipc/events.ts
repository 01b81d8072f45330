import type { BackupProgressSnapshot } from "../backup/index.ts";
import type {
  ClipCaptureStatusSnapshot,
  FrameReadyEventPayload,
  RunnerStatusSnapshot,
} from "../emulation/index.ts";
import type { LibraryMetadataProgressSnapshot } from "../library/index.ts";
import type {
  DesktopNetplayLobbyStateSnapshot,
  DesktopNetplayStateSnapshot,
  NetplayPublicLobbySummary,
} from "../netplay/index.ts";
import type { DesktopWindowStateSnapshot } from "../window/index.ts";

/** Something that the back end tells the page, with one payload or none. */
export interface IpcEvent<Arguments extends [] | [payload: unknown]> {
  /** Never set: the compiler reads the type. */
  readonly listenerArguments?: Arguments;
}

const event = <Payload>(): IpcEvent<[payload: Payload]> => ({});
const bareEvent = (): IpcEvent<[]> => ({});

export const desktopIpcEvents = {
  runnerStatusChanged: event<RunnerStatusSnapshot>(),
  emulatorFrameReady: event<FrameReadyEventPayload>(),
  /** Carries a message port over which raw frames follow. */
  emulatorRawFramePortReady: bareEvent(),
  librarySnapshotChanged: bareEvent(),
  libraryMetadataEnrichmentProgressChanged: event<LibraryMetadataProgressSnapshot>(),
  clipCaptureStatusChanged: event<ClipCaptureStatusSnapshot>(),
  desktopBackupProgressChanged: event<BackupProgressSnapshot>(),
  desktopNetplayStateChanged: event<DesktopNetplayStateSnapshot>(),
  desktopNetplayLobbyStateChanged: event<DesktopNetplayLobbyStateSnapshot>(),
  desktopNetplayPublicLobbiesChanged: event<NetplayPublicLobbySummary[]>(),
  windowStateChanged: event<DesktopWindowStateSnapshot>(),
  windowCloseRequested: bareEvent(),
};

export type DesktopIpcEvents = typeof desktopIpcEvents;
export type DesktopIpcEventKey = keyof DesktopIpcEvents;

/** What goes with an event: one payload or nothing. */
export type DesktopIpcEventArguments<Key extends DesktopIpcEventKey> = NonNullable<
  DesktopIpcEvents[Key]["listenerArguments"]
>;
