import { access } from "node:fs/promises";
import path from "node:path";

/**
 * Files of the console, for substitute cores that would end this program without them. The host
 * provides what the catalogue's own cores need.
 */
const neededFiles: Record<string, readonly string[]> = {
  "mednafen-psx": ["scph5500.bin", "scph5501.bin", "scph5502.bin"], // by region
};

export async function requireFirmware(coreName: string, folderPath: string): Promise<void> {
  for (const fileName of neededFiles[coreName] ?? []) {
    await access(path.join(folderPath, fileName)).catch(() => {
      throw new Error(
        `This console's BIOS is missing. ${coreName} needs ${fileName} in ${folderPath}.`,
      );
    });
  }
}
