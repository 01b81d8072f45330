/**
 * Turns two kinds of line from the runner's error output into data: a metrics line becomes a
 * record of numbers, an overflow line the count of frames dropped so far. Both parsers look for
 * their prefix anywhere in the line, answer null without it and read the rest as name=number
 * pairs. The dropped count comes on lines of its own, so the caller keeps it and hands it to the
 * metrics parser.
 */
const audioMetricsPrefix = "Desktop audio metrics:";
const audioOverflowPrefix = "Desktop audio overflow:";

/** How sound flows in the runner, as it tells in its error output. */
export type DesktopNetplayAudioMetrics = NonNullable<
  ReturnType<typeof parseDesktopNetplayAudioMetricsLine>
>;

export function parseDesktopNetplayAudioMetricsLine(
  line: string,
  totalDroppedFrames: number | null,
) {
  if (!line.includes(audioMetricsPrefix)) return null;
  const fields = parseKeyValueFields(line);
  // A field the line lacks reads as 0, so a zero in the result can also mean that nothing was
  // told.
  const read = (name: string) => fields.get(name) ?? 0;
  const outputRateHz = read("outputRate");
  // At 48000 Hz, 2400 frames last 50 ms. Without a rate the length is null, not a division by
  // zero.
  const toMilliseconds = (frames: number) =>
    outputRateHz > 0 ? (frames / outputRateHz) * 1000 : null;
  return {
    bufferedFrames: read("bufferedFrames"),
    capacityFrames: read("capacityFrames"),
    capacityMs: toMilliseconds(read("capacityFrames")),
    deviceCallbacks: read("deviceCallbacks"),
    devicePrefillFrames: read("devicePrefillFrames"),
    deviceReadFrames: read("deviceReadFrames"),
    deviceReadMs: read("deviceReadMs"),
    deviceRequestedFrames: read("deviceRequestedFrames"),
    deviceRequestedMs: read("deviceRequestedMs"),
    deviceUnderrunFrames: read("deviceUnderrunFrames"),
    driftMs: read("driftMs"),
    outputFrames: read("outputFrames"),
    outputRateHz,
    queuedMs: toMilliseconds(read("bufferedFrames")),
    sourceDurationMs: read("sourceDurationMs"),
    sourceFrames: read("sourceFrames"),
    sourceRateHz: read("sourceRate"),
    totalDroppedFrames,
  };
}

/** The frames dropped so far; null when the line tells something else. */
export function parseDesktopNetplayAudioOverflowLine(line: string): number | null {
  if (!line.includes(audioOverflowPrefix)) return null;
  const fields = parseKeyValueFields(line);
  // `droppedFrames` only has to be present; the number returned is the running total.
  return fields.has("droppedFrames") ? (fields.get("totalDroppedFrames") ?? null) : null;
}

function parseKeyValueFields(line: string): Map<string, number> {
  // Takes whole and decimal numbers with an optional sign, such as driftMs=-1.5; pairs with other
  // values are skipped. If a name comes twice, the last one wins.
  const fields = line.matchAll(/([A-Za-z][A-Za-z0-9]*)=([+-]?\d+(?:\.\d+)?)/g);
  return new Map([...fields].map(([, name = "", value]) => [name, Number(value)]));
}
