/*
 * Builds and frees the graphics card objects that draw one textured rectangle with a preset's
 * shaders. Creation compiles both stages, links them, looks up the inputs and sets up an empty
 * texture and two corner buffers, and throws at the first step that fails. The record it returns
 * holds every handle, so it has to go back to the dispose function together with the same context.
 */
import type { DesktopShaderPresetId } from "@retrovane/shared/settings";
import { resolveDesktopShaderPresetDescriptor } from "../../graphics/shader-presets.ts";
import { createDesktopShaderFragmentSource, desktopShaderVertexSource } from "./fragment-source.ts";

/** What one preset holds on the graphics card. */
export interface DesktopShaderProgramResources {
  presetId: DesktopShaderPresetId;
  program: WebGLProgram;
  vertexShader: WebGLShader;
  fragmentShader: WebGLShader;
  positionBuffer: WebGLBuffer;
  texCoordBuffer: WebGLBuffer;
  /**
   * At least 0, as creation throws when an attribute isn't found.
   */
  positionLocation: number;
  texCoordLocation: number;
  texture: WebGLTexture;
  /**
   * Either gl.LINEAR or gl.NEAREST, already applied to the texture.
   */
  textureFilter: number;
  textureLocation: WebGLUniformLocation;
  /** Null where the preset doesn't use them. */
  sourceSizeLocation: WebGLUniformLocation | null;
  outputSizeLocation: WebGLUniformLocation | null;
  frameIndexLocation: WebGLUniformLocation | null;
}

// Bottom left, bottom right, top left, top right.
const cornerPositions = [-1, -1, 1, -1, -1, 1, 1, 1];
/**
 * Matches cornerPositions pair by pair: the third corner, (-1, 1), reads the texture at (0, 1).
 * Both lists must keep the same order or the picture is twisted. The zigzag order suits a triangle
 * strip.
 */
const cornerTexCoords = [0, 0, 1, 0, 0, 1, 1, 1];

export function createDesktopShaderProgram(
  gl: WebGLRenderingContext,
  presetId: DesktopShaderPresetId,
): DesktopShaderProgramResources {
  const vertexShader = compileShader(gl, desktopShaderVertexSource, gl.VERTEX_SHADER);
  const fragmentSource = createDesktopShaderFragmentSource(presetId);
  const fragmentShader = compileShader(gl, fragmentSource, gl.FRAGMENT_SHADER);
  const program = linkProgram(gl, vertexShader, fragmentShader);

  const positionLocation = gl.getAttribLocation(program, "a_position");
  const texCoordLocation = gl.getAttribLocation(program, "a_texCoord");
  // WebGL answers -1 for a name that isn't an active attribute, which includes one that is
  // declared but has no effect on the output.
  if (positionLocation < 0 || texCoordLocation < 0) throw new Error("Missing shader attribute.");

  const texture = gl.createTexture();
  if (!texture) throw new Error("Could not create shader texture.");
  const descriptor = resolveDesktopShaderPresetDescriptor(presetId);
  const textureFilter = descriptor.textureFilter === "linear" ? gl.LINEAR : gl.NEAREST;
  gl.bindTexture(gl.TEXTURE_2D, texture);
  // The default minifying filter expects mipmaps. Without this line a texture that has none would
  // count as incomplete and read as black.
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, textureFilter);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, textureFilter);
  // WebGL 1 accepts sizes that aren't powers of two, such as 320 by 240, only with clamped edges.
  // The default, repeat, would turn such a frame black.
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);

  const textureLocation = gl.getUniformLocation(program, "u_texture");
  if (!textureLocation) throw new Error("Missing shader uniform u_texture.");
  // Unlike u_texture, a missing size or frame index uniform is no error here: the lookup gives
  // null, and WebGL silently ignores values set on a null location.
  return {
    fragmentShader,
    frameIndexLocation: gl.getUniformLocation(program, "u_frameIndex"),
    outputSizeLocation: gl.getUniformLocation(program, "u_outputSize"),
    positionBuffer: createCornerBuffer(gl, cornerPositions),
    positionLocation,
    presetId,
    program,
    sourceSizeLocation: gl.getUniformLocation(program, "u_sourceSize"),
    texCoordBuffer: createCornerBuffer(gl, cornerTexCoords),
    texCoordLocation,
    texture,
    textureFilter,
    textureLocation,
    vertexShader,
  };
}

export function disposeDesktopShaderProgram(
  gl: WebGLRenderingContext,
  resources: DesktopShaderProgramResources,
): void {
  gl.deleteBuffer(resources.positionBuffer);
  gl.deleteBuffer(resources.texCoordBuffer);
  gl.deleteTexture(resources.texture);
  // The shaders are still attached to the program. WebGL keeps an attached shader until its
  // program is gone, so both are freed in either order.
  gl.deleteProgram(resources.program);
  gl.deleteShader(resources.vertexShader);
  gl.deleteShader(resources.fragmentShader);
}

function compileShader(gl: WebGLRenderingContext, source: string, stage: number): WebGLShader {
  const shader = gl.createShader(stage);
  if (!shader) throw new Error("Could not create shader.");
  gl.shaderSource(shader, source);
  gl.compileShader(shader);
  // WebGL doesn't throw on bad source; the failure shows only in this status. The log has to be
  // read before the shader is deleted.
  if (gl.getShaderParameter(shader, gl.COMPILE_STATUS)) return shader;
  const log = gl.getShaderInfoLog(shader);
  gl.deleteShader(shader);
  throw new Error(log || "Unknown shader compile error.");
}

/**
 * On failure it deletes the two shaders it was given as well as the program, so the caller must
 * not use them afterwards. On success they stay attached and alive.
 */
function linkProgram(
  gl: WebGLRenderingContext,
  vertexShader: WebGLShader,
  fragmentShader: WebGLShader,
): WebGLProgram {
  const program = gl.createProgram();
  if (!program) throw new Error("Could not create shader program.");
  gl.attachShader(program, vertexShader);
  gl.attachShader(program, fragmentShader);
  gl.linkProgram(program);
  if (gl.getProgramParameter(program, gl.LINK_STATUS)) return program;
  const log = gl.getProgramInfoLog(program);
  gl.deleteProgram(program);
  gl.deleteShader(vertexShader);
  gl.deleteShader(fragmentShader);
  throw new Error(log || "Unknown shader link error.");
}

/**
 * Leaves the new buffer bound to ARRAY_BUFFER. Each corner takes two 32-bit floats, so the eight
 * numbers fill 32 bytes.
 */
function createCornerBuffer(gl: WebGLRenderingContext, corners: number[]): WebGLBuffer {
  const buffer = gl.createBuffer();
  if (!buffer) throw new Error("Could not create shader buffer.");
  gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array(corners), gl.STATIC_DRAW);
  return buffer;
}
