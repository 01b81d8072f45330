/*
 * Compares the speed of the frame client with that of a plain socket that copies the same frames
 * once. A forked sender serves both, so that producing the frames takes no time from the process
 * that reads. In each round the plain read and the client follow each other, which spreads slow
 * moments of the machine over both, and the medians are compared.
 */
import { fork } from "node:child_process";
import { once } from "node:events";
import { connect } from "node:net";
import path from "node:path";
import { RawFrameStreamClient } from "../../src/main/runner/frame-stream/raw-frame-stream-client.ts";
import { type Benchmark, type Measurement, median, ratio } from "./benchmark.ts";

const rounds = 9;
const bytesPerRound = 512 * 1024 * 1024;

const benchmark: Benchmark = {
  title: "Raw frame stream, beside a plain socket read and one copy of the same bytes",
  run: async () => [await measure(640, 480), await measure(160, 144)],
};

export default benchmark;

async function measure(width: number, height: number): Promise<Measurement> {
  const frameBytes = width * height * 4;
  // Keeps the amount about equal for each size: 640x480 takes 1,228,800 bytes a frame and so 437
  // frames, 160x144 takes 92,160 bytes and 5,825 frames.
  const frameCount = Math.round(bytesPerRound / frameBytes);
  const sender = fork(path.join(import.meta.dirname, "frame-sender.ts"), [
    String(width),
    String(height),
    String(frameCount),
  ]);
  // The sender reports its port once it listens, so connecting is possible from here on.
  const [port] = await once(sender, "message");
  const speeds = { client: [] as number[], plain: [] as number[] };
  for (let round = 0; round < rounds; round += 1) {
    speeds.plain.push(await measureSpeed(() => readPlainly(port, frameBytes, frameCount)));
    speeds.client.push(await measureSpeed(() => readWithClient(port, frameCount)));
  }
  // The sender exits when this channel closes; otherwise it would go on listening.
  sender.disconnect();
  const [client, plain] = [median(speeds.client), median(speeds.plain)];
  return {
    aim: "at least 0.8 x",
    label: `${width}x${height}, ${Math.round(client)} of ${Math.round(plain)} MB/s`,
    value: ratio(client, plain),
  };
}

/** In megabytes a second. */
async function measureSpeed(receive: () => Promise<void>): Promise<number> {
  const startedAtMs = performance.now();
  await receive();
  // Bytes by 1,000 by milliseconds are megabytes a second: 536,870,912 bytes in 500 ms are about
  // 1,074.
  return bytesPerRound / 1000 / (performance.now() - startedAtMs);
}

function readPlainly(port: number, frameBytes: number, frameCount: number): Promise<void> {
  return new Promise((resolve) => {
    const socket = connect({ host: "127.0.0.1", noDelay: true, port });
    let remaining = frameBytes * frameCount;
    let frame = Buffer.allocUnsafeSlow(frameBytes);
    let filled = 0;
    // The sender starts at the first data it receives, whatever they say.
    socket.write("token\n");
    socket.on("data", (chunk) => {
      let offset = 0;
      while (offset < chunk.length) {
        // Copies no further than the end of the frame. If 100 bytes are missing and the chunk has
        // 300, 100 are copied, and the loop puts the other 200 into the next frame.
        const copied = chunk.copy(frame, filled, offset);
        offset += copied;
        filled += copied;
        if (filled < frameBytes) continue;
        // A new buffer for each frame, so that the earlier one is not overwritten, as for a reader
        // that keeps its frames.
        frame = Buffer.allocUnsafeSlow(frameBytes);
        filled = 0;
      }
      remaining -= chunk.length;
      if (remaining > 0) return;
      socket.destroy();
      resolve();
    });
  });
}

function readWithClient(port: number, frameCount: number): Promise<void> {
  return new Promise((resolve) => {
    let frames = 0;
    const client = new RawFrameStreamClient(() => {
      frames += 1;
      // Done at the last frame that was sent, so the client has to hand over every one of them.
      if (frames < frameCount) return;
      client.disconnect();
      resolve();
    }, false);
    client.connect({ host: "127.0.0.1", port, protocolVersion: 1, sessionId: "s", token: "t" });
  });
}
