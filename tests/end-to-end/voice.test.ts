/*
 * Gives two applications in one netplay lobby a generated recording as their microphone, and
 * checks that speech gets through and that silence follows it. Both players are started anew for
 * each test, with browser switches that point at the recording. The test drops the voice room,
 * then cuts one player's line, and after each loss listens again to the audio element of a page.
 * It first waits until the old stream or element is gone, or the old sound could pass for the new.
 */
import { writeFile } from "node:fs/promises";
import path from "node:path";
import type { Page } from "puppeteer-core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { longestWaitMs } from "../longest-wait.ts";
import type { NetplayPlayer } from "./netplay-player.ts";
import { waitUntil } from "./playing.ts";
import { keepScreenshotOfFailure } from "./screenshots.ts";
import { TwoPlayers } from "./two-players.ts";

let players: TwoPlayers;
let host: NetplayPlayer;
let guest: NetplayPlayer;

beforeEach(async () => {
  players = await TwoPlayers.start(async (folder) => {
    const speech = path.join(folder, "speech.wav");
    await writeFile(speech, createSpeech());
    return [
      "--allow-loopback-in-peer-connection",
      "--autoplay-policy=no-user-gesture-required",
      "--use-fake-device-for-media-stream",
      "--use-fake-ui-for-media-stream",
      `--use-file-for-fake-audio-capture=${speech}`,
    ];
  });
  ({ guest, host } = players);
});

afterEach(async (context) => {
  // Comes before the stop, as the page to be pictured goes with its application.
  await keepScreenshotOfFailure(context, guest.application.page);
  await players.stop();
});

test("the microphone opens for speech alone, also after the voice room or a line was lost", async () => {
  // A page that nobody has touched mayn't make or measure sound.
  for (const { application } of [host, guest]) await application.page.mouse.click(700, 420);
  const voice = { enabled: true, mode: "voiceActivation" } as const;
  const { inviteCode, lobby } = await host.ask("createDesktopNetplayLobby", { voice });
  await guest.ask("joinDesktopNetplayLobby", { inviteCode: String(inviteCode) });
  await waitForSpeechAndSilence(guest.application.page);
  // Keeps the old stream to compare with. Without waiting for a different one, the next check
  // could still hear the room that was dropped.
  const lostVoice = await guest.application.page.evaluateHandle(
    () => document.querySelector("audio")?.srcObject,
  );
  players.services.voice.dropRoom(`lobby-${lobby?.lobbyId}`);
  await waitUntil(
    guest.application.page,
    (before) => document.querySelector("audio")?.srcObject !== before,
    lostVoice,
  );
  await waitForSpeechAndSilence(guest.application.page);

  const { page } = host.application;
  // The mark sits on the element itself, so it disappears together with that element and a new one
  // comes without it.
  await page.$eval("audio", (audio) => audio.setAttribute("data-lost", ""));
  guest.line.cut("error", 500);
  await waitUntil(page, () => !document.querySelector("[data-lost]"));
  await waitForSpeechAndSilence(page);
});

/** Two seconds of something like syllables, as a steady tone is taken for noise; then silence. */
function createSpeech(): Buffer {
  const rate = 48_000;
  // Six seconds of two-byte samples, 576,000 bytes. Buffer.alloc fills them with zeros, so the
  // four seconds that the loop leaves out are silence.
  const samples = Buffer.alloc(rate * 6 * 2);
  for (let index = 0; index < rate * 2; index++) {
    const turn = (2 * Math.PI * index) / rate;
    const syllable = (1 - Math.cos(turn * 4)) / 2;
    // The two sines add up to 2 at most, and 2 * 14,000 = 28,000 stays below 32,767, beyond which
    // writeInt16LE throws.
    const voice = Math.sin(turn * 180 + 30 * Math.sin(turn * 3)) + Math.sin(turn * 540);
    samples.writeInt16LE(syllable * voice * 14_000, index * 2);
  }
  const header = Buffer.alloc(44);
  header.write("RIFF");
  header.writeUInt32LE(36 + samples.length, 4);
  header.write("WAVEfmt ", 8);
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20); // plain samples
  header.writeUInt16LE(1, 22); // one channel
  header.writeUInt32LE(rate, 24);
  // 96,000 bytes a second, then two bytes and 16 bits a sample, in keeping with writeInt16LE
  // above.
  header.writeUInt32LE(rate * 2, 28);
  header.writeUInt16LE(2, 32);
  header.writeUInt16LE(16, 34);
  header.write("data", 36);
  header.writeUInt32LE(samples.length, 40);
  return Buffer.concat([header, samples]);
}

/** By what arrives of the other player's voice. */
async function waitForSpeechAndSilence(page: Page): Promise<void> {
  await page.waitForSelector("audio");
  const heard = await page.evaluate(async (longestMs) => {
    const { srcObject } = document.querySelector("audio") as HTMLAudioElement;
    const context = new AudioContext();
    // Measured anew each time: what is connected before a voice has begun stays silent.
    const readLevel = async () => {
      const analyser = context.createAnalyser();
      const source = context.createMediaStreamSource(srcObject as MediaStream);
      source.connect(analyser);
      await new Promise((resolve) => setTimeout(resolve, 150));
      const waveform = new Float32Array(analyser.fftSize);
      analyser.getFloatTimeDomainData(waveform);
      source.disconnect();
      return Math.max(...waveform);
    };
    const waitFor = async (isWanted: (level: number) => boolean) => {
      const giveUp = AbortSignal.timeout(longestMs);
      while (!giveUp.aborted) {
        if (isWanted(await readLevel())) return true;
      }
      return false;
    };
    // Speech has to come first, since a line that carries nothing would pass for silence too.
    const speech = await waitFor((level) => level > 0.02);
    const silence = await waitFor((level) => level < 0.001);
    await context.close();
    return { silence, speech };
  }, longestWaitMs);
  expect(heard).toEqual({ silence: true, speech: true });
}
