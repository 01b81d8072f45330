import { toServedSchemeAddress } from "../protocol/addresses.ts";
import { schemes } from "./page-start.ts";

/**
 * The shell catches what the page loads from its schemes on the way, but not everything gets that
 * far: the browser refuses `fetch` and cross-origin images from schemes it doesn't know, and seeking
 * in media. These ask the page server directly.
 */
function toReachableAddress(address: string): string {
  const scheme = address.slice(0, address.indexOf("://"));
  return schemes.includes(scheme) ? toServedSchemeAddress(address) : address;
}

const fetchByBrowser = globalThis.fetch;
globalThis.fetch = (request, options) => {
  if (!(request instanceof Request)) {
    return fetchByBrowser(toReachableAddress(String(request)), options);
  }
  const address = toReachableAddress(request.url);
  return fetchByBrowser(address === request.url ? request : new Request(address, request), options);
};

type MediaElement = HTMLImageElement | HTMLMediaElement | HTMLSourceElement;

const { setAttribute } = Element.prototype;

function makeReachable(element: MediaElement): void {
  const address = element.getAttribute("src");
  if (address === null) return;
  if (element instanceof HTMLImageElement && element.crossOrigin === null) return;
  const reachable = toReachableAddress(address);
  if (reachable !== address) setAttribute.call(element, "src", reachable);
}

for (const { prototype } of [HTMLImageElement, HTMLMediaElement, HTMLSourceElement]) {
  prototype.setAttribute = function (this: MediaElement, name, value) {
    setAttribute.call(this, name, value);
    makeReachable(this);
  };
  for (const name of ["src", "crossOrigin"]) {
    const property = Object.getOwnPropertyDescriptor(prototype, name);
    if (!property) continue;
    Object.defineProperty(prototype, name, {
      ...property,
      set(this: MediaElement, value: string | null) {
        property.set?.call(this, value);
        makeReachable(this);
      },
    });
  }
}
