import type { IpcRequest } from "./request.ts";
import type { DesktopIpcFamily, DesktopIpcRequests } from "./requests.ts";

type IpcHandler<Request, Context> =
  Request extends IpcRequest<infer _Arguments, infer Payload, infer Reply>
    ? (payload: Payload, context: Context) => Reply | Promise<Reply>
    : never;

/** Exactly the handlers of one family: one too few or too many doesn't compile. */
export type DesktopIpcHandlers<Family extends DesktopIpcFamily, Context> = {
  [Key in keyof DesktopIpcRequests[Family]]: IpcHandler<DesktopIpcRequests[Family][Key], Context>;
};
