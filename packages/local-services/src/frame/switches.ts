/** How an endpoint misbehaves. Except with a `status`, the request itself is carried out. */
export interface Misbehaviour {
  body?: unknown;
  delayMs?: number;
  /** The connection ends in the place of the answer. */
  hangsUp?: boolean;
  headers?: Record<string, string>;
  /** The answer breaks off in its middle. */
  isGarbled?: boolean;
  /** No answer ever comes. */
  isSilent?: boolean;
  status?: number;
}

/** What tests change, by the endpoint's name, such as "POST /v1/telemetry/events". */
export class Switches {
  readonly #always = new Map<string, Misbehaviour>();
  readonly #once = new Map<string, Misbehaviour[]>();

  always(endpoint: string, misbehaviour: Misbehaviour): void {
    this.#always.set(endpoint, misbehaviour);
  }

  /** For the next request alone; several wait for one request each. */
  once(endpoint: string, misbehaviour: Misbehaviour): void {
    this.#once.set(endpoint, [...(this.#once.get(endpoint) ?? []), misbehaviour]);
  }

  reset(): void {
    this.#always.clear();
    this.#once.clear();
  }

  take(endpoint: string): Misbehaviour {
    return this.#once.get(endpoint)?.shift() ?? this.#always.get(endpoint) ?? {};
  }
}
