#!/usr/bin/env -S node --import tsx
// Speaks the runner protocol without a game, and misbehaves on demand. Switches stand in the
// variable FAKE_RUNNER_SWITCHES or, for one game, in its title:
//   [refuse loadRom]      fail each command of this name
//   [ignore closeRom]     never answer it
//   [delay closeRom 300]  answer it after so many milliseconds
//   [size 640 480]        draw it in this size
//   [shade 128]           draw it in this grey
//   [log /some/file]      add each command to this file, one a line
//   [state 40]            write states of so many MiB
//   [discs 3]             let the game have so many discs
//   [jam 2]               take the second disc, whichever is asked for
//   [outlive /some/file]  when asked to end, write this file a second later, and end then
//   [exit Out of luck]    write this to standard error and exit with code 3
import { appendFileSync, mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { createInterface } from "node:readline";
import type {
  DiscControlSnapshot,
  RunnerActiveSession,
  RunnerCommandEnvelope,
  RunnerCommandName,
  RunnerCommands,
  RunnerEventName,
  RunnerEvents,
} from "@retrovane/shared/emulation";
import { PixelFormat } from "../../native/runner/src/core/core-interface.ts";
import { FrameClock } from "../../native/runner/src/session/frame-clock.ts";
import { RawFrameStream } from "../../native/runner/src/video/raw-frame-stream.ts";

type Reactions = {
  [Name in RunnerCommandName]?: (payload: RunnerCommands[Name]["payload"]) => unknown;
};

const frames = new RawFrameStream((stream) => send("rawFrameStreamReady", stream));
let pixels = new Uint8Array(0);
let session: RunnerActiveSession | null = null;
let gameSwitches = "";
let frameIndex = 0;
let discIndex = 0;

void new FrameClock(async () => {
  if (session?.runState !== "running") return;
  frameIndex += 1;
  const [width = 4, height = 4] = findSwitch("size")?.split(" ").map(Number) ?? [];
  const length = width * height * 4;
  if (pixels.length !== length) pixels = new Uint8Array(length);
  pixels.fill(Number(findSwitch("shade") ?? frameIndex));
  const picture = { format: PixelFormat.xrgb8888, height, pitch: width * 4, pixels, width };
  frames.offer({ frameIndex, picture, sessionId: session.sessionId });
}).start(60);

createInterface({ input: process.stdin })
  .on("line", (line) => receive(JSON.parse(line)))
  .on("close", () => process.exit(0));

process.on("SIGTERM", () => {
  const lastFilePath = findSwitch("outlive");
  if (!lastFilePath) process.exit(0);
  setTimeout(() => {
    write(lastFilePath, "saved");
    process.exit(0);
  }, 1000);
});

function receive(command: RunnerCommandEnvelope): void {
  const { name, payload } = command;
  process.stderr.write(`received ${JSON.stringify(command)}\n`);
  const logFilePath = findSwitch("log");
  if (logFilePath) appendFileSync(logFilePath, `${JSON.stringify(command)}\n`);
  if (name === "loadRom") gameSwitches = (payload as RunnerCommands["loadRom"]["payload"]).title;
  const lastWords = findSwitch("exit");
  if (lastWords) process.stderr.write(`${lastWords}\n`, () => process.exit(3));
  if (lastWords || findSwitch(`ignore ${name}`) !== undefined) return;
  const delayMs = findSwitch(`delay ${name}`);
  if (delayMs) setTimeout(() => answer(command), Number(delayMs));
  else answer(command);
}

function answer({ name, payload, requestId }: RunnerCommandEnvelope): void {
  if (findSwitch(`refuse ${name}`) !== undefined) {
    const message = `The fake runner refuses ${name}.`;
    send("commandFailed", { commandName: name, message, requestId });
  } else {
    const react = reactions[name] as ((payload: unknown) => unknown) | undefined;
    send("commandSucceeded", { requestId, result: react?.(payload) });
  }
}

const reactions: Reactions = {
  initializeRunner: () =>
    send("runnerReady", {
      protocolVersion: 1,
      runnerName: "fake_runner",
      supportedPlatformIds: ["gb", "nes", "snes", "n64", "ds", "ps1", "ps2", "saturn"],
    }),
  pingRunner: () => send("pong", {}),
  loadRom: ({ coreId, gameId, platformId, title }) => {
    const sessionId = `session-${Date.now()}`;
    session = { coreId, gameId, platformId, runState: "running", sessionId, title };
    frameIndex = 0;
    void frames.announce(sessionId);
    send("romLoaded", { romSizeBytes: 32768, session });
  },
  closeRom: ({ sessionId }) => {
    session = null;
    send("romClosed", { sessionId });
  },
  pause: () => changeRunState("paused", "emulationPaused"),
  resume: () => changeRunState("running", "emulationResumed"),
  getDiscControl: describeDiscs,
  setDiscImage({ imageIndex }) {
    const jam = findSwitch("jam");
    discIndex = jam ? Number(jam) - 1 : imageIndex;
    return describeDiscs();
  },
  captureScreenshot: ({ screenshotFilePath }) => {
    write(screenshotFilePath, "picture");
    send("screenshotCaptured", { screenshotFilePath });
  },
  saveState: ({ previewFilePath, slotId, stateFilePath }) => {
    const size = Number(findSwitch("state") ?? 0) * 2 ** 20;
    write(stateFilePath, `state of frame ${frameIndex}`.padEnd(size));
    write(previewFilePath, "picture");
    send("saveStateWritten", { slotId });
  },
  getClipRecordingStatus: () => ({
    encoderAvailable: true,
    manualRecordingActive: false,
    replayBufferActive: true,
    replayLengthSeconds: 30,
    statusMessage: null,
  }),
  saveReplayClip: ({ outputFilePath, replayLengthSeconds, thumbnailFilePath }) => {
    write(outputFilePath, "video");
    write(thumbnailFilePath, "picture");
    return { durationSeconds: replayLengthSeconds };
  },
};

function describeDiscs(): DiscControlSnapshot {
  const images = Array.from({ length: Number(findSwitch("discs") ?? 1) }, (_, imageIndex) => ({
    imageIndex,
    label: `Disc ${imageIndex + 1}`,
    path: `/games/disc-${imageIndex + 1}.chd`,
  }));
  return { currentImageIndex: discIndex, ejected: false, images, supported: true };
}

function changeRunState(
  runState: RunnerActiveSession["runState"],
  eventName: "emulationPaused" | "emulationResumed",
): void {
  if (!session) return;
  session = { ...session, runState };
  send(eventName, { session });
}

/** The words after the switch's name; undefined when it isn't set. */
function findSwitch(name: string): string | undefined {
  const switches = `${process.env.FAKE_RUNNER_SWITCHES ?? ""} ${gameSwitches}`;
  return [...switches.matchAll(/\[([^\]]+)\]/g)]
    .map(([, words]) => `${words} `)
    .find((words) => words.startsWith(`${name} `))
    ?.slice(name.length)
    .trim();
}

function send<Name extends RunnerEventName>(name: Name, payload: RunnerEvents[Name]): void {
  process.stdout.write(`${JSON.stringify({ name, payload })}\n`);
}

function write(filePath: string, content: string): void {
  mkdirSync(path.dirname(filePath), { recursive: true });
  writeFileSync(filePath, content);
}
