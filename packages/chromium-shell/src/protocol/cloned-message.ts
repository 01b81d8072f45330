/**
 * Values cross as by structured clone. A message is a JSON text. The bytes of the buffers in it
 * follow after a zero, which no JSON text holds. What JSON lacks stands in the text as a record whose
 * only key is the mark.
 */
const mark = "$";

/**
 * The keys are the names that typeName gives, so one name serves to recognise a buffer in
 * #describe and to find its constructor in restoreBuffer.
 */
const bufferTypes = {
  ArrayBuffer,
  BigInt64Array,
  BigUint64Array,
  DataView,
  Float32Array,
  Float64Array,
  Int16Array,
  Int32Array,
  Int8Array,
  Uint16Array,
  Uint32Array,
  Uint8Array,
  Uint8ClampedArray,
};
type BufferTypeName = keyof typeof bufferTypes;

/**
 * { frame: new Uint8Array([1, 2, 3]) } becomes the text {"frame":{"$":["Uint8Array",0,3]}} of 34
 * bytes. The buffers then start at align(35), which is 40, and the message has 43 bytes.
 */
export function encodeMessage(value: unknown): Uint8Array<ArrayBuffer> {
  const writer = new MessageWriter();
  // toJson collects the buffers while it walks the value, so it has to run before they are
  // counted. JSON.stringify escapes half a surrogate pair, which the encoder alone would replace.
  const text = new TextEncoder().encode(JSON.stringify(writer.toJson(value)));
  if (writer.buffers.length === 0) return text;
  // The added one keeps room for a zero when the text ends on a multiple of eight: after 16 bytes
  // the buffers start at 24. The gap needs no writing, as a new array is filled with zeros.
  const buffersStart = align(text.length + 1);
  const message = new Uint8Array(buffersStart + writer.buffersLength);
  message.set(text);
  for (const { bytes, offset } of writer.buffers) message.set(bytes, buffersStart + offset);
  return message;
}

/** Byte arrays in the result are views of the message's own buffer. */
export function decodeMessage(message: Uint8Array<ArrayBuffer>): unknown {
  const textEnd = message.indexOf(0);
  const text = new TextDecoder().decode(textEnd < 0 ? message : message.subarray(0, textEnd));
  const value = JSON.parse(text);
  // Inside a JSON string the quotes would be escaped, so this match can only be a marked record.
  // Without one, the parsed value needs no walk.
  if (!text.includes(`{"${mark}":`)) return value;
  return fromJson(value, message.subarray(align(textEnd + 1)));
}

/** Buffers start where any kind of number may lie. */
function align(offset: number): number {
  // 35 gives 40, and 40 stays 40. Typed arrays throw for a start that isn't a multiple of their
  // element size, which is 8 at most here. The message itself must therefore also start at a
  // multiple of 8 in its buffer.
  return Math.ceil(offset / 8) * 8;
}

/**
 * Serves for one message. Offsets count from the first buffer, since the length of the text isn't
 * known until they stand in it.
 */
class MessageWriter {
  readonly buffers: { bytes: Uint8Array; offset: number }[] = [];
  buffersLength = 0;

  /** Gives back as it is what is JSON already: only the rest gets copied. */
  toJson(value: unknown): unknown {
    switch (typeof value) {
      case "string":
      case "boolean":
        return value;
      case "number":
        // JSON would write NaN and the infinities as null, and -0 as 0.
        return Number.isFinite(value) && !Object.is(value, -0) ? value : this.#toMarked(value);
      case "object":
        if (value === null) return null;
        if (Array.isArray(value)) return this.#withJsonItems(value);
        return isPlainRecord(value) ? this.#withJsonMembers(value) : this.#toMarked(value);
      default:
        return this.#toMarked(value);
    }
  }

  #withJsonItems(items: unknown[]): unknown[] {
    let copy: unknown[] | null = null;
    for (let index = 0; index < items.length; index++) {
      const json = this.toJson(items[index]);
      // toJson returns the very same value when nothing in it needed a mark, so identity shows
      // whether a copy is due. The caller's array is never written to.
      if (json === items[index]) continue;
      copy ??= items.slice();
      copy[index] = json;
    }
    return copy ?? items;
  }

  #withJsonMembers(record: Record<string, unknown>): Record<string, unknown> {
    let copy: Record<string, unknown> | null = null;
    for (const key of Object.keys(record)) {
      const json = this.toJson(record[key]);
      if (json === record[key]) continue;
      // The spread defines "__proto__" as a member of the copy, so the assignment after it writes
      // that member and leaves the prototype alone.
      copy ??= { ...record };
      copy[key] = json;
    }
    return copy ?? record;
  }

  #toMarked(value: unknown): unknown {
    return { [mark]: this.#describe(value) };
  }

  #describe(value: unknown): unknown[] {
    const type = typeName(value);
    switch (type) {
      case "Undefined":
        return [type];
      case "Number":
        // String(-0) is "0", so the sign is written out. Number("-0") brings it back.
        return [type, Object.is(value, -0) ? "-0" : String(value)];
      case "BigInt":
        return [type, String(value)];
      case "Date":
        // An invalid date has the time NaN, which needs a mark of its own inside this one.
        return [type, this.toJson((value as Date).getTime())];
      case "Map":
      case "Set":
        return [type, this.toJson([...(value as Iterable<unknown>)])];
      case "Error": {
        const { name, message, stack } = value as Error;
        return [type, { name, message, stack }];
      }
      case "Object":
        // As an item in a list, the key "$" can't be taken for a mark: { $: 1 } travels as
        // {"$":["Object",[["$",1]]]}.
        return [type, this.toJson(Object.entries(value as object))];
      default:
        if (!(type in bufferTypes)) throw new Error("An object could not be cloned.");
        return [type, ...this.#addBuffer(value as ArrayBuffer | ArrayBufferView<ArrayBuffer>)];
    }
  }

  #addBuffer(buffer: ArrayBuffer | ArrayBufferView<ArrayBuffer>): [offset: number, length: number] {
    // A view gives just its own part of the buffer behind it. Nothing is copied until
    // encodeMessage puts the message together.
    const bytes = ArrayBuffer.isView(buffer)
      ? new Uint8Array(buffer.buffer, buffer.byteOffset, buffer.byteLength)
      : new Uint8Array(buffer);
    const offset = align(this.buffersLength);
    this.buffers.push({ bytes, offset });
    this.buffersLength = offset + bytes.length;
    return [offset, bytes.length];
  }
}

/** Other records, and those that hold the mark themselves, travel as lists of their members. */
function isPlainRecord(value: object): value is Record<string, unknown> {
  const prototype = Object.getPrototypeOf(value);
  return (prototype === Object.prototype || prototype === null) && !Object.hasOwn(value, mark);
}

function typeName(value: unknown): string {
  return Object.prototype.toString.call(value).slice("[object ".length, -1);
}

function fromJson(value: unknown, buffers: Uint8Array<ArrayBuffer>): unknown {
  if (value === null || typeof value !== "object") return value;
  if (Array.isArray(value)) {
    // Changing the array in place is fine, because it comes fresh from JSON.parse and has no other
    // holder.
    for (let index = 0; index < value.length; index++) {
      value[index] = fromJson(value[index], buffers);
    }
    return value;
  }
  const record = value as Record<string, unknown>;
  if (Object.hasOwn(record, mark)) return fromMarked(record[mark] as MarkedValue, buffers);
  for (const key of Object.keys(record)) record[key] = fromJson(record[key], buffers);
  return record;
}

/**
 * The content of a buffer is its offset, and its length is in bytes. Other types leave the length
 * out.
 */
type MarkedValue = [type: string, content: never, length: number];

function fromMarked([type, content, length]: MarkedValue, buffers: Uint8Array<ArrayBuffer>) {
  switch (type) {
    case "Undefined":
      return undefined;
    case "Number":
      return Number(content);
    case "BigInt":
      return BigInt(content);
    case "Date":
      return new Date(fromJson(content, buffers) as number);
    case "Map":
      return new Map(fromJson(content, buffers) as [unknown, unknown][]);
    case "Set":
      return new Set(fromJson(content, buffers) as unknown[]);
    case "Error":
      // The class is lost: a TypeError arrives as an Error whose own name is "TypeError".
      return Object.assign(new Error(), content);
    case "Object":
      return Object.fromEntries(fromJson(content, buffers) as [string, unknown][]);
    default:
      return restoreBuffer(type as BufferTypeName, buffers.subarray(content, content + length));
  }
}

function restoreBuffer(
  type: BufferTypeName,
  { buffer, byteOffset, length }: Uint8Array<ArrayBuffer>,
) {
  // An ArrayBuffer can't be a window on another, so this one is a copy.
  if (type === "ArrayBuffer") return buffer.slice(byteOffset, byteOffset + length);
  if (type === "DataView") return new DataView(buffer, byteOffset, length);
  const Type = bufferTypes[type];
  // The constructor counts elements: 4 bytes of a Uint16Array are 2.
  return new Type(buffer, byteOffset, length / Type.BYTES_PER_ELEMENT);
}
