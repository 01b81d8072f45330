import { once } from "node:events";
import type { GStreamerRuntimeDescriptor } from "@retrovane/shared/emulation";
import { startPipeline } from "../gstreamer/pipeline.ts";

/** Every how many pictures one can be decoded by itself, and so begin a clip. */
const keyPictureDistance = 30;

export interface Encoders {
  sound: string;
  picture: string;
}

/** Elements of a pipeline, the first that works being taken. */
const soundEncoders = ["voaacenc bitrate=128000", "fdkaacenc bitrate=128000", "avenc_aac"];

function listPictureEncoders(bitsPerSecond: number): string[] {
  const kilobits = bitsPerSecond / 1000;
  return [
    `openh264enc complexity=low gop-size=${keyPictureDistance} rate-control=bitrate bitrate=${bitsPerSecond}`,
    `vtenc_h264 realtime=true allow-frame-reordering=false max-keyframe-interval=${keyPictureDistance} bitrate=${kilobits}`,
    `x264enc tune=zerolatency speed-preset=veryfast key-int-max=${keyPictureDistance} bitrate=${kilobits}`,
  ];
}

/** Null when the runtime cannot encode clips. */
export async function findEncoders(
  runtime: GStreamerRuntimeDescriptor,
  bitsPerSecond: number,
): Promise<Encoders | null> {
  const [picture, sound] = await Promise.all([
    findWorking(
      runtime,
      "rawvideoparse width=64 height=64 ! videoscale ! videoconvert",
      listPictureEncoders(bitsPerSecond),
      "h264parse",
    ),
    findWorking(runtime, "rawaudioparse ! audioconvert ! audioresample", soundEncoders, "aacparse"),
  ]);
  return picture && sound ? { picture, sound } : null;
}

/** Tries each encoder on an empty input, which fails when an element is missing. */
async function findWorking(
  runtime: GStreamerRuntimeDescriptor,
  before: string,
  encoders: string[],
  after: string,
): Promise<string | null> {
  for (const encoder of encoders) {
    const pipeline = startPipeline(
      runtime,
      `fdsrc fd=0 ! ${before} ! ${encoder} ! ${after} ! fakesink`,
    );
    pipeline.stdin.end();
    const [exitCode] = await once(pipeline, "close").catch(() => [null]);
    if (exitCode === 0) return encoder;
  }
  return null;
}
