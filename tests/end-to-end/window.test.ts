/*
 * Drives the running application through its page and checks how its window opens, closes, shows
 * its title bar and guards its page. The tests share one `application`, which is started before
 * each of them. After a restart a test has to read `application.page` again, because the `page` it
 * took at the top belongs to the earlier run. Changes to the window arrive some time after the
 * call that causes them, so the tests poll `readWindowState` or wait for the process to exit.
 */
import { readdir } from "node:fs/promises";
import path from "node:path";
import { beforeEach, expect, test } from "vitest";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

beforeEach(() => application.start());

test("opens as it was left, and keeps everything in its profile's folder", async () => {
  const { page } = application;
  await page.evaluate(async () => {
    const { video } = await window.retrovaneDesktop.getAudioVideoSettings();
    // The settings are read first and sent back with one value changed, so the other video
    // settings stay as they were.
    await window.retrovaneDesktop.saveVideoSettings({ ...video, displayMode: "fullscreenWindow" });
  });
  await expect.poll(() => readWindowState()).toMatchObject({ isMaximized: true });
  await application.stop();
  expect(await readdir(path.join(application.profileFolder, "user-data"))).toEqual(
    expect.arrayContaining(["managed-library", "retrovane-desktop-settings.json"]),
  );

  await application.start();
  await expect.poll(() => readWindowState()).toMatchObject({ isMaximized: true });
  // The reported state alone could be right while the window is still small, so the page's own
  // width is checked too.
  await expect.poll(() => application.page.evaluate(() => outerWidth)).toBeGreaterThan(1480);
});

test("has the page's title bar where the system's is missing: in full screen", async () => {
  const { page } = application;
  // `$eval` rejects when nothing matches, so false means that the title bar is in the page but
  // hidden.
  const hasOwnTitleBar = () =>
    page.$eval("[data-title-bar]", (titleBar) => titleBar.checkVisibility());
  // The mode is handed over as an argument because the inner function runs in the page, where this
  // file's variables don't exist.
  const showIn = (displayMode: "fullscreen" | "windowed") =>
    page.evaluate(async (displayMode) => {
      const { video } = await window.retrovaneDesktop.getAudioVideoSettings();
      await window.retrovaneDesktop.saveVideoSettings({ ...video, displayMode });
    }, displayMode);
  expect(await hasOwnTitleBar()).toBe(false);

  await showIn("fullscreen");
  await page.locator("aria/Maximize window").click();
  await expect.poll(readWindowState).toMatchObject({ isMaximized: true });
  await expect.poll(hasOwnTitleBar).toBe(false);
  // A game's next key would press the button again.
  expect(await page.evaluate(() => document.activeElement === document.body)).toBe(true);

  // The title bar is hidden by now. Passing through windowed mode before full screen brings its
  // close button back.
  await showIn("windowed");
  await showIn("fullscreen");
  const closeButton = await page.waitForSelector("aria/Close window");
  // The page goes before the click is reported as done.
  closeButton?.click().catch(() => {});
  await application.running.waitForExit();
});

test("runs no script but its own", async () => {
  const { page } = application;
  const foreign = await page.evaluate(async () => {
    const ran: string[] = [];
    // Scripts added to the page find `ran` only as a global. Without this they would fail to
    // record themselves, and the list would stay empty even if they ran.
    Object.assign(window, { ran });
    const blocked: string[] = [];
    document.addEventListener("securitypolicyviolation", ({ effectiveDirective }) =>
      blocked.push(effectiveDirective),
    );
    const inline = document.createElement("script");
    inline.textContent = "ran.push('inline')";
    const byAddress = document.createElement("script");
    byAddress.src = "data:text/javascript,ran.push('by address')";
    document.body.append(inline, byAddress);
    document.body.insertAdjacentHTML("beforeend", `<img src="none:" onerror="ran.push('event')">`);
    // Nothing reports that a script did not run, so each gets half a second to show itself.
    await new Promise((resolve) => setTimeout(resolve, 500));
    return { blocked, ran };
  });
  expect(foreign.ran).toEqual([]);
  // The two script elements fall under the first directive, the `onerror` attribute under the
  // second.
  expect(foreign.blocked).toEqual(expect.arrayContaining(["script-src-elem", "script-src-attr"]));
});

test("asks its page once before it closes, and finds what the page stored", async () => {
  const { page } = application;
  await page.evaluate(() => {
    window.retrovaneDesktop.onWindowCloseRequested(() => {
      localStorage.closeRequests = Number(localStorage.closeRequests ?? 0) + 1;
    });
  });
  await page.mouse.click(300, 300);
  // Either call may reject as the page goes away, which must not fail the test.
  await Promise.allSettled([
    page.close({ runBeforeUnload: true }),
    page.close({ runBeforeUnload: true }),
  ]);
  await application.running.waitForExit();

  await application.start();
  // Storage keeps strings, hence "1". Had both closes reached the handler, this would be "2".
  expect(await application.page.evaluate(() => localStorage.closeRequests)).toBe("1");
});

test("can be closed when the process of its page is gone", async () => {
  const { browser, page } = application.running;
  const crashed = new Promise((resolve) => page.once("error", resolve));
  // The crashed page can't answer this command, so the test waits for the `error` event instead,
  // with its listener added beforehand.
  (await page.createCDPSession()).send("Page.crash").catch(() => {});
  await crashed;
  // The page's process is gone, so the wish to close goes through a session of the browser.
  const session = await browser.target().createCDPSession();
  const { targetInfos } = await session.send("Target.getTargets");
  const targetId = targetInfos.find(({ type }) => type === "page")?.targetId ?? "";
  await session.send("Target.closeTarget", { targetId });
  await application.running.waitForExit();
});

test("can be closed while its page hangs, though the browser forgot the first wish to", async () => {
  await application.answerDialogs(["Close"]);
  application.page
    .evaluate(() => {
      for (;;);
    })
    .catch(() => {});
  application.page.close({ runBeforeUnload: true }).catch(() => {});
  await application.running.waitForExit();
});

test("never leaves its own page", async () => {
  const { page } = application;
  const address = page.url();
  await page.evaluate(() => {
    location.href = "http://127.0.0.1:9/";
  });
  await expect.poll(() => application.running.output()).toContain("refused to navigate");
  expect(page.url()).toBe(address);
  // An answer through the bridge shows that the page still works after the refusal.
  expect(await readWindowState()).toHaveProperty("isFocused");
});

function readWindowState() {
  return application.page.evaluate(() => window.retrovaneDesktop.getWindowState());
}
