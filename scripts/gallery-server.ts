import path from "node:path";
import react from "@vitejs/plugin-react";
import type { ViteDevServer } from "vite";
import { createServer } from "vite";

/** Serves the page that shows the whole UI kit; the port is any free one unless given. */
export async function startGallery(port = 0): Promise<{ server: ViteDevServer; url: string }> {
  const project = path.dirname(import.meta.dirname);
  const server = await createServer({
    configFile: false,
    root: path.join(project, "src", "renderer", "gallery"),
    cacheDir: path.join(project, "node_modules", ".vite", "gallery"),
    plugins: [react()],
    logLevel: "warn",
    server: { port, host: "127.0.0.1" },
  });
  await server.listen();
  const url = server.resolvedUrls?.local[0];
  if (!url) throw new Error("The gallery has no address.");
  return { server, url };
}
