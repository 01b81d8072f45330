import type { Page } from "puppeteer-core";

/** The last of the kind: where there is content, its painting and not that of the empty page. */
export function findPaintTime(
  page: Page,
  type: "paint" | "largest-contentful-paint",
): Promise<number> {
  return page.evaluate(
    (wanted) =>
      new Promise<number>((resolve) => {
        new PerformanceObserver((paints) => {
          const { startTime = Number.NaN } = paints.getEntries().at(-1) ?? {};
          resolve(performance.timeOrigin + startTime);
        }).observe({ buffered: true, type: wanted });
      }),
    type,
  );
}

/**
 * How often the page draws while it scrolls a little with every frame, at the pace of a brisk wheel.
 */
export function countScrolledFrames(page: Page): Promise<number> {
  return page.$eval("main", async (main) => {
    main.scrollTop = 0;
    let frames = 0;
    const end = performance.now() + 5000;
    while (performance.now() < end) {
      await new Promise(requestAnimationFrame);
      main.scrollTop += 60;
      frames++;
    }
    return frames;
  });
}

/** The same page with nothing on it, as high as before. */
export function emptyScrolledPage(page: Page): Promise<void> {
  return page.$eval("main", (main) => {
    const height = main.scrollHeight;
    main.replaceChildren();
    main.appendChild(main.ownerDocument.createElement("div")).style.height = `${height}px`;
  });
}
