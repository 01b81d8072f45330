import { execFile } from "node:child_process";
import { promisify } from "node:util";

/** A sound server that hangs must not hold up the game. */
const longestAnswerMs = 2000;

/** The name by which PulseAudio and PipeWire know an output device; null without either. */
export async function findOutputDevice(label: string): Promise<string | null> {
  try {
    // As text, since its JSON loses letters that are not English.
    const { stdout } = await promisify(execFile)("pactl", ["list", "sinks"], {
      env: { ...process.env, LC_ALL: "C" },
      timeout: longestAnswerMs,
    });
    const devices = [...stdout.matchAll(/^\tName: (.*)\n\tDescription: (.*)$/gm)];
    return devices.find(([, , description]) => description === label)?.[1] ?? null;
  } catch {
    return null;
  }
}
