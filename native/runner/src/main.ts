import { readLines } from "@retrovane/node-kit/read-lines";
import { longestRunnerFarewellMs } from "@retrovane/shared/emulation";
import { isEnvironmentFlagOn } from "@retrovane/shared/environment";
import { automaticSink } from "./audio/speaker.ts";
import { endWithHost } from "./end-with-host.ts";
import { CommandDispatcher } from "./protocol/command-dispatcher.ts";
import { sendMessage } from "./protocol/message-writer.ts";
import { Runner } from "./runner.ts";
import { PngFrameEvents } from "./video/png-frame-events.ts";
import { RawFrameStream } from "./video/raw-frame-stream.ts";

const frames =
  process.env.RETROVANE_VIDEO_SINK === "png-event"
    ? new PngFrameEvents((frame) => sendMessage("frameReady", frame))
    : new RawFrameStream((stream) => sendMessage("rawFrameStreamReady", stream));
const runner = new Runner(
  {
    audioSink: process.env.RETROVANE_AUDIO_SINK || automaticSink,
    coreFolderPath: process.env.RETROVANE_CORE_BUNDLE_DIR ?? "",
    reportsSound: isEnvironmentFlagOn(process.env.RETROVANE_RUNNER_DEBUG_LOGS),
  },
  frames,
  sendMessage,
);
const dispatcher = new CommandDispatcher(runner.commands, sendMessage);

const longestWaitForHostMs = 5000;
let stopping = false;

endWithHost();
readLines(process.stdin, (line) => dispatcher.receiveLine(line));
process.stdin.on("end", stop); // the host is gone
// Ctrl+C, a closed terminal and a logout reach the host too, which keeps a running recording before
// it ends the runner.
process.on("SIGINT", () => {});
process.on("SIGHUP", () => {});
process.on("SIGTERM", () => setTimeout(stop, runner.isRecording ? longestWaitForHostMs : 0));
process.stdout.on("error", () => {});
process.on("uncaughtException", (error) => {
  // The host shows the last line.
  console.error(`${error.stack}\n${error.message}`);
  process.exit(1);
});

async function stop(): Promise<void> {
  if (stopping) return;
  stopping = true;
  // A core or a disk that hangs must not outlive the host; `process.exit` would wait for it.
  const endByForce = () => process.kill(process.pid, "SIGKILL");
  setTimeout(endByForce, longestRunnerFarewellMs);
  if (await runner.rescueHangingGame()) endByForce();
  await dispatcher.changeSession(closeGame);
  process.exit(0);
}

/** A full disk may have room again before the time is over. */
async function closeGame(): Promise<void> {
  for (;;) {
    try {
      return await runner.close();
    } catch {
      await new Promise((resolve) => setTimeout(resolve, 250)); // has been reported
    }
  }
}
