/*
 * Plays a recorded clip in a headless browser and reports what a viewer would get from it: picture
 * size, durations, brightness and sound. The clip goes into the page as base64 within the script
 * itself, so no server is needed. The picture is measured by a video element and the sound by
 * decoding the same bytes separately.
 */
import { readFile } from "node:fs/promises";
import puppeteer from "puppeteer-core";
import { findBrowser } from "../../../packages/chromium-shell/src/browser/find-browser.ts";
import { longestWaitMs } from "../../../tests/longest-wait.ts";

export interface PlayedClip {
  /** From 0 to 255, of the first pixel at each moment that was sought. */
  brightness: number[];
  height: number;
  seconds: number;
  /**
   * The highest positive sample of the first channel; 0 if there is none.
   */
  soundPeak: number;
  soundSeconds: number;
  width: number;
}

/** Runs in the page, whose types the tests don't know. */
const playClip = `async (clip, moments) => {
  const bytes = Uint8Array.from(atob(clip), (character) => character.charCodeAt(0));
  const video = document.createElement("video");
  const event = (name) => new Promise((resolve, reject) => {
    video.addEventListener(name, resolve, { once: true });
    video.addEventListener("error", () => reject(new Error(video.error.message)), { once: true });
  });
  video.muted = true;
  video.src = URL.createObjectURL(new Blob([bytes], { type: "video/mp4" }));
  await event("loadeddata");
  const context = new OffscreenCanvas(1, 1).getContext("2d");
  const brightness = [];
  for (const moment of moments) {
    video.currentTime = moment;
    await event("seeked");
    context.drawImage(video, 0, 0);
    brightness.push(context.getImageData(0, 0, 1, 1).data[0]);
  }
  video.play();
  await event("timeupdate");

  const sound = await new OfflineAudioContext(2, 1, 48000).decodeAudioData(bytes.buffer);
  const soundPeak = sound.getChannelData(0).reduce((peak, value) => Math.max(peak, value), 0);
  return {
    brightness,
    height: video.videoHeight,
    seconds: video.duration,
    soundPeak,
    soundSeconds: sound.duration,
    width: video.videoWidth,
  };
}`;

/** Seeks the given moments of the clip in a real browser, and plays on from the last. */
export async function playInBrowser(clipPath: string, moments: number[]): Promise<PlayedClip> {
  const executablePath = findBrowser();
  if (!executablePath) throw new Error("No browser is installed.");
  // Chromium refuses to start as root with its sandbox on, so it is turned off for root alone.
  const browser = await puppeteer.launch({
    args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
    executablePath,
    timeout: longestWaitMs,
  });
  try {
    const page = await browser.newPage();
    const clip = (await readFile(clipPath)).toString("base64");
    // Base64 has no quotes or backslashes and can stand in a string literal as it is. The moments
    // are joined by commas: 0 and 1.5 give `[0,1.5]`.
    const played = await page.evaluate(`(${playClip})("${clip}", [${moments}])`);
    return played as PlayedClip;
  } finally {
    // Also reached when the page throws, or the browser would outlive the test.
    await browser.close();
  }
}
