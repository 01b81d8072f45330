import { toServedSchemeAddress } from "../protocol/addresses.ts";
import { schemes } from "./page-start.ts";

/**
 * The browser refuses `fetch` and cross-origin media of schemes it doesn't know, before the shell
 * could answer. These go to the page server instead.
 */
function toReachableAddress(address: string): string {
  const scheme = address.slice(0, address.indexOf("://"));
  return schemes.includes(scheme) ? toServedSchemeAddress(address) : address;
}

const fetchByBrowser = globalThis.fetch;
globalThis.fetch = (request, options) => {
  if (request instanceof Request) return fetchByBrowser(request, options);
  return fetchByBrowser(toReachableAddress(String(request)), options);
};

type MediaElement = HTMLImageElement | HTMLMediaElement;

const { setAttribute } = Element.prototype;

function makeReachable(element: MediaElement): void {
  const address = element.getAttribute("src");
  if (address === null || element.crossOrigin === null) return;
  const reachable = toReachableAddress(address);
  if (reachable !== address) setAttribute.call(element, "src", reachable);
}

for (const { prototype } of [HTMLImageElement, HTMLMediaElement]) {
  prototype.setAttribute = function (this: MediaElement, name, value) {
    setAttribute.call(this, name, value);
    makeReachable(this);
  };
  for (const name of ["src", "crossOrigin"]) {
    const property = Object.getOwnPropertyDescriptor(prototype, name);
    Object.defineProperty(prototype, name, {
      ...property,
      set(this: MediaElement, value: string | null) {
        property?.set?.call(this, value);
        makeReachable(this);
      },
    });
  }
}
