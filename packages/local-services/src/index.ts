/*
 * Puts the local services together as one running program and hands tests the means to steer it.
 * One context, with its clock, is shared by the services and the server, and the switches reach
 * the server too, so a change to either through the returned object affects requests that come
 * later. Lines lead to the same port by addresses of their own, and stop ends them along with the
 * server.
 */
import { ServiceContext } from "./frame/context.ts";
import { type AnsweredRequest, ServiceServer } from "./frame/service-server.ts";
import { Switches } from "./frame/switches.ts";
import { Line, type LineConditions } from "./line/line.ts";
import { createEnvironment, createServices } from "./services.ts";

export interface LocalServicesOptions {
  /** Keeps what people store; without one it ends with the program. */
  folder?: string;
  host?: string;
  /** A free one when none is given. */
  port?: number;
  onAnswer?: (answered: AnsweredRequest) => void;
}

export type LocalServices = Awaited<ReturnType<typeof startLocalServices>>;

export async function startLocalServices(options: LocalServicesOptions = {}) {
  const { folder, host = "127.0.0.1", onAnswer, port = 0 } = options;
  const context = new ServiceContext(folder);
  // Kept apart because what remains in services goes to the server as a list of services, and
  // serviceCallers has no routes.
  const { serviceCallers, ...services } = createServices(context);
  const switches = new Switches();
  const answered: AnsweredRequest[] = [];
  const server = new ServiceServer(Object.values(services), context.clock, switches, (request) => {
    // With 1,000 requests kept this removes 1, and the push makes 1,000 again. Below 999 the count
    // is negative and splice removes nothing. The array is changed in place because callers hold
    // this very one.
    answered.splice(0, answered.length - 999);
    answered.push(request);
    onAnswer?.(request);
  });
  const servicePort = await server.start(host, port);
  // Uses the port the server reports, as the default of 0 lets the system choose one.
  const address = `http://${host}:${servicePort}`;
  const lines: Line[] = [];
  return {
    ...services,
    address,
    /** The newest 1,000 requests. */
    answered,
    clock: context.clock,
    environment: createEnvironment(address),
    /** For one application that doesn't sit beside the services. */
    openLine: async (conditions?: LineConditions) => {
      const line = await new Line(servicePort, conditions).start();
      lines.push(line);
      return line;
    },
    serviceCallers,
    stop: async () => {
      await Promise.all(lines.map((line) => line.stop()));
      await server.stop();
    },
    switches,
  };
}
