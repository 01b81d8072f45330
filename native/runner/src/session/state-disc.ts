import path from "node:path";
import type { DiscControlSnapshot } from "@retrovane/shared/emulation";
import type { DiscDrive } from "../core/disc-drive.ts";

const positionMark = Buffer.from("RVDI");
const nameMark = Buffer.from("RVDN");
const numberLength = 4;

type Drive = Pick<DiscDrive, "getSnapshot" | "insert"> | null;

interface DiscNote {
  imageIndex: number;
  /** With its folder, as many discs are called "disc.gdi". */
  name?: string;
}

/**
 * A state fits only the disc that it was made on, which is noted behind it if there are several: by
 * name, since a disc that is added later changes the order. Shared states note just the position:
 * they must be equal, whatever the players' files are called.
 */
export function addDisc(state: Buffer, drive: Drive, { isShared = false } = {}): Buffer {
  const discs = drive?.getSnapshot();
  if (!discs || discs.images.length < 2) return state;
  const position = createNumber(discs.currentImageIndex);
  const filePath = discs.images[discs.currentImageIndex]?.path;
  if (isShared || !filePath) return Buffer.concat([state, positionMark, position]);
  const name = Buffer.from(readName(filePath));
  return Buffer.concat([state, name, createNumber(name.length), nameMark, position]);
}

/**
 * Loads a state with its disc in the drive. One that doesn't load leaves the disc as it was. A state
 * without a note is from a time when the game had no disc but its own, in the folder of that name.
 */
export async function loadWithDisc(
  content: Buffer,
  drive: Drive,
  ownFolderName: string | null,
  load: (state: Buffer) => Promise<void>,
): Promise<void> {
  const { note, state } = readNote(content);
  const discs = drive?.getSnapshot();
  if (!drive || !discs) return load(state);
  const previousIndex = discs.currentImageIndex;
  const imageIndex = note ? findNotedDisc(discs, note) : findOwnDisc(discs, ownFolderName);
  if (imageIndex === previousIndex) return load(state);
  drive.insert(imageIndex);
  try {
    await load(state);
  } catch (error) {
    drive.insert(previousIndex);
    throw error;
  }
}

function readNote(content: Buffer): { note?: DiscNote; state: Buffer } {
  const markStart = content.length - positionMark.length - numberLength;
  const mark = content.subarray(Math.max(0, markStart), -numberLength);
  const readNumber = (end: number) => content.readUInt32BE(end - numberLength);
  if (mark.equals(positionMark)) {
    return {
      note: { imageIndex: readNumber(content.length) },
      state: content.subarray(0, markStart),
    };
  }
  if (!mark.equals(nameMark)) return { state: content };
  const nameEnd = markStart - numberLength;
  const nameStart = nameEnd - readNumber(markStart);
  return {
    note: {
      imageIndex: readNumber(content.length),
      name: content.toString("utf8", nameStart, nameEnd),
    },
    state: content.subarray(0, nameStart),
  };
}

function findNotedDisc({ images }: DiscControlSnapshot, { imageIndex, name }: DiscNote): number {
  if (!name) return imageIndex;
  // The folder is called otherwise in another library.
  const fitting = images.filter((image) => path.basename(image.path) === path.basename(name));
  const disc =
    images.find((image) => readName(image.path) === name) ??
    fitting.find((image) => image.imageIndex === imageIndex) ??
    fitting[0];
  return disc?.imageIndex ?? imageIndex;
}

/** The one in the drive if that can't be told. */
function findOwnDisc(
  { currentImageIndex, images }: DiscControlSnapshot,
  folderName: string | null,
): number {
  const [disc, ...others] = images.filter(
    (image) => path.basename(path.dirname(image.path)) === folderName,
  );
  return disc && others.length === 0 ? disc.imageIndex : currentImageIndex;
}

function readName(filePath: string): string {
  return `${path.basename(path.dirname(filePath))}/${path.basename(filePath)}`;
}

function createNumber(value: number): Buffer {
  const number = Buffer.alloc(numberLength);
  number.writeUInt32BE(value);
  return number;
}
