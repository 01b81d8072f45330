import type { IncomingHttpHeaders, IncomingMessage } from "node:http";
import * as v from "valibot";

/** Thrown by a service to answer with another status than 200. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly body: unknown = { error: message },
  ) {
    super(message);
  }
}

export class ReceivedRequest {
  readonly method: string;
  /** As they were sent, and so as they were signed. */
  readonly pathAndQuery: string;
  readonly headers: IncomingHttpHeaders;
  /** The address by which the sender reached this program. */
  readonly origin: string;

  constructor(
    message: IncomingMessage,
    readonly body: Buffer,
    /** What stands in the path in the place of ":name". */
    readonly parameters: Record<string, string>,
  ) {
    this.method = message.method ?? "";
    this.pathAndQuery = message.url ?? "";
    this.headers = message.headers;
    this.origin = `http://${message.headers.host}`;
  }

  get query(): URLSearchParams {
    return new URL(this.pathAndQuery, this.origin).searchParams;
  }

  /** The JSON body, refused when it isn't what the schema says. */
  read<Schema extends v.GenericSchema>(schema: Schema): v.InferOutput<Schema> {
    let content: unknown;
    try {
      content = JSON.parse(this.body.toString("utf8"));
    } catch {
      throw new Refusal(400, "The body is no JSON.");
    }
    const { issues, output, success } = v.safeParse(schema, content);
    if (success) return output;
    const wrong = issues.map((issue) => `${v.getDotPath(issue) ?? "body"}: ${issue.message}`);
    throw new Refusal(400, wrong.join(" "));
  }
}
