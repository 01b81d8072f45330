/**
 * One request of the page to the back end: the arguments of the page's function, the payload that
 * crosses the bridge, and the reply.
 */
export interface IpcRequest<Arguments extends unknown[], Payload, Reply> {
  /** The one payload to send for a call with these arguments, or nothing. */
  createPayload(...args: Arguments): [] | [payload: Payload];
  /** Never set: the compiler reads the type. */
  readonly reply?: Reply;
}

export function request<Reply>(): IpcRequest<[], undefined, Reply> {
  return { createPayload: () => [] };
}

export function requestWith<Payload, Reply>(): IpcRequest<[payload: Payload], Payload, Reply> {
  return { createPayload: (payload) => [payload] };
}

/** For a payload that callers may leave out. */
export function requestWithOptional<Payload, Reply>(
  defaultPayload: Payload,
): IpcRequest<[payload?: Payload | null], Payload, Reply> {
  return { createPayload: (payload) => [payload ?? defaultPayload] };
}
