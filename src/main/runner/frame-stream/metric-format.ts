/**
 * Formats figures for log lines; NaN and infinities become a plain "0".
 */
export function formatNumber(value: number, decimals: number): string {
  return Number.isFinite(value) ? value.toFixed(decimals) : "0";
}

export function formatMegabytes(bytes: number): string {
  return formatNumber(bytes / (1024 * 1024), 1);
}
