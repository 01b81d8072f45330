import { uselessStateAdvice } from "@retrovane/shared/emulation";

const mark = Buffer.from("RVCN");

/** No core takes another's states, and some crash on one, so the core's name follows each state. */
export function addCoreName(state: Buffer, coreName: string): Buffer {
  const name = Buffer.from(coreName);
  return Buffer.concat([state, name, Buffer.from([name.length]), mark]);
}

/**
 * Gives the state without the name, which older versions left out. Fails for another core's, also for
 * the one that the game was begun with while that is missing.
 */
export function takeCoreName(
  content: Buffer,
  coreName: string,
  missingCoreName: string | undefined,
): Buffer {
  const nameEnd = content.length - mark.length - 1;
  if (nameEnd < 0 || !content.subarray(nameEnd + 1).equals(mark)) return content;
  const nameStart = nameEnd - content.readUInt8(nameEnd);
  const name = content.toString("utf8", nameStart, nameEnd);
  if (name === coreName) return content.subarray(0, nameStart);
  const saved = `This was saved with the emulator core ${name}`;
  throw new Error(
    name === missingCoreName
      ? `${saved}, which is missing now. It can be loaded once that is installed again, unless you save another state or choose Start Fresh first.`
      : `${saved}, but ${coreName} plays the game now. ${uselessStateAdvice}`,
  );
}
