/*
 * Ties one canvas to one WebGL context and one preset's program for as long as the renderer lives.
 * The constructor builds all of it, each draw passes the shared state on to the drawing code and
 * the resulting times to the metrics, and the owner calls dispose at the end, after which nothing
 * may be drawn.
 */
import type { FramePresentationEventPayload, RawFramePayload } from "@retrovane/shared/emulation";
import type { DesktopShaderPresetId } from "@retrovane/shared/settings";
import type { FramePresentationSize } from "../presentation/frame-size.ts";
import { type ActiveShaderResources, drawFrame, resizeCanvasForDisplay } from "./draw-frame.ts";
import { createRendererMetrics, recordRawFrameRendererMetrics } from "./renderer-metrics.ts";
import { createDesktopShaderProgram, disposeDesktopShaderProgram } from "./shader-program.ts";

/** Draws frames on a canvas through one preset's program. Each failure is thrown. */
export class ShaderFrameRenderer {
  readonly #canvas: HTMLCanvasElement;
  readonly #active: ActiveShaderResources;
  readonly #metrics = createRendererMetrics();

  constructor(canvas: HTMLCanvasElement, presetId: DesktopShaderPresetId) {
    // A canvas returns the same context to later "webgl" requests and ignores their attributes, so
    // these hold for the canvas's whole life, even if another renderer with another preset takes
    // it over.
    const gl = canvas.getContext("webgl", {
      alpha: false,
      antialias: false,
      depth: false,
      // A plain copy is quicker without WebGL where the processor would have to play graphics card.
      failIfMajorPerformanceCaveat: presetId === "off",
      preserveDrawingBuffer: false,
      stencil: false,
    });
    if (!gl) throw new Error("WebGL is not available.");
    this.#canvas = canvas;
    const resources = createDesktopShaderProgram(gl, presetId);
    // The texture has no storage yet, hence a size of 0 by 0.
    this.#active = { gl, resources, textureHeight: 0, textureWidth: 0 };
  }

  draw(
    frame: RawFramePayload | FramePresentationEventPayload,
    displaySize: FramePresentationSize,
    scaleLimit: number,
    image?: HTMLImageElement,
  ): void {
    if (this.#active.gl.isContextLost()) return; // the canvas hears of it
    // This comes before the draw because setting a canvas's width or height clears it.
    resizeCanvasForDisplay(this.#canvas, displaySize, scaleLimit);
    const stats = drawFrame(this.#canvas, frame, this.#active, image);
    recordRawFrameRendererMetrics(this.#metrics, stats);
  }

  dispose(): void {
    disposeDesktopShaderProgram(this.#active.gl, this.#active.resources);
  }
}
