import * as v from "valibot";

export type Schema<Value> = v.GenericSchema<unknown, Value>;

export const count = v.pipe(v.number(), v.safeInteger(), v.minValue(0));

/** Any text passes: a newer relay may know more than the type names. */
export function text<Known extends string>(): Schema<Known> {
  return v.string() as Schema<string> as Schema<Known>;
}

/** Anything passes, and may be missing. */
export function unchecked<Value>(): Schema<Value> {
  return v.optional(v.unknown()) as Schema<Value>;
}

/** Members that it doesn't name pass, too. */
export function record<Members extends v.ObjectEntries>(
  members: Members,
): Schema<v.InferOutput<v.ObjectSchema<Members, undefined>>> {
  return v.looseObject(members);
}

/** Whoever may get null or nothing gets either. */
type OrNothing<Value> = null extends Value
  ? Value | undefined
  : undefined extends Value
    ? Value | null
    : Value;

/** For a type that stands elsewhere. The build names the members that are missing or don't fit. */
export function recordOf<Whole>(
  members: {
    [Name in keyof NoInfer<Whole>]-?: Schema<OrNothing<NoInfer<Whole>[Name]>>;
  },
): Schema<Whole> {
  return v.looseObject(members) as Schema<unknown> as Schema<Whole>;
}

/** From the members of each type of message. */
export type AnyMessage<Schemas extends Record<string, Schema<unknown>>> = {
  [Type in keyof Schemas]: v.InferOutput<Schemas[Type]> & { type: Type };
}[keyof Schemas];
