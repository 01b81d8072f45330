/*
 * Builds the WebGL shader sources for the presets. Each preset is a piece of GLSL in one table,
 * placed in a shared `main` after the frame's colour is sampled and before it is clamped and
 * written. The steps may use `uv`, `c`, the uniforms and the helper functions, so renaming any of
 * those means changing the table too. The vertex source is the same for every preset.
 */
import type { DesktopShaderPresetId } from "@retrovane/shared/settings";

/** What each preset makes of the frame's colour, `c`, at `uv`. The order gives the indexes. */
const colorSteps: Record<DesktopShaderPresetId, string> = {
  off: "",
  sharpPixels: "",
  softPixels: "",
  crtScanlines: "c = applyContrast(c * scanlineMask(0.24), 1.08);",
  crtGlow: `
    vec2 p = 1.0 / max(u_sourceSize, vec2(1.0));
    vec3 blur = sampleFrame(uv + vec2(p.x, 0.0)) + sampleFrame(uv - vec2(p.x, 0.0))
      + sampleFrame(uv + vec2(0.0, p.y)) + sampleFrame(uv - vec2(0.0, p.y));
    c = mix(c, blur * 0.25, 0.22);
    c = applyContrast(c * scanlineMask(0.18) * vignetteMask(0.26), 1.08);`,
  lcdHandheld: `
    float column = mod(floor(uv.x * u_outputSize.x), 3.0);
    float row = mod(floor(uv.y * u_outputSize.y), 2.0);
    vec3 tint = column < 0.5 ? vec3(1.0, 0.88, 0.88)
      : column < 1.5 ? vec3(0.88, 1.0, 0.88) : vec3(0.88, 0.88, 1.0);
    c = applySaturation(c * tint * (row < 0.5 ? 0.95 : 1.0), 0.9);`,
  warmRetroTv: "c = applyContrast(applySaturation(c * vec3(1.08, 1.0, 0.88), 1.04), 0.96);",
  blackAndWhite: "c = vec3(luma(c));",
  gameBoyGreen: `
    float v = luma(c);
    vec3 dark = vec3(0.20, 0.35, 0.13);
    vec3 light = vec3(0.48, 0.65, 0.25);
    c = v < 0.33 ? mix(vec3(0.05, 0.12, 0.07), dark, v / 0.33)
      : v < 0.66 ? mix(dark, light, (v - 0.33) / 0.33)
      : mix(light, vec3(0.74, 0.86, 0.45), (v - 0.66) / 0.34);
    c *= scanlineMask(0.08);`,
  colorBoost: "c = applyContrast(applySaturation(c, 1.24), 1.08);",
  amberMonochrome: `
    c = threeToneRamp(luma(c), vec3(0.08, 0.035, 0.005), vec3(0.74, 0.37, 0.06), vec3(1.0, 0.78, 0.28));
    c *= scanlineMask(0.06);`,
  coolBlueMonochrome: `
    c = threeToneRamp(luma(c), vec3(0.02, 0.04, 0.12), vec3(0.22, 0.45, 0.78), vec3(0.78, 0.92, 1.0));`,
  fadedArcade: `
    vec3 bleed = sampleFrame(uv + vec2(1.35 / max(u_sourceSize.x, 1.0), 0.0));
    c = applyContrast(applySaturation(mix(c, bleed, 0.14), 0.82), 0.88);
    c = (c + vec3(0.035, 0.025, 0.02)) * vignetteMask(0.18);`,
  vhsLite: `
    float t = u_frameIndex * 0.017;
    float row = floor(uv.y * u_outputSize.y);
    float drift = (hashNoise(vec2(row * 0.13, t)) - 0.5) * 0.0026;
    vec2 d = uv + vec2(drift, 0.0);
    vec3 shifted = vec3(
      sampleFrame(d + vec2(0.0016, 0.0)).r,
      sampleFrame(d).g,
      sampleFrame(d - vec2(0.0016, 0.0)).b);
    float noise = hashNoise(uv * u_outputSize + vec2(t * 41.0, t * 17.0));
    c = applyContrast(applySaturation(mix(c, shifted, 0.55), 0.86), 0.92);
    c = (c + (noise - 0.5) * 0.055) * scanlineMask(0.08);`,
  posterized: "c = applyContrast(floor(applySaturation(c, 1.16) * 5.0 + 0.5) / 5.0, 1.04);",
  highContrastPixels: "c = applyContrast(c, 1.22);",
  dimCrt: "c = applyContrast(c * scanlineMask(0.36) * vignetteMask(0.32), 1.04) * 0.84;",
  softHandheld: `
    vec2 cell = step(0.08, fract(uv * u_outputSize * 0.5));
    c = applyContrast(applySaturation(c * mix(0.92, 1.0, cell.x * cell.y), 0.95), 0.98);`,
  warmBlackAndWhite: "c = luma(c) * vec3(1.08, 1.02, 0.9);",
  nightMode: "c = applySaturation(c * vec3(0.72, 0.66, 0.54), 0.78);",
};

/**
 * String keys like these keep the order in which they are written, so `off` is 0 and
 * `crtScanlines` is 3. Inserting a preset shifts the numbers after it, which does no harm within
 * the source, as the define and the conditions both count by this list.
 */
const presetIds = Object.keys(colorSteps) as DesktopShaderPresetId[];

/**
 * An id outside the table would give -1, which matches no condition and leaves the sampled colour
 * as it is. The table's type demands an entry for each id.
 */
export function resolveDesktopShaderPresetIndex(presetId: DesktopShaderPresetId): number {
  return presetIds.indexOf(presetId);
}

/**
 * Positions are passed on as clip coordinates, so corners at -1 and 1 cover the whole viewport.
 * `v_texCoord` is interpolated between the corners and must be declared with the same type in the
 * fragment source, or the program won't link.
 */
export const desktopShaderVertexSource = `
attribute vec2 a_position;
attribute vec2 a_texCoord;
varying vec2 v_texCoord;

void main() {
  gl_Position = vec4(a_position, 0.0, 1.0);
  v_texCoord = a_texCoord;
}`;

/** The program of one preset alone: the others' steps aren't compiled. */
export function createDesktopShaderFragmentSource(presetId: DesktopShaderPresetId): string {
  // The steps of all presets are in the text, each between its own `#if` and `#endif`, and the
  // define lets one through: for `crtScanlines` it is 3. That also keeps their local names apart,
  // such as `row` in two of them. The precision line is needed because GLSL ES fragment shaders
  // have no default for floats. As examples of the helpers, `scanlineMask(0.24)` swings between 1
  // and 0.76 once per source row, and `vignetteMask(0.26)` falls from 1 in the centre to 0.48 in
  // the corners.
  return `#define RETROVANE_SHADER_PRESET ${resolveDesktopShaderPresetIndex(presetId)}
#ifdef GL_ES
precision mediump float;
#endif

uniform sampler2D u_texture;
uniform vec2 u_sourceSize;
uniform vec2 u_outputSize;
uniform float u_frameIndex;
varying vec2 v_texCoord;

// The first row of the texture is the top of the picture.
vec3 sampleFrame(vec2 p) {
  vec2 inside = clamp(p, 0.0, 1.0);
  return texture2D(u_texture, vec2(inside.x, 1.0 - inside.y)).rgb;
}
float luma(vec3 c) {
  return dot(c, vec3(0.299, 0.587, 0.114));
}
vec3 applyContrast(vec3 c, float k) {
  return clamp((c - 0.5) * k + 0.5, 0.0, 1.0);
}
vec3 applySaturation(vec3 c, float s) {
  return clamp(mix(vec3(luma(c)), c, s), 0.0, 1.0);
}
float hashNoise(vec2 p) {
  return fract(sin(dot(p, vec2(12.9898, 78.233))) * 43758.5453);
}
float scanlineMask(float k) {
  return 1.0 - k * (0.5 + 0.5 * sin(v_texCoord.y * u_sourceSize.y * 6.2831853));
}
float vignetteMask(float k) {
  vec2 fromCenter = v_texCoord * 2.0 - 1.0;
  return clamp(1.0 - k * dot(fromCenter, fromCenter), 0.0, 1.0);
}
vec3 threeToneRamp(float v, vec3 darkest, vec3 middle, vec3 bright) {
  return v < 0.5 ? mix(darkest, middle, v / 0.5) : mix(middle, bright, (v - 0.5) / 0.5);
}

void main() {
  vec2 uv = v_texCoord;
  vec3 c = sampleFrame(uv);
${presetIds
  .map((id, index) => `#if RETROVANE_SHADER_PRESET == ${index}\n  ${colorSteps[id]}\n#endif`)
  .join("\n")}
  gl_FragColor = vec4(clamp(c, 0.0, 1.0), 1.0);
}`;
}
