/*
 * Listens on a loopback port, admits a socket once it has sent the announced token and a line
 * feed, and then writes frames to it. The newest frame is held, so a client that connects late
 * gets a picture at once. While one frame is being written, later offers only replace the held
 * one, which goes out when the write is done.
 */
import { randomBytes, timingSafeEqual } from "node:crypto";
import { once } from "node:events";
import { type AddressInfo, createServer, type Server, type Socket } from "node:net";
import { Strangers } from "@retrovane/node-kit/strangers";
import type { RawFrameStreamReadyPayload } from "@retrovane/shared/emulation";
import type { FrameOutput, NewestFrame } from "./frame-output.ts";
import { pictureSize, writeRgba } from "./pixels.ts";

const host = "127.0.0.1";
const streamVersion = 1;
const headerLength = 36;
const pixelFormat = Buffer.from("rgba8888");

/** Serves uncompressed frames on a loopback port to the one client that knows the token. */
export class RawFrameStream implements FrameOutput {
  readonly #sendReady: (payload: RawFrameStreamReadyPayload) => void;
  #server: Server | null = null;
  #token = "";
  readonly #strangers = new Strangers();
  #client: Socket | null = null;
  #frame: NewestFrame | null = null;
  #pixels = new Uint8Array(0);
  /** The client is still being sent a frame. */
  #sending = false;
  #newerFrameWaits = false;

  constructor(sendReady: (payload: RawFrameStreamReadyPayload) => void) {
    this.#sendReady = sendReady;
  }

  async announce(sessionId: string): Promise<void> {
    this.#frame = null;
    // Each announcement has its own token, while the server and its port are kept. A client that
    // is already connected stays so.
    this.#token = randomBytes(24).toString("hex");
    if (!this.#server) {
      this.#server = createServer((socket) => this.#admit(socket)).listen(0, host);
      // The listening server alone doesn't keep the process alive.
      this.#server.unref();
      await once(this.#server, "listening");
    }
    const { port } = this.#server.address() as AddressInfo;
    this.#sendReady({ host, port, protocolVersion: streamVersion, sessionId, token: this.#token });
  }

  offer(frame: NewestFrame): void {
    this.#frame = frame;
    if (this.#sending) this.#newerFrameWaits = true;
    else this.#send();
  }

  #admit(socket: Socket): void {
    const refuse = () => socket.destroy();
    socket.on("error", refuse);
    socket.setNoDelay(true);
    this.#strangers.add(socket);
    const expected = Buffer.from(`${this.#token}\n`);
    let received = Buffer.alloc(0);
    socket.on("data", (chunk) => {
      // The token may arrive in pieces. Cutting to the expected length also matters for the
      // comparison, which throws if the lengths differ.
      received = Buffer.concat([received, chunk]).subarray(0, expected.length);
      if (received.length < expected.length) return;
      if (!timingSafeEqual(received, expected)) {
        refuse();
        return;
      }
      // What the client sends from now on is read and dropped; without reading, the end of the
      // connection could go unnoticed.
      socket.removeAllListeners("data").resume();
      this.#strangers.trust(socket);
      this.#serve(socket);
    });
  }

  #serve(socket: Socket): void {
    this.#client?.destroy();
    this.#client = socket;
    this.#sending = false;
    socket.on("close", () => {
      // The socket of a replaced client closes after its successor is set, and must not clear the
      // successor's state.
      if (this.#client !== socket) return;
      this.#client = null;
      this.#sending = false;
    });
    this.#send();
  }

  #send(): void {
    const client = this.#client;
    if (!client || !this.#frame) return;
    const { frameIndex, picture, sessionId } = this.#frame;
    const length = pictureSize(picture);
    if (length === 0) return;
    // The buffer is reused while the size stays the same. It isn't copied by the write, so it may
    // be refilled only once the client's previous frame has been handed over.
    if (this.#pixels.length !== length) this.#pixels = new Uint8Array(length);
    writeRgba(picture, this.#pixels);

    const name = Buffer.from(sessionId);
    const header = Buffer.alloc(headerLength);
    header.write("RVRF", 0, "latin1");
    header.writeUInt16BE(streamVersion, 4);
    header.writeUInt16BE(headerLength, 6);
    header.writeBigUInt64BE(BigInt(frameIndex), 8);
    header.writeUInt32BE(picture.width, 16);
    header.writeUInt32BE(picture.height, 20);
    header.writeUInt32BE(picture.width * 4, 24);
    header.writeUInt16BE(name.length, 28);
    header.writeUInt16BE(pixelFormat.length, 30);
    header.writeUInt32BE(length, 32);

    this.#sending = true;
    this.#newerFrameWaits = false;
    client.cork(); // so that both parts leave in one write
    client.write(Buffer.concat([header, name, pixelFormat]));
    client.write(this.#pixels, () => {
      // A late callback for a replaced client must not end the sending to the new one.
      if (this.#client !== client) return;
      this.#sending = false;
      if (this.#newerFrameWaits) this.#send();
    });
    client.uncork();
  }
}
