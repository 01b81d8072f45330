/*
 * Chooses how the current frame is drawn and frames it with a fitting size, pointer handling and
 * an optional frame rate badge. A WebGL canvas is the first choice for raw frames and for styled
 * pictures; raw frames fall back to a 2D canvas and the others to a plain image. Failures come
 * back from the canvas through callbacks into state, and the next render then takes the fallback.
 * Whichever way is used gets the means to report when a frame was presented.
 */
import type {
  EmulatorPointerState,
  FramePresentationEventPayload,
} from "@retrovane/shared/emulation";
import type { PlatformId } from "@retrovane/shared/platform";
import type {
  DesktopAudioVideoSettingsSnapshot,
  DesktopShaderPresetId,
} from "@retrovane/shared/settings";
import { useCallback, useEffect, useRef, useState } from "react";
import type { FramePresentedSample } from "../frames/presentation-frame-rate.ts";
import type { RawFrameSource } from "../frames/raw-frame-source.ts";
import styles from "./EmulatorFrameViewport.module.css";
import { createPointerHandlers } from "./pointer-handlers.ts";
import { RawFrameCanvas2d } from "./RawFrameCanvas2d.tsx";
import { ShaderFrameCanvas } from "./ShaderFrameCanvas.tsx";
import { useStableFrameSize } from "./useStableFrameSize.ts";

export type EmulatorFrameRenderingMode = "smooth" | "pixelated";

export interface EmulatorFrameViewportProps {
  /** Frames a second for the badge. */
  averageFrameRate: number | undefined;
  /**
   * For raw frames this changes far less often than the picture does; the canvases get
   * rawFrameSource for the pixels.
   */
  frame: FramePresentationEventPayload;
  platformId: PlatformId;
  pointerInputEnabled?: boolean;
  rawFrameSource: RawFrameSource;
  renderingMode?: EmulatorFrameRenderingMode;
  title: string;
  videoSettings: DesktopAudioVideoSettingsSnapshot["video"];
  onFramePresented: (sample: FramePresentedSample) => void;
  onPointerInputEnd?: () => void;
  onPointerStateChange?: (state: EmulatorPointerState) => void;
  /** Also for "off", which needs the graphics card as well. */
  onShaderUnavailable: (presetId: DesktopShaderPresetId) => void;
}

/** How much finer than the page's pixels a shader may draw. */
const maximumCanvasScales = { auto: 1.25, performance: 1, quality: 2 };

/** The running game's picture, in the right shape and drawn by the best means that works. */
export function EmulatorFrameViewport({
  averageFrameRate,
  frame,
  onFramePresented,
  onPointerInputEnd,
  onPointerStateChange,
  onShaderUnavailable,
  platformId,
  pointerInputEnabled = false,
  rawFrameSource,
  renderingMode = "pixelated",
  title,
  videoSettings,
}: EmulatorFrameViewportProps) {
  const viewportRef = useRef<HTMLDivElement>(null);
  // While there is no size yet, the box below uses the frame's own width and height.
  const displaySize = useStableFrameSize(viewportRef, frame, platformId, videoSettings);
  const pointerHandlers = createPointerHandlers(
    pointerInputEnabled,
    onPointerStateChange,
    onPointerInputEnd,
  );

  const { shaderPresetId: presetId } = videoSettings;
  // Keeps the id of the preset that failed and not just a flag. If A failed and B is chosen, the
  // two ids differ at once, so B is tried in that very render, before any effect has run.
  const [unavailablePresetId, setUnavailablePresetId] = useState<string>();
  const markUnavailable = useCallback(() => {
    setUnavailablePresetId(presetId);
    onShaderUnavailable(presetId);
  }, [onShaderUnavailable, presetId]);
  // The canvas element itself is kept, because the fallback takes it out of the page while its
  // restore event is still awaited.
  const [lostCanvas, setLostCanvas] = useState<HTMLCanvasElement>();
  // Another preset is worth another try, and so is this one after another.
  useEffect(() => {
    // Effects of a child run before those of its parent, so a canvas that fails right away may
    // have marked the new preset already. That mark must stay; only one for another preset is
    // removed, which gives A a new try after B.
    setUnavailablePresetId((unavailable) => (unavailable === presetId ? unavailable : undefined));
    setLostCanvas(undefined); // browsers don't always give the graphics back to it
  }, [presetId]);
  // Clearing the lost canvas makes the shader available again, and a new canvas is mounted. The
  // cleanup takes the listener off when another canvas is lost or the viewport goes away.
  useEffect(() => {
    const tryAgain = () => setLostCanvas(undefined);
    lostCanvas?.addEventListener("webglcontextrestored", tryAgain);
    return () => lostCanvas?.removeEventListener("webglcontextrestored", tryAgain);
  }, [lostCanvas]);
  const isShaderAvailable = unavailablePresetId !== presetId && !lostCanvas;

  const isRaw = frame.transport === "raw-rgba";
  const { sessionId } = frame;
  const common = { className: styles.picture, onFramePresented, title };
  const renderPicture = () => {
    // A raw frame with "off" still goes here, as a plain copy by the graphics card. A picture with
    // "off" needs no canvas and goes on to the image at the end; with any other preset it is drawn
    // here as well.
    if (isShaderAvailable && (isRaw || presetId !== "off")) {
      return (
        <ShaderFrameCanvas
          // A canvas keeps its first context, and the plain copy asks for another kind.
          key={presetId === "off" ? "plain" : "styled"}
          {...common}
          displaySize={displaySize}
          frame={frame}
          maximumCanvasScale={maximumCanvasScales[videoSettings.performanceMode]}
          presetId={presetId}
          rawFrameSource={rawFrameSource}
          onGraphicsLost={setLostCanvas}
          onRenderUnavailable={markUnavailable}
        />
      );
    }
    // Raw frames carry no data URL, so without a shader they need this canvas and can't reach the
    // image below.
    if (isRaw) {
      return <RawFrameCanvas2d {...common} rawFrameSource={rawFrameSource} sessionId={sessionId} />;
    }
    // An image has no drawing step that could report the frame, so its load event does. The index
    // and the session are taken from the frame of this render, which is also the one that set the
    // address.
    const { dataUrl, frameIndex } = frame;
    return (
      <img
        className={styles.picture}
        src={dataUrl}
        alt={`${title} emulator frame`}
        draggable={false}
        onLoad={() => onFramePresented({ frameIndex, presentedAtMs: performance.now(), sessionId })}
      />
    );
  };

  return (
    <div ref={viewportRef} className={styles.viewport}>
      <div
        className={styles.frameBox}
        data-rendering={renderingMode}
        style={displaySize ?? { height: frame.height, width: frame.width }}
        {...pointerHandlers}
      >
        {renderPicture()}
        {videoSettings.showFrameRateCounter && averageFrameRate !== undefined && (
          <span className={styles.frameRate}>Display {Math.round(averageFrameRate)} FPS</span>
        )}
      </div>
    </div>
  );
}
