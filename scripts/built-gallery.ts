/*
 * Shares the gallery's Vite settings and serves a built copy of it from a temporary folder.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import react from "@vitejs/plugin-react";
import type { InlineConfig } from "vite";
import { build, preview } from "vite";

const project = path.dirname(import.meta.dirname);

export const galleryConfig: InlineConfig = {
  configFile: false,
  root: path.join(project, "src", "renderer", "gallery"),
  cacheDir: path.join(project, "node_modules", ".vite", "gallery"),
  plugins: [react()],
  logLevel: "warn",
};

/** Serves the gallery as built, so that its pages open as fast as the application's. */
export async function serveBuiltGallery(): Promise<{ url: string; close(): Promise<void> }> {
  const outDir = mkdtempSync(path.join(tmpdir(), "retrovane-gallery-"));
  await build({
    ...galleryConfig,
    build: { chunkSizeWarningLimit: 2000, emptyOutDir: true, outDir },
  });
  // Port 0 lets the system pick a free port, so several copies can be served at once.
  const server = await preview({ ...galleryConfig, build: { outDir }, preview: { port: 0 } });
  return {
    url: server.resolvedUrls?.local[0] ?? "",
    // The caller has to call this, or server and folder remain. The server stops first, as it
    // reads from the folder.
    close: async () => {
      await server.close();
      rmSync(outDir, { recursive: true });
    },
  };
}
