/*
 * Measures two costs of the UI kit: how much its cards slow down scrolling, and how large it is
 * once built. Scrolling is counted in a real browser on the built gallery, against the same page
 * emptied, so that the speed of the machine largely cancels out. The size comes from a separate
 * build that is kept in memory.
 */
import path from "node:path";
import { gzipSync } from "node:zlib";
import { findBrowser } from "@retrovane/chromium-shell/find-browser";
import react from "@vitejs/plugin-react";
import puppeteer from "puppeteer-core";
import type { Rollup } from "vite";
import { build } from "vite";
import { serveBuiltGallery } from "../../scripts/built-gallery.ts";
import type { Benchmark, Measurement } from "./benchmark.ts";
import { median, ratio } from "./benchmark.ts";
import { countScrolledFrames, emptyScrolledPage } from "./in-page.ts";

const renderer = path.join(import.meta.dirname, "..", "..", "src", "renderer");
const rounds = 3;

const benchmark: Benchmark = {
  title: "UI kit",
  async run() {
    return [...(await measureScrolling()), ...(await measureSize())];
  },
};

export default benchmark;

async function measureScrolling(): Promise<Measurement[]> {
  const gallery = await serveBuiltGallery();
  // Chromium refuses to start as root with its sandbox on. Windows has no getuid, which leaves the
  // arguments empty.
  const browser = await puppeteer.launch({
    executablePath: findBrowser() ?? undefined,
    args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
  });
  try {
    const page = await browser.newPage();
    await page.setViewport({ width: 1480, height: 920 });
    const full: number[] = [];
    const empty: number[] = [];
    // Taken in turns, so that a busy moment of the machine falls on both.
    for (let round = 0; round < rounds; round++) {
      await page.goto(`${gallery.url}#ten-thousand-games`);
      // From the second round on, the address is the same and going there would not load the
      // document anew; the reload brings back the cards that emptyScrolledPage took away.
      await page.reload({ waitUntil: "networkidle0" });
      full.push(await countScrolledFrames(page));
      await emptyScrolledPage(page);
      empty.push(await countScrolledFrames(page));
    }
    const [cards, nothing] = [median(full), median(empty)];
    return [
      {
        label: "frames while 10,000 cards scroll for 5 s, to an empty page",
        value: `${ratio(cards, nothing)} (${cards} to ${nothing})`,
        aim: "at least 0.90 x",
      },
    ];
  } finally {
    await browser.close();
    await gallery.close();
  }
}

async function measureSize(): Promise<Measurement[]> {
  // React is left out by a pattern that matches "react", "react-dom" and "react/jsx-runtime", but
  // not a package such as "react-aria". Nothing imports the entry, so its exports must be kept on
  // purpose, or the build could drop the very code to be measured.
  const { output } = (await build({
    configFile: false,
    root: renderer,
    plugins: [react()],
    logLevel: "error",
    build: {
      write: false,
      rolldownOptions: {
        input: path.join(renderer, "src", "ui-kit", "index.ts"),
        external: [/^react(-dom)?(\/|$)/],
        preserveEntrySignatures: "strict",
      },
    },
  })) as Rollup.RollupOutput;
  const sizeOf = (extension: string) => {
    const files = output.filter(({ fileName }) => fileName.endsWith(extension));
    const text = files.map((file) => (file.type === "chunk" ? file.code : file.source)).join("");
    return `${kilobytes(text.length)} (${kilobytes(gzipSync(text).length)} compressed)`;
  };
  return [
    { label: "built script, without React", value: sizeOf(".js") },
    { label: "built styles, without fonts", value: sizeOf(".css") },
  ];
}

function kilobytes(bytes: number): string {
  // Thousands, not 1024s: 45,678 bytes become "46 kB".
  return `${(bytes / 1000).toFixed(0)} kB`;
}
