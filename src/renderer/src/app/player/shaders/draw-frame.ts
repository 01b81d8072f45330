/*
 * Draws one frame with WebGL: sets up the program and corners, uploads the pixels to the texture,
 * sets the uniforms and draws. The canvas must already have its size, which
 * `resizeCanvasForDisplay` gives it. The texture's size is remembered in `ActiveShaderResources`
 * between calls, so that storage is allocated only when the frame's size changes.
 */
import type { FramePresentationEventPayload, RawFramePayload } from "@retrovane/shared/emulation";
import type { FramePresentationSize } from "../presentation/frame-size.ts";
import type { DesktopShaderProgramResources } from "./shader-program.ts";

export interface ActiveShaderResources {
  gl: WebGLRenderingContext;
  resources: DesktopShaderProgramResources;
  /** The size of the storage that the texture has now. */
  textureWidth: number;
  textureHeight: number;
}

/**
 * The times cover issuing the WebGL calls, not the graphics card finishing them.
 */
export interface ShaderFrameDrawStats {
  drawMs: number;
  rawBytes: number;
  textureAllocated: boolean;
  uploadMs: number;
}

export function resizeCanvasForDisplay(
  canvas: HTMLCanvasElement,
  displaySize: FramePresentationSize,
  scaleLimit: number,
): void {
  // At least 1, even with a lower limit. With a pixel ratio of 2 and a limit of 1.5, a width of
  // 914 becomes 1371.
  const scale = Math.max(1, Math.min(scaleLimit, window.devicePixelRatio || 1));
  // A display size of 0 still gives a canvas of one pixel.
  const width = Math.max(1, Math.round(displaySize.width * scale));
  const height = Math.max(1, Math.round(displaySize.height * scale));
  // Setting a size clears the canvas, also when it is the same.
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
}

/** Draws a raw frame, or a described one with its decoded picture, over the whole canvas. */
export function drawFrame(
  canvas: HTMLCanvasElement,
  frame: RawFramePayload | FramePresentationEventPayload,
  active: ActiveShaderResources,
  image?: HTMLImageElement,
): ShaderFrameDrawStats {
  const { gl, resources } = active;
  // Resizing a canvas doesn't move WebGL's viewport, so it is set for each frame.
  gl.viewport(0, 0, canvas.width, canvas.height);
  gl.clearColor(0, 0, 0, 1);
  gl.clear(gl.COLOR_BUFFER_BIT);
  // biome-ignore lint/correctness/useHookAtTopLevel: WebGL's, no hook
  gl.useProgram(resources.program);
  bindCorners(gl, resources.positionBuffer, resources.positionLocation);
  bindCorners(gl, resources.texCoordBuffer, resources.texCoordLocation);

  gl.activeTexture(gl.TEXTURE0);
  gl.bindTexture(gl.TEXTURE_2D, resources.texture);
  const uploadStart = performance.now();
  const { rawBytes, textureAllocated } = uploadFrame(frame, active, image);
  const uploadMs = performance.now() - uploadStart;

  // 0 stands for `TEXTURE0`, the unit bound above. Uniforms go to the program in use, so
  // `useProgram` has to come first.
  gl.uniform1i(resources.textureLocation, 0);
  gl.uniform2f(resources.sourceSizeLocation, frame.width, frame.height);
  gl.uniform2f(resources.outputSizeLocation, canvas.width, canvas.height);
  gl.uniform1f(resources.frameIndexLocation, frame.frameIndex);
  const drawStart = performance.now();
  // Four corners make two triangles, so both corner buffers need four pairs in strip order.
  gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
  return { drawMs: performance.now() - drawStart, rawBytes, textureAllocated, uploadMs };
}

function uploadFrame(
  frame: RawFramePayload | FramePresentationEventPayload,
  active: ActiveShaderResources,
  image: HTMLImageElement | undefined,
): Pick<ShaderFrameDrawStats, "rawBytes" | "textureAllocated"> {
  const { gl } = active;
  const { height, width } = frame;
  // `texSubImage2D` can only write into storage that is already there, so another size needs
  // `texImage2D`.
  const textureAllocated = width !== active.textureWidth || height !== active.textureHeight;
  let rawBytes = 0;
  if ("data" in frame) {
    // A view of the same bytes, without a copy. The offset matters when `data` is part of a larger
    // buffer.
    const pixels = new Uint8Array(frame.data.buffer, frame.data.byteOffset, frame.data.byteLength);
    // Checked before any upload. Longer data passes, and WebGL reads only what the size needs.
    if (pixels.length < width * height * 4) throw new Error("The frame lacks pixels.");
    rawBytes = pixels.length;
    if (textureAllocated) {
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
    } else {
      gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
    }
  } else {
    if (!image) throw new Error("PNG shader frames require a decoded image source.");
    if (textureAllocated) {
      // The storage takes the image's own size, but the frame's is recorded below, so the two have
      // to agree.
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, image);
    } else {
      gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, gl.RGBA, gl.UNSIGNED_BYTE, image);
    }
  }
  // Recorded only after the upload: if it throws, the old size stays and the next frame is
  // compared with that.
  active.textureWidth = width;
  active.textureHeight = height;
  return { rawBytes, textureAllocated };
}

function bindCorners(gl: WebGLRenderingContext, buffer: WebGLBuffer, location: number): void {
  gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
  gl.enableVertexAttribArray(location);
  // Reads from the buffer bound at this moment, so `bindBuffer` must come first. Each corner is
  // two floats, packed without gaps.
  gl.vertexAttribPointer(location, 2, gl.FLOAT, false, 0, 0);
}
