/*
 * Serves the rooms in which two players meet: one request opens a room, another shows it, and two
 * sockets connect each player to it. The control socket comes first, since it gives the player a
 * place; the input socket then finds that place by its token. From there this code only reads what
 * arrives, marks the place as seen and hands the message or batch to the room.
 */
import {
  type NetplayInputBatch,
  NetplayInputBatchCodec,
  netplayProtocolVersion,
  validateNetplaySessionDescriptor,
} from "@retrovane/netplay-sdk";
import type { NetplaySessionDescriptor } from "@retrovane/shared/netplay";
import * as v from "valibot";
import type { WebSocket } from "ws";
import { type ReceivedRequest, Refusal } from "../frame/received-request.ts";
import type { LocalService } from "../frame/service.ts";
import type { Installations } from "../installations/installations.ts";
import { roomClientMessage } from "./client-messages.ts";
import type { FileRelay } from "./file-relay.ts";
import { InvitedGroups } from "./invited-groups.ts";
import { PlayerSocket } from "./player-socket.ts";
import { readMessage } from "./read-message.ts";
import type { RelaySwitches } from "./relay-switches.ts";
import { Room } from "./room.ts";
import type { RoomPlace, RoomPlayer } from "./room-place.ts";

/**
 * The loose objects let unlisted fields through, so the rest of the descriptor reaches the
 * validator. Another protocol version doesn't match the literal.
 */
const newRoom = v.object({
  desktopProtocolVersion: v.literal(netplayProtocolVersion),
  session: v.looseObject({
    controller: v.object({ inputDelayFrames: v.number() }),
    core: v.looseObject({ coreId: v.string() }),
    game: v.looseObject({ romSha256: v.string(), systemId: v.string(), title: v.string() }),
  }),
});

/** Lets two players play one game together. */
export class NetplayRelay implements LocalService {
  readonly #rooms = new InvitedGroups<Room>();

  readonly routes = {
    "GET /v1/rooms/:code/status": (request: ReceivedRequest) => {
      // The result isn't used: the caller needn't have a place in the room to see its status.
      this.installations.identify(request);
      const room = this.#rooms.find(request.parameters.code ?? "");
      if (!room) throw new Refusal(404, "There is no room with this code.");
      return { room: room.view };
    },
    "POST /v1/rooms": (request: ReceivedRequest) => {
      const creator = this.#identify(request);
      const session = readDescriptor(request);
      // The code is known only once the group hands it out, so the room is made inside `add`.
      const create = (code: string) =>
        new Room(code, session, creator, this.fileRelay, this.switches);
      return { room: this.#rooms.add(create).view };
    },
  };

  /**
   * Each handler looks at the request first and returns what is to be done with the socket. A
   * refusal is thrown before that.
   */
  readonly sockets = {
    "/v1/ws": (request: ReceivedRequest) => {
      const player = this.#identify(request);
      return (socket: WebSocket) => this.#openControl(socket, player, request.query);
    },
    "/v1/ws/input": (request: ReceivedRequest) => {
      this.installations.identify(request);
      const { query } = request;
      const room = this.#rooms.find(query.get("inviteCode") ?? "");
      const token = query.get("inputSocketToken");
      // The token stays on the place when its sockets are gone, so an open control socket is asked
      // for as well.
      const place = room?.places.find((it) => it.control && it.inputSocketToken === token);
      if (!room || !place) throw new Refusal(404, "There is no such place.");
      return (socket: WebSocket) => this.#openInput(socket, room, place);
    },
  };

  constructor(
    private readonly installations: Installations,
    private readonly fileRelay: FileRelay,
    readonly switches: RelaySwitches,
  ) {}

  #identify(request: ReceivedRequest): RoomPlayer {
    return {
      installationId: this.installations.identify(request),
      origin: request.origin,
      supportsStateFileRelay: request.query.get("supportsStateFileRelay") === "true",
    };
  }

  #openControl(socket: WebSocket, player: RoomPlayer, query: URLSearchParams): void {
    const control = new PlayerSocket(socket);
    const room = this.#rooms.find(query.get("inviteCode") ?? "");
    if (!room) {
      control.refuse("This room is closed.");
      return;
    }
    const [resumeToken, role] = [query.get("resumeToken"), query.get("role") ?? ""];
    const place = room.findPlace({ player, resumeToken, role });
    // A string is the sentence that tells the player why there is no place.
    if (typeof place === "string") {
      control.refuse(place);
      return;
    }
    room.enter(place, player, control);
    socket.on("message", (data) => {
      // After a return the place has a new control socket. What the old one still says must
      // neither be handled nor keep the place alive.
      if (place.control !== control) return;
      place.lastSeenAt = performance.now();
      const message = readMessage(roomClientMessage, data);
      if (message) room.handle(place, message);
      else control.refuse("The relay doesn't understand this version of Retrovane.");
    });
    socket.on("close", (code, reason) => room.controlClosed(place, control, code, String(reason)));
  }

  #openInput(socket: WebSocket, room: Room, place: RoomPlace): void {
    const input = new PlayerSocket(socket);
    socket.on("message", (data) => {
      if (place.input !== input) return;
      place.lastSeenAt = performance.now();
      const bytes = data as Buffer;
      let batch: NetplayInputBatch;
      try {
        // Bytes that can't be decoded end this input socket. The control socket stays open.
        batch = NetplayInputBatchCodec.decode(bytes);
      } catch {
        input.close("invalid-batch");
        return;
      }
      // The bytes go along so that an unchanged batch can be passed on without encoding it again.
      room.handleInputs(place, batch, bytes);
    });
    socket.on("close", () => room.inputClosed(place, input));
    room.enterInput(place, input);
  }
}

function readDescriptor(request: ReceivedRequest): NetplaySessionDescriptor {
  // The schema has checked only the fields it names, hence the cast. The validator looks at the
  // descriptor next, and its error becomes a 400.
  const session = request.read(newRoom).session as unknown as NetplaySessionDescriptor;
  try {
    validateNetplaySessionDescriptor(session);
  } catch (error) {
    throw new Refusal(400, error instanceof Error ? error.message : String(error));
  }
  return session;
}
