/*
 * Keeps a live list of gamer tags by open WebSocket. The handshake identifies the installation and
 * refuses one without a tag; then the socket joins a map, gets the full list, and the other
 * sockets are told. Closing it takes it out and tells the others again, so each change goes out as
 * a whole new list.
 */
import type { WebSocket } from "ws";
import { type ReceivedRequest, Refusal } from "../frame/received-request.ts";
import type { LocalService } from "../frame/service.ts";
import type { Installations } from "../installations/installations.ts";
import type { GamerTags } from "./gamer-tags.ts";

const heartbeatIntervalMs = 30_000;

/** Knows which players are there now, by their gamer tags. */
export class Presence implements LocalService {
  /**
   * Keyed by socket, so an installation with two open sockets stays online until both are closed.
   */
  readonly #installationIds = new Map<WebSocket, string>();

  readonly sockets = {
    "/v1/desktop/presence/ws": (request: ReceivedRequest) => {
      const installationId = this.installations.identify(request);
      if (!this.gamerTags.find(installationId)) throw new Refusal(409, "A gamer tag is needed.");
      return (socket: WebSocket) => {
        this.#installationIds.set(socket, installationId);
        // Taken after the socket is added, so a newcomer finds its own tag in its first message.
        const snapshot = this.#snapshot;
        socket.send(JSON.stringify({ heartbeatIntervalMs, snapshot, type: "presence.ready" }));
        this.#tellOthers(socket);
        // What the message says isn't looked at; whatever arrives counts as a heartbeat.
        socket.on("message", () => socket.send(this.#answer(installationId)));
        socket.on("close", () => {
          this.#installationIds.delete(socket);
          // Must follow the delete, or the others would still be sent the tag of the one who left.
          this.#tellOthers(socket);
        });
      };
    },
  };

  constructor(
    private readonly installations: Installations,
    private readonly gamerTags: GamerTags,
  ) {}

  /** The gamer tags of those who are there. */
  get online(): string[] {
    // Tags are looked up at each reading; ids without one are left out, and the same tag twice is
    // listed once.
    const tags = [...this.#installationIds.values()].map((id) => this.gamerTags.find(id));
    return [...new Set(tags.filter((tag) => tag !== undefined))].sort();
  }

  get #snapshot() {
    return { online: this.online };
  }

  /** To a heartbeat. */
  #answer(installationId: string): string {
    if (this.gamerTags.find(installationId)) return JSON.stringify({ type: "presence.heartbeat" });
    const message = "A gamer tag is needed.";
    return JSON.stringify({ code: "DESKTOP_GAMER_TAG_REQUIRED", message, type: "presence.error" });
  }

  #tellOthers(socket: WebSocket): void {
    const message = JSON.stringify({ snapshot: this.#snapshot, type: "presence.snapshot" });
    for (const other of this.#installationIds.keys()) if (other !== socket) other.send(message);
  }
}
