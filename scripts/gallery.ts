/*
 * Serves the gallery's sources at port 5180, or the next free one.
 */
import { createServer } from "vite";
import { galleryConfig } from "./built-gallery.ts";

const server = await createServer({
  ...galleryConfig,
  server: { host: "127.0.0.1", port: 5180 },
});
await server.listen();
console.log(`The UI kit is shown at ${server.resolvedUrls?.local[0]}`);
