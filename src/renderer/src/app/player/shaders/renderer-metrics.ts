/*
 * Sums up draw and upload times of frames and turns them into one console line per interval. Each
 * recorded draw changes the same metrics object in place, and the draw that finds the interval
 * over writes the line and resets that object, so its holder can keep one reference. No timer is
 * involved: while nothing is drawn, nothing is logged.
 */
import type { ShaderFrameDrawStats } from "./draw-frame.ts";

const metricsLogIntervalMs = 2000;

export interface RawFrameRendererMetrics {
  allocatedTextures: number;
  drawMsMax: number;
  drawMsTotal: number;
  frames: number;
  rawBytes: number;
  startedAt: number;
  uploadMsMax: number;
  uploadMsTotal: number;
}

export function createRendererMetrics(startedAt = performance.now()): RawFrameRendererMetrics {
  return {
    allocatedTextures: 0,
    drawMsMax: 0,
    drawMsTotal: 0,
    frames: 0,
    rawBytes: 0,
    startedAt,
    uploadMsMax: 0,
    uploadMsTotal: 0,
  };
}

/** Adds one draw; every two seconds the sums are logged and start again. */
export function recordRawFrameRendererMetrics(
  metrics: RawFrameRendererMetrics,
  stats: ShaderFrameDrawStats,
): void {
  if (!window.retrovaneDesktop?.runnerDebugLogsEnabled || stats.rawBytes === 0) return;
  metrics.allocatedTextures += Number(stats.textureAllocated);
  metrics.drawMsMax = Math.max(metrics.drawMsMax, stats.drawMs);
  metrics.drawMsTotal += stats.drawMs;
  metrics.frames += 1;
  metrics.rawBytes += stats.rawBytes;
  metrics.uploadMsMax = Math.max(metrics.uploadMsMax, stats.uploadMs);
  metrics.uploadMsTotal += stats.uploadMs;
  const now = performance.now();
  const elapsedMs = now - metrics.startedAt;
  if (elapsedMs < metricsLogIntervalMs) return;
  const { frames } = metrics;
  // The count went up just above, so it's at least 1 and the averages can't divide by zero. As an
  // example, 120 frames in 2000 ms give 120 / 2000 * 1000, logged as fps=60.0.
  const fields = {
    frames,
    fps: ((frames / elapsedMs) * 1000).toFixed(1),
    payloadMB: (metrics.rawBytes / 1_048_576).toFixed(1),
    avgUploadMs: (metrics.uploadMsTotal / frames).toFixed(2),
    maxUploadMs: metrics.uploadMsMax.toFixed(2),
    avgDrawMs: (metrics.drawMsTotal / frames).toFixed(2),
    maxDrawMs: metrics.drawMsMax.toFixed(2),
    textureAllocations: metrics.allocatedTextures,
  };
  const line = Object.entries(fields).map(([name, value]) => `${name}=${value}`);
  console.info("[retrovane-video]", "rawFrameRenderer", ...line);
  // Starting from the `now` measured above leaves no gap: the time spent on formatting and logging
  // counts toward the next interval.
  Object.assign(metrics, createRendererMetrics(now));
}
