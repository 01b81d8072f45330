/*
 * Checks on screen that a shader changes the game's picture, that the plain picture is shown while
 * the WebGL context is lost, and that the shader returns. The fake runner is told to draw shade
 * 128, so a single pixel tells the two apart: 128 is plain, 154 has gone through the shader.
 */
import { decode } from "fast-png";
import { beforeEach, expect, test } from "vitest";
import { writeTestGame } from "../fixtures/games/build.ts";
import { chooseGame, chooseOption, pressButton, waitForSession } from "./playing.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

beforeEach(() =>
  application.start({
    fakeRunner: "[size 160 144] [shade 128]",
    switches: ["--enable-unsafe-swiftshader"], // the graphics card of machines without one
  }),
);

test("a game is drawn through its shader, except while the graphics card is lost", async () => {
  const { page } = application;
  await page.evaluate(
    async (importedSourcePaths) => {
      const desktop = window.retrovaneDesktop;
      const { video } = await desktop.getAudioVideoSettings();
      await desktop.saveVideoSettings({ ...video, shaderPresetId: "posterized" });
      await desktop.addImportedSourcePaths({ importedSourcePaths });
    },
    [await writeTestGame("game-boy.gb", application.folder)],
  );
  await page.reload();
  await chooseGame(page, "game boy");
  await waitForSession(page);
  await page.waitForSelector("[aria-label='game boy emulator frame with shader']");
  await expect.poll(readShade).toBe(154);

  const graphics = await loseGraphics();
  await expect.poll(readShade).toBe(128);
  // Restored through the same object that lost it, since a lost context gives out no extensions
  // any more.
  await page.evaluate((card) => card?.restoreContext(), graphics);
  await page.waitForSelector("[aria-label='game boy emulator frame with shader']");
  await expect.poll(readShade).toBe(154);

  // This time the test does not restore the context: choosing another preset must bring the shader
  // back.
  await loseGraphics();
  await page.keyboard.press("Escape");
  await pressButton(page, "Video");
  await chooseOption(page, "Shader preset", "CRT glow");
  await page.waitForSelector("[aria-label='game boy emulator frame with shader']");
});

async function loseGraphics() {
  const { page } = application;
  const canvas = await page.waitForSelector("canvas");
  const graphics = await canvas?.evaluateHandle((element) =>
    element.getContext("webgl")?.getExtension("WEBGL_lose_context"),
  );
  await page.evaluate((card) => card?.loseContext(), graphics);
  await page.waitForSelector("[aria-label='game boy emulator frame']");
  return graphics;
}

/** In the middle of the picture, as the screen shows it. */
async function readShade(): Promise<number | undefined> {
  const canvas = await application.page.waitForSelector("canvas");
  const { data, height, width } = decode((await canvas?.screenshot()) ?? new Uint8Array());
  // For 160 by 144 pixels with four channels the middle pixel is 72 * 160 + 80 = 11600, and its
  // first channel lies at 46400. The number of channels follows from the length: 92160 / 144 / 160
  // = 4.
  return data[
    (Math.floor(height / 2) * width + Math.floor(width / 2)) * (data.length / height / width)
  ];
}
