import type { Plugin } from "vite";
import {
  desktopClipLibraryProtocolScheme,
  desktopMediaProtocolSchemes,
} from "../src/main/library/media/media-urls.ts";

const mediaSchemes = desktopMediaProtocolSchemes.map((scheme) => `${scheme}:`).join(" ");

/** Whatever text slips into the page's markup, it brings no script that could use the bridge. */
const policy = {
  "default-src": "'self'",
  "base-uri": "'none'",
  "form-action": "'none'",
  "frame-src": "'none'",
  "object-src": "'none'",
  // The voice server's address and that of the crash reports are known only at run time.
  "connect-src": "'self' http: https: ws: wss:",
  // Avatars and the covers of lobbies come from the web.
  "img-src": `'self' data: blob: http: https: ${mediaSchemes}`,
  // The Chromium shell loads clips by the page's own address.
  "media-src": `'self' ${desktopClipLibraryProtocolScheme}:`,
  "style-src": "'self' 'unsafe-inline'",
  "worker-src": "'self' blob:",
};

export function setPagePolicy(): Plugin {
  const content = Object.entries(policy).map((rule) => rule.join(" "));
  return {
    name: "page-policy",
    transformIndexHtml: () => [
      {
        attrs: { content: content.join("; "), "http-equiv": "Content-Security-Policy" },
        injectTo: "head-prepend",
        tag: "meta",
      },
    ],
  };
}
