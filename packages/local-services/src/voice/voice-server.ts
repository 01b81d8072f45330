import type { NetplayVoiceGrant, NetplayVoiceMode } from "@retrovane/shared/netplay";
import type { WebSocket } from "ws";
import type { ServiceContext } from "../frame/context.ts";
import { type ReceivedRequest, Refusal } from "../frame/received-request.ts";
import { type LocalService, Reply } from "../frame/service.ts";
import { VoiceParticipant } from "./voice-participant.ts";
import { VoiceRoom } from "./voice-room.ts";
import { VoiceTokens } from "./voice-tokens.ts";

interface VoicePlace {
  identity: string;
  mode: NetplayVoiceMode;
  /** The address by which the player reaches this program. */
  origin: string;
  roomName: string;
}

/** Carries voices between the people in a room, and speaks to them as a LiveKit server does. */
export class VoiceServer implements LocalService {
  readonly #rooms = new Map<string, VoiceRoom>();
  readonly #tokens: VoiceTokens;

  readonly routes = {
    // Tells clients, which ask from their own page, that this server speaks the older dialect.
    "GET /rtc/v1/validate": () =>
      new Reply(Buffer.alloc(0), { "access-control-allow-origin": "*" }, 404),
    "GET /rtc/validate": (request: ReceivedRequest) => {
      const isKnown = this.#tokens.find(request.query.get("access_token") ?? "");
      const headers = { "access-control-allow-origin": "*" };
      return new Reply(Buffer.alloc(0), headers, isKnown ? 200 : 401);
    },
  };

  readonly sockets = {
    "/rtc": (request: ReceivedRequest) => {
      const pass = this.#tokens.find(request.query.get("access_token") ?? "");
      if (!pass) throw new Refusal(401, "The token is not valid.");
      return (socket: WebSocket) => {
        const { identity, roomName } = pass;
        const room =
          this.#rooms.get(roomName) ?? new VoiceRoom(roomName, () => this.#rooms.delete(roomName));
        room.enter(new VoiceParticipant(identity, room, socket));
        // Only now: who comes back alone has emptied the room for a moment.
        this.#rooms.set(roomName, room);
      };
    },
  };

  constructor({ clock }: ServiceContext) {
    this.#tokens = new VoiceTokens(clock);
  }

  grant({ identity, mode, origin, roomName }: VoicePlace): NetplayVoiceGrant {
    return {
      ...this.#tokens.issue({ identity, roomName }),
      livekitRoomName: roomName,
      mode,
      participantIdentity: identity,
      provider: "livekit",
      serverUrl: origin.replace(/^http/, "ws"),
      voiceRoomId: roomName,
    };
  }

  /** The people of a room lose their connection, as when a server is started anew. */
  dropRoom(roomName: string): void {
    this.#rooms.get(roomName)?.drop();
  }
}
