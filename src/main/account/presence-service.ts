import { normalizeOptionalDesktopGamerTag } from "@retrovane/shared/netplay";
import * as v from "valibot";
import type { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import { openServiceSocket, type ServiceSocket, SocketRefusal } from "../backend/service-socket.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";
import type { DesktopAppSettingsService } from "../settings/app-settings.ts";

const reconnectDelayMs = 3_000;
const defaultHeartbeatIntervalMs = 30_000;
const shortestHeartbeatIntervalMs = 5_000;
const pingIntervalMs = 20_000;
const longestTimerMs = 2 ** 31 - 1;

const presenceMessage = v.looseObject({ type: v.string() });

interface PresenceDependencies {
  desktopAppSettingsService: Pick<DesktopAppSettingsService, "getSettings">;
  desktopProtectedClientRequestSigner: DesktopRequestSigner;
  desktopServiceConfigurationSnapshotService: DesktopServiceConfigurationSnapshotService;
}

/** Shows others that this player is there, as long as there is a gamer tag. Failures are only logged. */
export class DesktopPresenceService {
  private isStopped = true;
  private currentGamerTag: string | null = null;
  private latestSnapshot: unknown = null;
  /** Raised whenever a socket that is still opening is no longer wanted. */
  private generation = 0;
  private isOpening = false;
  private socket?: ServiceSocket;
  private heartbeatTimer?: NodeJS.Timeout;
  private reconnectTimer?: NodeJS.Timeout;
  private lastFailure = "";

  constructor(private readonly services: PresenceDependencies) {}

  start(): void {
    if (!this.isStopped) return;
    this.isStopped = false;
    this.refreshFromSettings().catch((error) => {
      console.warn("Failed to start desktop presence.", error);
      this.reconnectLater();
    });
  }

  stop(reason = "desktop-presence-stopped"): void {
    this.isStopped = true;
    this.forgetGamerTag(reason);
  }

  async refreshFromSettings(): Promise<void> {
    const { netplay } = await this.services.desktopAppSettingsService.getSettings();
    this.syncWithGamerTag(netplay.gamerTag);
  }

  syncWithGamerTag(gamerTag: string | null): void {
    const tag = normalizeOptionalDesktopGamerTag(gamerTag)?.gamerTag ?? null;
    if (!this.isStopped && tag === null) {
      this.forgetGamerTag("desktop-presence-gamer-tag-cleared");
      return;
    }
    if (tag === this.currentGamerTag && (this.socket || this.isOpening)) return;
    this.currentGamerTag = tag;
    void this.open();
  }

  getLatestSnapshot(): unknown {
    return this.latestSnapshot;
  }

  private async open(): Promise<void> {
    const gamerTag = this.currentGamerTag;
    if (this.isStopped || gamerTag === null) return;
    this.close("desktop-presence-reconnecting");
    const { generation } = this;
    this.isOpening = true;
    try {
      const socket = await this.openSocket();
      if (generation !== this.generation) {
        socket?.close("desktop-presence-stale-connect");
        return;
      }
      this.isOpening = false;
      if (!socket) return;
      this.lastFailure = "";
      this.use(socket);
      console.info(`Desktop presence connected as ${gamerTag}.`);
    } catch (error) {
      if (generation !== this.generation) return;
      this.isOpening = false;
      this.handleOpenFailure(error as Error);
    }
  }

  /** Gives none where the service is switched off. */
  private async openSocket(): Promise<ServiceSocket | null> {
    const {
      desktopProtectedClientRequestSigner: signer,
      desktopServiceConfigurationSnapshotService: configuration,
    } = this.services;
    const { protectedClientBaseUrl } = await configuration.getSnapshot();
    if (!protectedClientBaseUrl) return null;
    const path = process.env.RETROVANE_DESKTOP_PRESENCE_PATH ?? "/v1/desktop/presence/ws";
    const { pathname, search } = new URL(path, protectedClientBaseUrl);
    const pathAndQuery = pathname + search;
    const headers = await signer.createHeaders("GET", pathAndQuery, new Uint8Array());
    return openServiceSocket(protectedClientBaseUrl, { headers, pathAndQuery }, signer);
  }

  private handleOpenFailure(error: Error): void {
    if (error instanceof SocketRefusal && error.status === 409) {
      console.warn("Desktop presence paused until the gamer tag is saved again.");
      this.currentGamerTag = null;
      return;
    }
    // A service that is away for hours is worth one line.
    if (error.message !== this.lastFailure) {
      console.warn("Failed to open desktop presence.", error);
      this.lastFailure = error.message;
    }
    this.reconnectLater();
  }

  private use(socket: ServiceSocket): void {
    this.socket = socket;
    socket.listen({
      onClose: (reason) => {
        console.info(`Desktop presence disconnected: ${reason}.`);
        this.close();
        this.reconnectLater();
      },
      onError: (error) => console.warn("Desktop presence socket error.", error),
      onMessage: (data) => this.handleMessage(data),
    });
    socket.requirePongs(pingIntervalMs);
  }

  private handleMessage(data: Buffer): void {
    const message = parseMessage(data);
    if (!message) {
      console.warn("Desktop presence received an invalid message.");
      return;
    }
    if (message.type === "presence.ready" || message.type === "presence.snapshot") {
      this.latestSnapshot = message.snapshot;
    }
    if (message.type === "presence.ready") this.startHeartbeat(message.heartbeatIntervalMs);
    if (message.type !== "presence.error") return;
    if (message.code === "DESKTOP_GAMER_TAG_REQUIRED") {
      console.warn("Desktop presence paused until a gamer tag is configured.");
      this.forgetGamerTag("desktop-presence-gamer-tag-cleared");
      return;
    }
    const reason = message.message ?? message.code ?? "unknown";
    console.warn(`Desktop presence server error: ${reason}`);
  }

  private startHeartbeat(requestedIntervalMs: unknown): void {
    const intervalMs = Number.isFinite(requestedIntervalMs)
      ? Math.min(Math.max(shortestHeartbeatIntervalMs, Number(requestedIntervalMs)), longestTimerMs)
      : defaultHeartbeatIntervalMs;
    clearInterval(this.heartbeatTimer);
    this.heartbeatTimer = setInterval(() => {
      if (this.socket?.isOpen) this.socket.send('{"type":"presence.heartbeat"}');
    }, intervalMs).unref();
  }

  private reconnectLater(): void {
    if (this.isStopped || this.currentGamerTag === null) return;
    clearTimeout(this.reconnectTimer);
    this.reconnectTimer = setTimeout(() => this.open(), reconnectDelayMs).unref();
  }

  private forgetGamerTag(reason: string): void {
    this.currentGamerTag = null;
    this.latestSnapshot = null;
    this.close(reason);
  }

  private close(reason = ""): void {
    this.generation += 1;
    this.isOpening = false;
    clearInterval(this.heartbeatTimer);
    clearTimeout(this.reconnectTimer);
    this.socket?.close(reason);
    this.socket = undefined;
  }
}

function parseMessage(data: Buffer): v.InferOutput<typeof presenceMessage> | undefined {
  try {
    const message = JSON.parse(data.toString("utf8"));
    return v.is(presenceMessage, message) ? message : undefined;
  } catch {
    return undefined;
  }
}
