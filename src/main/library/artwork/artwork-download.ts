/*
 * Downloads a cover within a size and a time limit. The address is checked first, then the status,
 * the announced length and the type, and only then is the body read.
 */
import {
  artworkExtensionByContentType,
  isPageOrData,
  isSupportedArtworkExtension,
  maxRemoteArtworkBytes,
  readExtension,
  readMediaType,
  remoteArtworkTimeLimitMs,
} from "./artwork-image.ts";

export interface DownloadedArtwork {
  bytes: Buffer;
  extension: string;
}

/** Fails with a sentence for the user. */
export async function downloadArtwork(sourceUrl: string): Promise<DownloadedArtwork> {
  if (!URL.canParse(sourceUrl.trim())) throw new Error("Artwork URL is not valid.");
  const url = new URL(sourceUrl.trim());
  if (!["http:", "https:"].includes(url.protocol)) {
    throw new Error("Artwork URL must start with http:// or https://.");
  }
  const download = new AbortController();
  // The signal stays tied to the response, so the time limit covers the body as well as the
  // headers.
  const signal = AbortSignal.any([download.signal, AbortSignal.timeout(remoteArtworkTimeLimitMs)]);
  try {
    const response = await fetch(url, { signal }).catch(failPlainly);
    if (!response.ok) throw new Error(`Artwork download failed with HTTP ${response.status}.`);
    // A missing header gives 0 and passes here, which is why readBody counts for itself.
    if (Number(response.headers.get("content-length")) > maxRemoteArtworkBytes) throw tooLarge();
    const extension = resolveArtworkExtension(response.headers, url);
    // The await matters: without it, finally would abort the download while the body is still
    // being read.
    return { bytes: await readBody(response), extension };
  } finally {
    download.abort(); // what isn't wanted needn't come
  }
}

/** Fails for what isn't a picture that the library can show. */
export function resolveArtworkExtension(headers: Headers, { pathname }: URL): string {
  const mediaType = readMediaType(headers);
  // A known content type wins over the address. For "application/octet-stream" at "/cover.jpg" the
  // address decides, and gives "jpg".
  const extension = artworkExtensionByContentType.get(mediaType) ?? readExtension(pathname);
  if (isPageOrData(mediaType) || !isSupportedArtworkExtension(extension)) {
    throw new Error("Artwork URL must point to an AVIF, JPG, PNG, or WEBP image.");
  }
  return extension;
}

async function readBody({ body }: Response): Promise<Buffer> {
  const parts: Uint8Array[] = [];
  let length = 0;
  const reader = body?.getReader();
  for (;;) {
    const part = await reader?.read().catch(failPlainly);
    // A response without a body has no reader and yields an empty buffer.
    if (!part || part.done) return Buffer.concat(parts);
    length += part.value.length;
    // Checked before the part is kept, so the parts held never exceed the limit.
    if (length > maxRemoteArtworkBytes) throw tooLarge();
    parts.push(part.value);
  }
}

function tooLarge(): Error {
  return new Error("Artwork image is too large.");
}

function failPlainly(cause: unknown): never {
  // AbortSignal.timeout fails with an error of this name, which sets slowness apart from a broken
  // connection.
  const message =
    (cause as Error).name === "TimeoutError"
      ? "Artwork download took too long."
      : "Artwork could not be downloaded. Check the address and your connection.";
  throw new Error(message, { cause });
}
