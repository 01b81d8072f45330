import { MessageSocket } from "./message-socket.ts";

/** Follows the last message, so that the page sees the port close after it. */
const farewell = crypto.randomUUID();

/** The page's end of a port whose other end is in the back end. */
export function openMessagePort(address: string): MessagePort {
  const { port1: relay, port2: port } = new MessageChannel();
  const socket = new MessageSocket(
    address,
    (message, buffer) => relay.postMessage(message, [buffer]),
    () => relay.postMessage(farewell),
  );
  port.addEventListener("message", (event) => {
    if (event.data !== farewell) return;
    event.stopImmediatePropagation();
    relay.close();
    port.dispatchEvent(new Event("close"));
  });
  relay.onmessage = ({ data }) => socket.send(data);
  // Browsers don't tell one end that the other was closed.
  port.close = () => {
    MessagePort.prototype.close.call(port);
    socket.close();
  };
  return port;
}
