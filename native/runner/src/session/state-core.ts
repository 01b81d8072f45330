import { uselessStateAdvice } from "@retrovane/shared/emulation";

const mark = Buffer.from("RVCN");

/** No core takes another's states, and some crash on one, so the core's name follows each state. */
export function addCoreName(state: Buffer, coreName: string): Buffer {
  const name = Buffer.from(coreName);
  return Buffer.concat([state, name, Buffer.from([name.length]), mark]);
}

interface PlayingCore {
  coreName: string;
  /** In a room, whose players all need the same core. */
  isShared: boolean;
  /** The one that the game was begun with, while that is missing. */
  missingCoreName: string | undefined;
}

/** Gives the state without the name, which older versions left out. Fails for another core's. */
export function takeCoreName(content: Buffer, playing: PlayingCore): Buffer {
  const nameEnd = content.length - mark.length - 1;
  if (nameEnd < 0 || !content.subarray(nameEnd + 1).equals(mark)) return content;
  const nameStart = nameEnd - content.readUInt8(nameEnd);
  const name = content.toString("utf8", nameStart, nameEnd);
  if (name === playing.coreName) return content.subarray(0, nameStart);
  throw new Error(
    `This was saved with the emulator core ${name}, ${explainRefusal(name, playing)}`,
  );
}

function explainRefusal(name: string, { coreName, isShared, missingCoreName }: PlayingCore) {
  if (isShared) {
    return `but rooms play the game with ${coreName}. Start fresh, or from a state that was saved in a room.`;
  }
  return name === missingCoreName
    ? "which is missing now. It can be loaded once that is installed again, unless you save another state or choose Start Fresh first."
    : `but ${coreName} plays the game now. ${uselessStateAdvice}`;
}
