/*
 * Carries out the host's commands on at most one game at a time and answers with messages, return
 * values or thrown errors. The handlers share the current session: those that need a game look it
 * up by id, so a command meant for an earlier game fails instead of reaching the present one.
 * Loading does its checks first, then closes the earlier game, then builds speaker, game and
 * session in that order. Closing stops the game before giving it up, so a failed stop leaves it in
 * place.
 */
import { readFile, rm, stat } from "node:fs/promises";
import { writeFileAtomically } from "@retrovane/node-kit/atomic-file";
import { explainMissingFile } from "@retrovane/node-kit/explain-missing-file";
import {
  idleClipCaptureStatusSnapshot,
  type RunnerLoadRomPayload,
  runnerProtocolVersion,
} from "@retrovane/shared/emulation";
import { SoundReport } from "./audio/sound-report.ts";
import { Speaker } from "./audio/speaker.ts";
import { findCoreFile, listPlayablePlatformIds } from "./core/core-files.ts";
import { requireFirmware } from "./core/firmware.ts";
import { systemGStreamer } from "./gstreamer/pipeline.ts";
import { equalizeLaunch } from "./netplay/equal-launch.ts";
import type { CommandHandlers } from "./protocol/command-dispatcher.ts";
import type { SendMessage } from "./protocol/message-writer.ts";
import { isPlayableSpeed, repairAudioSettings, repairLaunch } from "./protocol/repair-settings.ts";
import { BegunCoreNote } from "./session/begun-core.ts";
import { GameSession } from "./session/game-session.ts";
import { OpenedGame } from "./session/opened-game.ts";
import { addChecksum } from "./session/state-checksum.ts";
import type { FrameOutput } from "./video/frame-output.ts";
import type { Picture } from "./video/pixels.ts";
import { encodePng } from "./video/png.ts";

export interface RunnerSettings {
  audioSink: string;
  coreFolderPath: string;
  /** For whoever looks for the cause of bad sound. */
  reportsSound: boolean;
}

/** Plays one game at a time, as the host's commands say. */
export class Runner {
  readonly #settings: RunnerSettings;
  readonly #frames: FrameOutput;
  readonly #send: SendMessage;
  /**
   * Null before the first load, after a close, and during a load from the closing of the earlier
   * game until the new session is stored.
   */
  #session: GameSession | null = null;

  constructor(settings: RunnerSettings, frames: FrameOutput, send: SendMessage) {
    this.#settings = settings;
    this.#frames = frames;
    this.#send = send;
  }

  readonly commands: CommandHandlers = {
    initializeRunner: () => {
      this.#send("runnerReady", {
        protocolVersion: runnerProtocolVersion,
        runnerName: "Retrovane Runner",
        supportedPlatformIds: listPlayablePlatformIds(this.#settings.coreFolderPath),
      });
    },
    pingRunner: () => this.#send("pong", {}),
    // Controllers are read by the window.
    getControllerMetadata: () => ({
      controllers: [],
      error: null,
      provider: "none",
      providerAvailable: false,
    }),

    // If the launch fails before the earlier game is given up, that game is still the session and
    // shows its frames again. If it fails later, the session is null and the optional call does
    // nothing.
    loadRom: async (payload) => {
      try {
        await this.#load(repairLaunch(payload));
      } catch (error) {
        // The host has looked away from the running game, and looks again once it has the reply.
        setImmediate(() => this.#session?.showFrames());
        throw error;
      }
    },
    // An id that is not the current one is ignored without an error, so a late command can't close
    // the game that followed.
    closeRom: async ({ sessionId }) => {
      if (this.#session?.id === sessionId) await this.close();
    },
    pause: ({ sessionId }) => this.#pause(this.#getSession(sessionId)),
    resume: ({ sessionId }) => {
      const session = this.#getSession(sessionId);
      session.resume();
      this.#reportSession(session);
    },
    setInputState: ({ inputState, sessionId }) => this.#getSession(sessionId).setInput(inputState),
    setPlaybackSpeed: ({ playbackSpeedRatio, sessionId }) => {
      const session = this.#getSession(sessionId);
      // Checked before the session is touched, so a refused speed leaves the game at the one it
      // had.
      if (!isPlayableSpeed(playbackSpeedRatio)) {
        throw new Error(`No game runs at ${playbackSpeedRatio}x speed.`);
      }
      session.setSpeed(playbackSpeedRatio);
      this.#send("playbackSpeedChanged", { playbackSpeedRatio, session: session.describe() });
    },
    syncCheats: ({ cheatSets, sessionId }) => this.#getSession(sessionId).setCheats(cheatSets),
    getDiscControl: ({ sessionId }) => this.#getSession(sessionId).getDiscs(),
    setDiscImage: ({ imageIndex, sessionId }) => this.#getSession(sessionId).insertDisc(imageIndex),

    setAudioMuted: ({ muted, sessionId }) => {
      this.#getSession(sessionId).speaker.muted = muted;
    },
    setAudioSettings: ({ audioSettings, sessionId }) =>
      this.#getSession(sessionId).speaker.applySettings(repairAudioSettings(audioSettings)),
    // Both trade the work of a graphics card, and the cores here draw without one.
    setHardwareRenderFrameRateLimit: () => undefined,
    setVideoPerformanceMode: () => undefined,

    captureScreenshot: async ({ screenshotFilePath, sessionId }) => {
      // The picture is taken before the first wait, and the message goes out only once the file is
      // written. Before the first drawn frame this fails, as there is nothing to write.
      await writePicture(this.#getSession(sessionId).takePicture(), screenshotFilePath);
      this.#send("screenshotCaptured", { screenshotFilePath });
    },
    saveState: async ({ previewFilePath, sessionId, slotId, stateFilePath }) => {
      const session = this.#getSession(sessionId);
      // Taken before the wait for the state, so that the picture doesn't come from a later moment
      // of play.
      const preview = session.takePicture();
      const state = addChecksum(await session.saveState());
      await writeFileAtomically(stateFilePath, state, { backup: false });
      // Comes after the write, so a state that could not be written is never noted.
      await session.noteState(slotId, stateFilePath);
      // The state is worth more than its picture, and an old one would show another place.
      await writePicture(preview, previewFilePath).catch(() =>
        rm(previewFilePath, { force: true }).catch(() => {}),
      );
      this.#send("saveStateWritten", { slotId });
    },
    loadState: async ({ sessionId, slotId, stateFilePath }) => {
      const state = await readFile(stateFilePath).catch(
        explainMissingFile("Nothing is saved in this slot yet."),
      );
      // Looked up after the file is read: if the game was closed or replaced during the read, this
      // throws instead of going on with the wrong session.
      const session = this.#getSession(sessionId);
      await session.loadState(state, (await stat(stateFilePath)).mtime);
      this.#send("saveStateLoaded", { session: session.describe(), slotId });
    },

    getClipRecordingStatus: async () => {
      const session = this.#session;
      const status = await session?.recorder.getStatus();
      // The game may have been closed or replaced during the wait, and its status would then
      // describe a recorder no longer in use. Without a game the status is undefined, which also
      // gives the idle one.
      return status && session === this.#session ? status : idleClipCaptureStatusSnapshot;
    },
    startClipRecording: ({ sessionId }) => this.#getSession(sessionId).startRecording(),
    stopClipRecording: ({ outputFilePath, sessionId, thumbnailFilePath }) =>
      this.#captureClip(sessionId, thumbnailFilePath, (recorder) =>
        recorder.finishRecording(outputFilePath),
      ),
    saveReplayClip: ({ outputFilePath, replayLengthSeconds, sessionId, thumbnailFilePath }) =>
      this.#captureClip(sessionId, thumbnailFilePath, (recorder) =>
        recorder.saveReplay(outputFilePath, replayLengthSeconds),
      ),

    startNetplayMode: async (settings) => {
      const session = this.#getSession(settings.sessionId);
      // Waits until the pause is complete before netplay begins. A game already paused is left
      // alone, so the host gets no second pause message.
      if (session.describe().runState === "running") await this.#pause(session);
      session.startNetplay(settings);
    },
    stopNetplayMode: ({ sessionId }) => this.#getSession(sessionId).stopNetplay(),
    submitNetplayInputFrame: ({ input, sessionId }) =>
      this.#getSession(sessionId).netplay.receiveInput(input),
    updateNetplayServerFrame: ({ frame, sessionId }) =>
      this.#getSession(sessionId).netplay.receiveReleasedFrame(frame),
    scheduleNetplayPause: ({ sessionId, ...pause }) =>
      this.#getSession(sessionId).scheduleNetplayPause(pause),
    saveNetplayStateFrame: async ({ frame, sessionId, stateFilePath }) => {
      // Gets the same checksum as a state saved to a slot. No message follows: the command is done
      // when the file is written.
      const state = addChecksum(this.#getSession(sessionId).netplay.getState(frame));
      await writeFileAtomically(stateFilePath, state, { backup: false });
    },
  };

  get isRecording(): boolean {
    return this.#session?.recorder.isRecording ?? false;
  }

  /** Ends the game, unless what it saved can't be written: then it goes on. */
  async close(): Promise<void> {
    const session = this.#session;
    if (!session) return;
    // Must come before the field is cleared: if this rejects, the session stays reachable and no
    // message says that it was closed.
    await session.stop();
    // Cleared before the wait below, so commands that arrive during the closing find no session.
    this.#session = null;
    try {
      await session.close();
    } finally {
      // Sent even if closing fails, as the session is gone by then. The error still reaches the
      // caller.
      this.#send("romClosed", { sessionId: session.id });
    }
  }

  /** False when no game hangs, which can then be closed. */
  async rescueHangingGame(): Promise<boolean> {
    if (!this.#session?.hangs) return false;
    await this.#session.rescueSaves().catch(() => {}); // has been reported
    return true;
  }

  async #load(request: RunnerLoadRomPayload): Promise<void> {
    const isNetplay = request.saveDataMode === "netplay";
    // Everything below reads the launch and not the request, or netplay would lose what was
    // equalized here.
    const launch = isNetplay ? equalizeLaunch(request) : request;
    const { saveDirectoryPath, systemDirectoryPath } = launch.runtimeDirectoryPaths;
    const note = await BegunCoreNote.read(saveDirectoryPath);
    // Netplay passes null here, so the core noted in this player's save folder has no say in the
    // choice.
    const begunCore = isNetplay ? null : note.begunCore;
    const core = findCoreFile(this.#settings.coreFolderPath, launch, begunCore);
    await requireFirmware(core.name, systemDirectoryPath);
    // Core and firmware are looked for above this line, so a launch that lacks either fails while
    // the earlier game is still there.
    await this.close();
    const runtime = launch.clipRecordingSettings.gstreamerRuntime ?? systemGStreamer;
    const { audioSink, reportsSound } = this.#settings;
    const speaker = new Speaker(runtime, audioSink, reportsSound ? new SoundReport() : null);
    // Awaited before the session exists, so the game can't start with other audio settings than
    // the launch asks for.
    await speaker.applySettings(launch.audioSettings);
    // Called with a failure, this tells the host that save data was not written. Called without
    // one, it reports the session's state, but only once the session is stored below.
    const game = await OpenedGame.open(core, note, launch, (failure) => {
      if (failure) this.#send("error", { code: "SAVE_DATA_NOT_WRITTEN", message: failure.message });
      else if (this.#session) this.#reportSession(this.#session);
    });
    const session = new GameSession(game, launch, this.#frames, speaker, this.#send);
    this.#session = session;
    // Resumed before the message is put together, so that its description already tells whether
    // the game runs.
    if (!launch.startPaused) session.resume();
    this.#send("romLoaded", { romSizeBytes: game.sizeBytes, session: session.describe() });
    await session.showFrames();
  }

  async #pause(session: GameSession): Promise<void> {
    // The promise is kept and not awaited yet, so the host hears of the pause at once while
    // callers still wait for its end.
    const paused = session.pause();
    this.#reportSession(session);
    await paused;
  }

  #reportSession(session: GameSession): void {
    const description = session.describe();
    // Any run state other than running is reported as paused.
    const isRunning = description.runState === "running";
    this.#send(isRunning ? "emulationResumed" : "emulationPaused", { session: description });
  }

  #getSession(sessionId: string | null): GameSession {
    if (!this.#session) throw new Error("No ROM session is active.");
    // Null stands for whichever game is current. Without a game even null throws, by the check
    // above.
    if (sessionId !== null && sessionId !== this.#session.id) {
      throw new Error("Session mismatch: that game is no longer running.");
    }
    return this.#session;
  }

  async #captureClip(
    sessionId: string,
    thumbnailFilePath: string,
    capture: (recorder: GameSession["recorder"]) => Promise<number>,
  ): Promise<{ durationSeconds: number }> {
    const session = this.#getSession(sessionId);
    // Taken first, so it shows the game at the time of the command and not after the clip has been
    // written. If no frame was drawn yet, the picture is empty and only the thumbnail is missing:
    // the duration is still returned.
    const thumbnail = session.takePicture();
    const durationSeconds = await capture(session.recorder);
    await writePicture(thumbnail, thumbnailFilePath).catch(() => {}); // the clip is worth more
    return { durationSeconds };
  }
}

async function writePicture(picture: Picture, filePath: string): Promise<void> {
  // Thrown before the file is touched. Callers differ in what follows: a screenshot fails, while a
  // saved state loses its preview and a clip goes without a thumbnail.
  if (picture.width === 0) throw new Error("The game has not drawn a picture yet.");
  await writeFileAtomically(filePath, await encodePng(picture), { backup: false });
}
