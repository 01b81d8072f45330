/*
 * Lays a snapshot out as one line of name=value fields with blanks between them. Values that are
 * missing show as "none", "n/a" or 0, so the fields before the audio keep their places. The audio
 * shrinks to one field when there is none, and an error comes last, only if there is one.
 */
import type { DesktopNetplayDiagnosticsSnapshot } from "./diagnostics-service.ts";

/**
 * In characters, the three dots of a shortened text included.
 */
const longestError = 160;

export function formatDesktopNetplayDiagnosticsLine({
  audio,
  netplay,
  video,
}: DesktopNetplayDiagnosticsSnapshot): string {
  const { errorMessage, localPlayerIndex, socket } = netplay;
  // Players are shown counting from 1 while the index counts from 0: index 1 becomes player=2.
  const parts = [
    "[netplay-diag]",
    `room=${netplay.inviteCode ?? "none"}`,
    `role=${netplay.role ?? "none"}`,
    `phase=${netplay.phase}`,
    `status=${netplay.roomStatus ?? "none"}`,
    `player=${localPlayerIndex === null ? "n/a" : localPlayerIndex + 1}`,
    `frame=${netplay.latestLocalInputFrame}`,
    `delay=${netplay.inputDelayFrames ?? "n/a"}`,
    `fps=${video.fps.toFixed(1)}`,
    `frameP95=${format(video.intervalMsP95, 1)}ms`,
    `frameMax=${format(video.intervalMsMax, 1)}ms`,
    `skipped=${video.estimatedSkippedFrameEvents}`,
    socket ? `ws=${socket.controlBufferedBytes ?? 0}/${socket.inputBufferedBytes ?? 0}B` : "ws=n/a",
    audio
      ? `audio=${format(audio.queuedMs, 1)}/${format(audio.capacityMs, 0)}ms ` +
        `underrunFrames=${audio.deviceUnderrunFrames} dropped=${audio.totalDroppedFrames ?? 0} ` +
        `drift=${format(audio.driftMs, 1)}ms age=${audio.ageMs}ms`
      : "audio=n/a",
  ];
  // Underscores for white space keep the message a single field and the output a single line.
  if (errorMessage) parts.push(`error=${shorten(errorMessage.replace(/\s+/g, "_"))}`);
  return parts.join(" ");
}

function format(value: number | null, decimals: number): string {
  // The callers add the unit themselves, so a missing time reads "n/ams".
  return value === null ? "n/a" : value.toFixed(decimals);
}

function shorten(text: string): string {
  return text.length > longestError ? `${text.slice(0, longestError - 3)}...` : text;
}
