import * as v from "valibot";
import type { RawData } from "ws";

/** Null for what isn't as the schema says. */
export function readMessage<Schema extends v.GenericSchema>(
  schema: Schema,
  data: RawData,
): v.InferOutput<Schema> | null {
  try {
    return v.parse(schema, JSON.parse(String(data)));
  } catch {
    return null;
  }
}
