import { once } from "node:events";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { gunzipSync } from "node:zlib";

/** The parts of an error report that tests look at. */
export interface ErrorReport {
  contexts: Record<string, Record<string, unknown> | undefined>;
  /** The ids by which the built scripts find their sources. */
  debug_meta: { images: { code_file: string; debug_id: string }[] };
  exception: {
    values: { stacktrace: { frames: { filename: string; function?: string }[] }; value: string }[];
  };
  fingerprint?: string[];
  level?: string;
  release: string;
  tags: Record<string, string>;
}

/** Stands in for the error-tracking service, on this computer. */
export class ReportReceiver {
  /** All that arrived, as it was written. */
  readonly texts: string[] = [];
  readonly reports: ErrorReport[] = [];

  private constructor(private readonly server: Server) {
    server.on("request", async (request, response) => {
      const chunks: Buffer[] = [];
      for await (const chunk of request) chunks.push(chunk);
      const body = Buffer.concat(chunks);
      const isPacked = request.headers["content-encoding"] === "gzip";
      this.keep((isPacked ? gunzipSync(body) : body).toString());
      response.setHeader("Access-Control-Allow-Origin", "*").end("{}");
    });
  }

  static async start(): Promise<ReportReceiver> {
    const server = createServer().listen(0, "127.0.0.1");
    await once(server, "listening");
    return new ReportReceiver(server);
  }

  /** In the form in which the clients take it. */
  get address(): string {
    return `http://${"0123456789abcdef".repeat(2)}@127.0.0.1:${(this.server.address() as AddressInfo).port}/1`;
  }

  stop(): void {
    this.server.close();
    this.server.closeAllConnections();
  }

  /** A head, then a line about each item and the item itself. */
  private keep(envelope: string): void {
    this.texts.push(envelope);
    const [, ...lines] = envelope.split("\n");
    for (let index = 0; index + 1 < lines.length; index += 2) {
      const { type } = JSON.parse(lines[index] ?? "{}");
      if (type === "event") this.reports.push(JSON.parse(lines[index + 1] ?? ""));
    }
  }
}
