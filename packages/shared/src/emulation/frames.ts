/**
 * Describes a game's picture in two forms, raw pixels or a PNG data URL, told apart by
 * `transport`. A payload without that field is first normalized to PNG; a raw frame can then be
 * reduced to its description.
 */
interface FrameDescription {
  frameIndex: number;
  height: number;
  pixelFormat: string;
  sessionId: string;
  width: number;
}

export interface RawFramePayload extends FrameDescription {
  data: Uint8ClampedArray<ArrayBuffer>;
  pitch: number;
  transport: "raw-rgba";
}

export interface PngFramePayload extends FrameDescription {
  dataUrl: string;
  transport: "png-data-url";
}

export type FrameReadyEventPayload = RawFramePayload | PngFramePayload;

/** A frame without its pixels, as view state may hold it. */
export type FramePresentationEventPayload = Omit<RawFramePayload, "data"> | PngFramePayload;

/** The runner's "frameReady" events leave `transport` out. */
export function normalizeFrameReadyEventPayload(
  payload: FrameReadyEventPayload | Omit<PngFramePayload, "transport">,
): FrameReadyEventPayload {
  return "transport" in payload ? payload : { ...payload, transport: "png-data-url" };
}

export function createFramePresentationEventPayload(
  frame: FrameReadyEventPayload,
): FramePresentationEventPayload {
  // A PNG frame passes through as the same object, data URL included.
  if (frame.transport !== "raw-rgba") return frame;
  // The rest is a new object, so the frame itself keeps its pixels.
  const { data: _pixels, ...presentation } = frame;
  return presentation;
}
