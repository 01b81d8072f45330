/** The address of the picture that a base64 data URL holds; whoever asks releases it. */
export function createFrameObjectUrl(dataUrl: string): string {
  const comma = dataUrl.indexOf(",");
  if (comma < 0) throw new Error("Frame payload is not a data URL.");
  const type = /^data:([^;]*);base64,$/.exec(dataUrl.slice(0, comma + 1))?.[1];
  if (type === undefined) throw new Error("Frame payload is not a base64 data URL.");
  const bytes = Uint8Array.from(atob(dataUrl.slice(comma + 1)), (char) => char.charCodeAt(0));
  return URL.createObjectURL(new Blob([bytes], { type }));
}
