import { type AddressInfo, createServer } from "node:net";
import { encodeRawFrame } from "../fixtures/encode-raw-frame.ts";

// A process of its own, as the runner is: sends each client the same frames as fast as it can.
const [width = 0, height = 0, frameCount = 0] = process.argv.slice(2).map(Number);
const pixels = Buffer.alloc(width * height * 4, 0x5a);
const frame = encodeRawFrame({ frameIndex: 1, height, pixels, width });

const server = createServer((socket) => {
  let sent = 0;
  const send = () => {
    while (sent < frameCount) {
      sent += 1;
      if (!socket.write(frame)) {
        socket.once("drain", send);
        return;
      }
    }
  };
  socket.on("error", () => {});
  socket.once("data", send);
});
server.listen(0, "127.0.0.1", () => process.send?.((server.address() as AddressInfo).port));
process.on("disconnect", () => process.exit());
