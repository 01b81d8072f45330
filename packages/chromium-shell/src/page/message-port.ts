import { MessageSocket } from "./message-socket.ts";

/** The page's end of a port whose other end is in the back end. */
export function openMessagePort(address: string): MessagePort {
  const { port1: relay, port2: pageEnd } = new MessageChannel();
  const socket = new MessageSocket(
    address,
    (message, buffer) => relay.postMessage(message, [buffer]),
    () => relay.close(),
  );
  relay.onmessage = ({ data }) => socket.send(data);
  relay.addEventListener("close", () => socket.close());
  return pageEnd;
}
