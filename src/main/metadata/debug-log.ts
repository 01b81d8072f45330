const isEnabled = ["1", "on", "true", "yes"].includes(
  process.env.RETROVANE_METADATA_DEBUG_LOGS?.trim().toLowerCase() ?? "",
);

export function logMetadataDebug(level: "info" | "warn", message: string, details: object): void {
  if (isEnabled) console[level](`[metadata] ${message}`, details);
}
