import { stat } from "node:fs";
import { promisify } from "node:util";

// Many at a time, the callback form takes a third of the time of node:fs/promises.
const readStatus = promisify(stat);

/** Files as they were when one scan first looked at them. */
export class FileStamps {
  private readonly stamps = new Map<string, Promise<string>>();

  /** Equal stamps mean an unchanged file; a file that can't be examined has the stamp "". */
  read(filePath: string): Promise<string> {
    let stamp = this.stamps.get(filePath);
    if (!stamp) {
      stamp = readStamp(filePath);
      this.stamps.set(filePath, stamp);
    }
    return stamp;
  }
}

async function readStamp(filePath: string): Promise<string> {
  try {
    const { size, mtimeMs, ctimeMs } = await readStatus(filePath);
    return `${size} ${mtimeMs} ${ctimeMs}`;
  } catch {
    return "";
  }
}
