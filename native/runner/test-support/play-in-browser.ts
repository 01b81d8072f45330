import { readFile } from "node:fs/promises";
import puppeteer from "puppeteer-core";
import { findBrowser } from "../../../packages/chromium-shell/src/browser/find-browser.ts";

export interface PlayedClip {
  /** From 0 to 255, of the first pixel at the moment that was sought. */
  brightness: number;
  height: number;
  seconds: number;
  soundPeak: number;
  soundSeconds: number;
  width: number;
}

/** Runs in the page, whose types the tests don't know. */
const playClip = `async (clip, seekToSeconds) => {
  const bytes = Uint8Array.from(atob(clip), (character) => character.charCodeAt(0));
  const video = document.createElement("video");
  const event = (name) => new Promise((resolve, reject) => {
    video.addEventListener(name, resolve, { once: true });
    video.addEventListener("error", () => reject(new Error(video.error.message)), { once: true });
  });
  video.muted = true;
  video.src = URL.createObjectURL(new Blob([bytes], { type: "video/mp4" }));
  await event("loadeddata");
  video.currentTime = seekToSeconds;
  await event("seeked");
  const canvas = new OffscreenCanvas(video.videoWidth, video.videoHeight);
  const context = canvas.getContext("2d");
  context.drawImage(video, 0, 0);
  const { data } = context.getImageData(0, 0, canvas.width, canvas.height);
  video.play();
  await event("timeupdate");

  const sound = await new OfflineAudioContext(2, 1, 48000).decodeAudioData(bytes.buffer);
  const soundPeak = sound.getChannelData(0).reduce((peak, value) => Math.max(peak, value), 0);
  return {
    brightness: data[0],
    height: video.videoHeight,
    seconds: video.duration,
    soundPeak,
    soundSeconds: sound.duration,
    width: video.videoWidth,
  };
}`;

/** Plays the clip in a real browser from the given moment on. */
export async function playInBrowser(clipPath: string, seekToSeconds: number): Promise<PlayedClip> {
  const executablePath = findBrowser();
  if (!executablePath) throw new Error("No browser is installed.");
  const browser = await puppeteer.launch({
    args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
    executablePath,
  });
  try {
    const page = await browser.newPage();
    const clip = (await readFile(clipPath)).toString("base64");
    const played = await page.evaluate(`(${playClip})("${clip}", ${seekToSeconds})`);
    return played as PlayedClip;
  } finally {
    await browser.close();
  }
}
