/**
 * The page's origin is the same at every start, so that the browser finds its storage again.
 * The browser is told to look for this host at the page server's port.
 */
export const pageHost = "retrovane.localhost";
export const pageOrigin = `http://${pageHost}`;

/**
 * The browser starts at this address, and is sent on as soon as it has its token. Under the page's
 * origin it already uses the process that the page will run in.
 */
export const startPage = `${pageOrigin}/.shell/start`;

const schemePath = "/.shell/scheme?";
const socketPath = "/.shell/socket/";

/** Where the page server answers for an address like retrovane-artwork://managed/cover.png. */
export function toServedSchemeAddress(address: string): string {
  return `${pageOrigin}${schemePath}${encodeURIComponent(address)}`;
}

export function fromServedSchemePath(path: string): string | null {
  return path.startsWith(schemePath) ? decodeURIComponent(path.slice(schemePath.length)) : null;
}

export function toSocketAddress(key: string): string {
  return `ws://${pageHost}${socketPath}${key}`;
}

export function fromSocketPath(path: string): string | null {
  return path.startsWith(socketPath) ? path.slice(socketPath.length) : null;
}
