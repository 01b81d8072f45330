import type { DiscDrive } from "../core/disc-drive.ts";

const mark = Buffer.from("RVDI");
const length = mark.length + 4;

type Drive = Pick<DiscDrive, "getSnapshot" | "insert"> | null;

/** A state fits only the disc that it was made on, which is noted behind it if there are several. */
export function addDisc(state: Buffer, drive: Drive): Buffer {
  const discs = drive?.getSnapshot();
  if (!discs || discs.images.length < 2) return state;
  const disc = Buffer.alloc(4);
  disc.writeUInt32BE(discs.currentImageIndex);
  return Buffer.concat([state, mark, disc]);
}

/** Loads a state with its disc in the drive. One that doesn't load leaves the disc as it was. */
export async function loadWithDisc(
  content: Buffer,
  drive: Drive,
  load: (state: Buffer) => Promise<void>,
): Promise<void> {
  if (!content.subarray(-length, -4).equals(mark)) return load(content);
  const imageIndex = content.readUInt32BE(content.length - 4);
  const previousIndex = drive?.getSnapshot().currentImageIndex;
  const isOtherDisc = previousIndex !== undefined && previousIndex !== imageIndex;
  if (isOtherDisc) drive?.insert(imageIndex);
  try {
    await load(content.subarray(0, -length));
  } catch (error) {
    if (isOtherDisc) drive?.insert(previousIndex);
    throw error;
  }
}
